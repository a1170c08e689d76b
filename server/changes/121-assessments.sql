-- Games against the server's own players that tell about how strong somebody is. How one ended stands in its record.
create table assessment_challenges (
  id text primary key,
  player_id text not null references players on delete cascade,
  opponent_id text not null,
  room_id text not null,
  -- FIRST and PROMOTION games count, a RETRY does not.
  source text not null,
  -- The player sat down.
  is_begun boolean not null default false,
  created_at timestamptz not null default now()
);
create index assessment_challenges_player on assessment_challenges (player_id, id desc);
