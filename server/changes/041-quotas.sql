-- What players have used of the things that are counted by the day.
create table resource_uses (
  player_id text not null references players on delete cascade,
  resource text not null,
  use_id text not null,
  day date not null,
  primary key (player_id, resource, use_id)
);
create index resource_uses_day on resource_uses (player_id, resource, day);
