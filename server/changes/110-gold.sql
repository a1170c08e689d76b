-- What a player has of the coins that they earn. Every coin has its line in gold_entries.
create table gold_wallets (
  player_id text primary key references players on delete cascade,
  balance integer not null default 0 check (balance >= 0),
  -- Counts the lines.
  version integer not null default 0,
  -- Cards that cover days without learning.
  protection_cards integer not null default 0
);

create table gold_entries (
  player_id text not null references players on delete cascade,
  -- The wallet's version with this line.
  version integer not null,
  -- What it is for: nothing is paid or charged twice.
  key text not null,
  delta integer not null,
  -- REWARD or PURCHASE
  entry_type text not null,
  -- What was done, or what was bought.
  source_ref text not null,
  -- Why it brought less than usual: DAILY_CAP, ACTIVITY_LIMIT or INELIGIBLE
  reason text,
  day date not null,
  created_at timestamptz not null default now(),
  primary key (player_id, version),
  unique (player_id, key)
);
create index gold_entries_day on gold_entries (player_id, day);

-- What players have bought for good.
create table gold_goods (
  player_id text not null references players on delete cascade,
  item_id text not null,
  bought_at timestamptz not null default now(),
  primary key (player_id, item_id)
);

-- Prices that were told, and hold for a while.
create table gold_quotes (
  id text primary key,
  player_id text not null references players on delete cascade,
  item_id text not null,
  price integer not null,
  expires_at timestamptz not null
);
create index gold_quotes_player on gold_quotes (player_id);

-- Days in a row that a player is congratulated on, once.
create table gold_milestones (
  player_id text not null references players on delete cascade,
  key text not null,
  granted integer not null,
  -- The app that is about to show it; for so long no other one does.
  held_by text,
  held_until timestamptz,
  shown_at timestamptz,
  primary key (player_id, key)
);

-- Days on which a player learned something, and those that a card has covered.
create table learning_days (
  player_id text not null references players on delete cascade,
  day date not null,
  is_protected boolean not null default false,
  primary key (player_id, day)
);
insert into learning_days (player_id, day)
  select distinct player_id, (attempted_at at time zone 'Asia/Singapore')::date
  from problem_attempts where result <> 'failed';

-- What a coach wears for a player: [{"slot", "itemId", "variantId"}].
create table coach_outfits (
  player_id text not null references players on delete cascade,
  coach_id text not null,
  version integer not null,
  items jsonb not null,
  primary key (player_id, coach_id)
);
