-- When the game last went on: those that sleep need no engine.
alter table rooms add column played_at timestamptz not null default now();
