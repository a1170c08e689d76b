-- Clubs of players. Everybody reads and writes in a public one, only its founder in a private one.
create table groups (
  id text primary key,
  founder_id text not null references players on delete cascade,
  name text not null,
  description text not null,
  is_public boolean not null,
  founded_at timestamptz not null default now()
);
create index groups_founder on groups (founder_id);

create table group_news (
  id text primary key,
  group_id text not null references groups on delete cascade,
  player_id text not null references players on delete cascade,
  content text not null,
  posted_at timestamptz not null default now()
);
create index group_news_newest on group_news (group_id, id desc);
create index group_news_player on group_news (player_id);
