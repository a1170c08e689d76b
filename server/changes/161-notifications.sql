-- What happened while a player was away. The words are chosen when it is read, in the language of whoever reads.
create table notifications (
  id text primary key,
  player_id text not null references players on delete cascade,
  -- FOLLOWED, GAME_OVER, FRIEND_WAITS
  type text not null,
  -- Who or what it tells of: nobody is told of the same twice.
  subject text not null,
  -- The other player in it.
  other_id text references players on delete cascade,
  outcome text,
  made_at timestamptz not null default now(),
  read_at timestamptz,
  unique (player_id, type, subject)
);
create index notifications_newest on notifications (player_id, id desc);
create index notifications_other on notifications (other_id);
