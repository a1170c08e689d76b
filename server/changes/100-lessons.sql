-- What players have completed of a course or of a map: its lessons, or its steps.
create table lesson_completions (
  player_id text not null references players on delete cascade,
  course_slug text not null,
  item text not null,
  last_step integer not null,
  completed_at timestamptz not null default now(),
  primary key (player_id, course_slug, item)
);
