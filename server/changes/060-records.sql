-- Finished games of every kind. Each player has a copy of their own, which moves and goes with the account.
create table game_records (
  player_id text not null references players on delete cascade,
  id text not null,
  -- ROOM, COACH, TRAINING, UPLOAD
  source text not null,
  presentation_kind text not null default 'STANDARD',
  board_size integer not null,
  rules text not null,
  komi double precision not null,
  black_player text,
  black_player_id text,
  white_player text,
  white_player_id text,
  -- As SGF writes it: B+R, W+3.5, 0.
  result text,
  finish_reason text,
  -- WIN, LOSS or DRAW for the owner; null where the owner did not play.
  outcome text,
  move_count integer not null,
  sgf text not null,
  -- What one kind of game knows more: a coach, a level.
  metadata jsonb,
  played_at timestamptz not null,
  created_at timestamptz not null default now(),
  primary key (player_id, id)
);
create index game_records_newest on game_records (player_id, played_at desc, id);
