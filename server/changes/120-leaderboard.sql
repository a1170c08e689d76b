-- From how many different opponents the latest rated games were: who has few is not in the list.
alter table ratings add column recent_opponents integer not null default 0;
update ratings set recent_opponents = (
  select count(distinct game->>'opponentUserId') from (
    select game from rating_changes
    where rating_changes.player_id = ratings.player_id and kind = 'GAME' order by id desc limit 20
  ) as recent
);
-- The list of a region, from the top.
create index players_rating on players (rating_val desc);
