-- Pictures that players have brought, each made anew by the server.
create table portraits (
  id text primary key,
  player_id text not null references players on delete cascade,
  picture bytea not null,
  made_at timestamptz not null default now()
);
create index portraits_player on portraits (player_id);

-- The picture that a player is about to bring. One at a time: the next one takes its place.
create table portrait_uploads (
  player_id text primary key references players on delete cascade,
  key text not null unique,
  byte_size integer not null,
  checksum text not null,
  picture bytea,
  expires_at timestamptz not null
);
