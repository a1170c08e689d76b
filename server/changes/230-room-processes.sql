-- When each process was last alive. While one is silent the clocks of the players whom it serves stand still.
create table room_processes (
  id text primary key,
  beat_at timestamptz not null
);
alter table room_seats add column process_id text;
