-- Each game against one of the server's own players counts as one against another opponent.
update ratings set recent_opponents = (
  select count(distinct game->>(case when game->>'opponentKind' = 'ROBOT' then 'recordId' else 'opponentUserId' end)) from (
    select game from rating_changes
    where rating_changes.player_id = ratings.player_id and kind = 'GAME' order by id desc limit 20
  ) as recent
) where last_game_at > now() - interval '30 days';
