-- Addresses under which a game is shown to whoever has them, until they expire.
create table game_shares (
  id text primary key,
  token text not null unique,
  player_id text not null,
  record_id text not null,
  scopes text[] not null,
  made_at timestamptz not null default now(),
  expires_at timestamptz not null,
  foreign key (player_id, record_id) references game_records on delete cascade
);
create index game_shares_expired on game_shares (expires_at);
create index game_shares_record on game_shares (player_id, record_id);
