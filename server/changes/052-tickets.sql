-- Players who look for an opponent.
create table match_tickets (
  id text primary key,
  player_id text not null references players on delete cascade,
  -- QUEUED, MATCHED, CANCELLED, EXPIRED
  status text not null default 'QUEUED',
  board_size integer not null,
  rules text not null,
  go_rank text not null,
  -- The strength that opponents are found by.
  rating double precision not null,
  queued_at timestamptz not null default now(),
  expires_at timestamptz not null,
  -- From when on one of the server's own players may sit down.
  house_at timestamptz not null,
  room_id text,
  closed_at timestamptz
);
create unique index match_tickets_queued on match_tickets (player_id) where status = 'QUEUED';
create index match_tickets_player on match_tickets (player_id, id desc);
