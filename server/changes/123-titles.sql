-- Titles that players have won. None is ever taken away.
create table title_awards (
  id text primary key,
  player_id text not null references players on delete cascade,
  title_id text not null,
  -- Of a champion: the month as "2027-01", and KYU_LOW, KYU_HIGH or DAN.
  season_key text not null default '',
  division text not null default '',
  awarded_at timestamptz not null default now(),
  -- The player has been told.
  is_seen boolean not null default false,
  unique (player_id, title_id, season_key, division)
);

-- How far a player is on the way to the others, counted once a day.
create table title_progress (
  player_id text primary key references players on delete cascade,
  day date not null,
  counted_at timestamptz not null default now(),
  items jsonb not null
);

-- The races of the months, counted once a day.
create table title_races (
  season_key text not null,
  player_id text not null references players on delete cascade,
  division text not null,
  games integer not null,
  opponents integer not null,
  net_wins integer not null,
  -- Missing for who has not played enough.
  position integer,
  primary key (season_key, player_id)
);
create index title_races_player on title_races (player_id);
create table title_days (
  season_key text primary key,
  -- The last day on which its race was counted.
  day date not null,
  is_over boolean not null default false
);

-- The award whose title stands beside the player's name.
alter table players add column worn_award text;
