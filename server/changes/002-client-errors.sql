create table client_errors (
  id text primary key,
  -- What makes two reports the same one, sent twice.
  digest text not null unique,
  player_id text references players on delete set null,
  install_id text,
  kind text not null,
  type_name text not null,
  message text not null,
  stack text,
  app_version text not null,
  build_number text,
  platform text not null,
  os_version text,
  locale text,
  route text,
  request_id text,
  user_note text,
  occurrence_count integer not null,
  occurred_at timestamptz not null,
  received_at timestamptz not null default now()
);
