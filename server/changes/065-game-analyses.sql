-- What the engine has found in a player's records. A job is any process's: whoever works on it says so now and again.
create table game_analyses (
  id text primary key,
  player_id text not null,
  record_id text not null,
  spec text not null,
  -- Of the record's text when it was asked for: a changed record needs another analysis.
  source_hash text not null,
  -- QUEUED, RUNNING, SUCCEEDED, FAILED
  status text not null default 'QUEUED',
  progress integer not null default 0,
  attempts integer not null default 0,
  error_code text,
  result jsonb,
  requested_at timestamptz not null default now(),
  worked_at timestamptz,
  foreign key (player_id, record_id) references game_records on delete cascade
);
create index game_analyses_record on game_analyses (player_id, record_id, spec, requested_at desc);
create index game_analyses_open on game_analyses (requested_at) where status in ('QUEUED', 'RUNNING');
