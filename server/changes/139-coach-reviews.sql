-- Games that a player has gone through with a coach.
create table coach_reviews (
  player_id text not null references players on delete cascade,
  id text not null,
  -- Of a game on the device the server has no record.
  game_record_id text not null,
  spec_key text not null,
  provenance text not null,
  coach_slug text not null,
  stops integer not null,
  visited_stops integer not null,
  solved_stops integer not null,
  completed_at timestamptz not null default now(),
  primary key (player_id, id)
);
