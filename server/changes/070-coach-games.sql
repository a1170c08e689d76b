create table coach_games (
  player_id text not null references players on delete cascade,
  id text not null,
  coach_slug text not null,
  strength_tier text not null,
  human_color text not null,
  rules text not null,
  started_at timestamptz not null default now(),
  ended_at timestamptz,
  result_code text,
  game_record_id text,
  primary key (player_id, id)
);
