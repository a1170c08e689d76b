-- An answer that somebody has begun, and what was answered.
create table quiz_drafts (
  player_id text not null references players on delete cascade,
  question text not null,
  chosen text[] not null,
  duration_ms integer not null,
  updated_at timestamptz not null default now(),
  primary key (player_id, question)
);

create table quiz_attempts (
  id text primary key,
  player_id text not null references players on delete cascade,
  question text not null,
  chosen text[] not null,
  is_correct boolean not null,
  duration_ms integer not null,
  attempted_at timestamptz not null default now()
);
create index quiz_attempts_player on quiz_attempts (player_id, id desc);
