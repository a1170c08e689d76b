-- Days on which a player opened the app.
create table active_days (
  player_id text not null references players on delete cascade,
  day date not null,
  primary key (player_id, day)
);

-- Medals that players have won. None is ever taken away.
create table medal_awards (
  id text primary key,
  player_id text not null references players on delete cascade,
  medal_id text not null,
  awarded_at timestamptz not null default now(),
  -- The player has looked at it.
  is_seen boolean not null default false,
  unique (player_id, medal_id)
);
