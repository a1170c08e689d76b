-- Each game against one of the server's own players counts as one against another opponent.
-- Just restored, a database doesn't know yet how large its tables are, and would read all games for each player.
analyze rating_changes;
create temporary table counted_opponents on commit drop as
  select player_id, last_game_at, (
    select count(distinct game->>(case when game->>'opponentKind' = 'ROBOT' then 'recordId' else 'opponentUserId' end)) from (
      select game from rating_changes
      where rating_changes.player_id = ratings.player_id and kind = 'GAME' order by id desc limit 20
    ) as recent
  ) as opponents
  from ratings where last_game_at > now() - interval '30 days';
-- Games that end lock two players' rows each, in their own order.
lock table ratings in share row exclusive mode;
update ratings set recent_opponents = opponents from counted_opponents as counted
where counted.player_id = ratings.player_id and counted.last_game_at = ratings.last_game_at
  and recent_opponents is distinct from opponents;
