-- Who flies over the date line has days that don't follow each other, and has missed none.
alter table learning_days
  -- When the day began where the player was.
  add column began_at timestamptz,
  -- When they last learned something on it.
  add column learnt_at timestamptz;
