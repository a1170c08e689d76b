-- Online games. `state` holds the whole room; beside it stands what must be found or compared.
create table rooms (
  id text primary key,
  state text not null,
  -- The number of the last event. Whoever changes the room names the one they saw.
  sequence integer not null,
  game_version integer not null,
  presence_version integer not null,
  -- When something happens in it by itself: a clock runs out, a game begins.
  due_at timestamptz,
  -- When one of the server's own players has something to do in it.
  house_at timestamptz,
  closed_at timestamptz
);
create index rooms_due on rooms (due_at) where due_at is not null;
create index rooms_house on rooms (house_at) where house_at is not null;
create index rooms_closed on rooms (closed_at) where closed_at is not null;

create table room_events (
  room_id text not null references rooms on delete cascade,
  sequence integer not null,
  command_id text,
  event text not null,
  primary key (room_id, sequence)
);

create table room_seats (
  room_id text not null references rooms on delete cascade,
  player_id text not null references players on delete cascade,
  is_house boolean not null,
  is_open boolean not null,
  is_online boolean not null,
  epoch integer not null,
  last_seen_at timestamptz,
  primary key (room_id, player_id)
);
-- People play one game at a time.
create unique index room_seats_one_game on room_seats (player_id) where is_open and not is_house;
create index room_seats_seen on room_seats (last_seen_at) where is_open and is_online and not is_house;

-- When a process of this region was last alive: clocks stand still while none is.
create table room_pulse (
  only_one boolean primary key default true check (only_one),
  beat_at timestamptz not null
);

-- What was counted during a game: three times at most, each turn once.
create table room_counts (
  room_id text not null references rooms on delete cascade,
  turn integer not null,
  result text not null,
  primary key (room_id, turn)
);

create table rematch_offers (
  id text primary key,
  room_id text not null references rooms on delete cascade,
  player_id text not null references players on delete cascade,
  -- PENDING, ACCEPTED, DECLINED, CANCELLED
  status text not null default 'PENDING',
  new_room_id text not null,
  offered_at timestamptz not null default now(),
  expires_at timestamptz not null
);
create index rematch_offers_room on rematch_offers (room_id, offered_at desc);
