create table follows (
  player_id text not null references players on delete cascade,
  followed_id text not null references players on delete cascade,
  followed_at timestamptz not null default now(),
  primary key (player_id, followed_id)
);
create index follows_followed on follows (followed_id);
