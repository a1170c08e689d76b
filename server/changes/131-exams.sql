-- Exams of lessons. One that is handed in never changes.
create table exam_sessions (
  id text primary key,
  player_id text not null references players on delete cascade,
  exam text not null,
  -- By the question's number: {"3": {"isCorrect": true}}
  answers jsonb not null default '{}',
  score integer,
  started_at timestamptz not null default now(),
  finished_at timestamptz
);
create index exam_sessions_player on exam_sessions (player_id, exam, id desc);
create unique index exam_sessions_running on exam_sessions (player_id, exam) where finished_at is null;

-- What became of each exercise of a lesson; the last answer holds.
create table practice_answers (
  player_id text not null references players on delete cascade,
  lesson text not null,
  step text not null,
  is_correct boolean not null,
  attempts integer not null default 1,
  primary key (player_id, lesson, step)
);
