-- Days on which a player was given some of their problems, and when the last of them: what is solved of those without a
-- network counts for that day, whenever it is told.
create table daily_handed (
  player_id text not null,
  day date not null,
  handed_at timestamptz not null default now(),
  primary key (player_id, day)
);
-- Until now nobody noted it. Whoever was here in the last days may still have something to tell.
insert into daily_handed (player_id, day, handed_at)
  select player_id, day, day from active_days where day > current_date - 7;
-- Last, since no game can end until this change is kept.
lock table players in share row exclusive mode;
delete from daily_handed where not exists (select from players where id = player_id);
alter table daily_handed add foreign key (player_id) references players on delete cascade;
