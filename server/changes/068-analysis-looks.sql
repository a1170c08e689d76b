-- What the engine has found at positions of a game, for whoever goes on with the analysis that a stopped server left.
create table analysis_looks (
  analysis_id text not null,
  move_number integer not null,
  visits integer not null,
  -- Beside another engine's opinion every move would look like a mistake.
  engine text not null,
  found jsonb not null,
  primary key (analysis_id, move_number, visits)
);
