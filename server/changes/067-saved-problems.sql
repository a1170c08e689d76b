-- Problems that players have made of moves in their own games.
create table saved_problems (
  id text primary key,
  player_id text not null,
  record_id text not null,
  move_number integer not null,
  -- As the problems in content/problems.
  body jsonb not null,
  saved_at timestamptz not null default now(),
  unique (player_id, record_id, move_number),
  foreign key (player_id, record_id) references game_records on delete cascade
);
