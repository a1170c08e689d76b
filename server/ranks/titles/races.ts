import { ulid } from '#core/ids.ts'
import { businessDay } from '../../business-day/business-day.ts'
import { inAll, type Region } from '../../region.ts'

export const gamesNeeded = 10
export const opponentsNeeded = 6

/** A row of the table `title_races`. */
export interface Race {
  readonly season_key: string
  readonly division: string
  readonly games: number
  readonly opponents: number
  readonly net_wins: number
  readonly position: number | null
}

/** The month that runs, as "2027-01". */
export const currentSeason = () => businessDay().date.slice(0, 7)

export function seasonBefore(seasonKey: string): string {
  const [year = 0, month = 0] = seasonKey.split('-').map(Number)
  return new Date(Date.UTC(year, month - 2, 1)).toISOString().slice(0, 7)
}

/** Fewer rated games than that are hardly any. */
export const gamesToCount = 5

/**
 * Opponents who have hardly played don't count. The server's own players always do, and so does whoever is no longer
 * here: what was counted stays counted when somebody moves to another region or leaves.
 */
export const isCounted = (region: Region) => `kind = 'GAME' and (game->>'opponentKind' = 'ROBOT' or (
  not game ? 'opponentLeftEarly' and not exists (
    select from ${inAll(region, (schema) => `select id, state, rated_games from ${schema}.players`)} as others
    where id = game->>'opponentUserId' and rated_games < ${gamesToCount} and state not in ('MOVED', 'VISITOR'))))`

/** Where 10k and 1d begin, as ratings go. */
const divisionOf = (rating: string) => `width_bucket(${rating}, array[2000, 3000]::float8[])`

/**
 * Two games against the same opponent count; wins that show nothing don't, nor do those that are left behind with a rank of
 * another division: they were against others than its champion has to beat. Who comes back finds them again.
 */
const count = (region: Region) => `
  with games as (
    select rating_changes.id, rating_changes.player_id, game->>'opponentUserId' as opponent, game->>'outcome' as outcome,
      game->>'finishReason' as reason, coalesce(move_count, 60) as moves,
      row_number() over (partition by rating_changes.player_id, game->>'opponentUserId' order by rating_changes.id) as nth
    from rating_changes left join game_records
      on game_records.player_id = rating_changes.player_id and game_records.id = game->>'recordId'
    where ${isCounted(region)} and to_char(occurred_at at time zone 'Asia/Singapore', 'YYYY-MM') = $1
      and occurred_at > now() - interval '70 days'
  ), choices as (
    select id, player_id, ${divisionOf('rating_before')} as division, ${divisionOf('rating_after')} as chosen
    from rating_changes where kind = 'MEMBER_RESELECTION' and occurred_at > now() - interval '70 days'
  ), stays as (
    select player_id, division, coalesce(lag(id) over (partition by player_id order by id), '') as since, id as until,
      first_value(chosen) over (partition by player_id order by id desc) as last_division
    from choices where division <> chosen
  ), sums as (
    select games.player_id, count(*)::int as games, count(distinct opponent)::int as opponents,
      sum(case when outcome = 'LOSS' then -1
        when outcome = 'WIN' and reason is distinct from 'DISCONNECT_FORFEIT' and moves >= 60
          and (division is null or division = last_division) then 1 else 0 end)::int as net_wins
    from games left join stays on stays.player_id = games.player_id and games.id > since and games.id < until
    where nth <= 2 group by games.player_id
  ), divided as (
    select sums.*, case when go_rank like '%d' then 'DAN' when left(go_rank, -1)::int <= 10 then 'KYU_HIGH' else 'KYU_LOW' end
      as division, games >= ${gamesNeeded} and opponents >= ${opponentsNeeded} as is_eligible, rating_val
    from sums join players on players.id = player_id where go_rank is not null and state = 'ACTIVE'
  )
  insert into title_races (season_key, player_id, division, games, opponents, net_wins, position)
  select $1, player_id, division, games, opponents, net_wins,
    case when is_eligible then rank() over (partition by division, is_eligible order by net_wins desc, games, rating_val desc) end
  from divided
  -- Somebody may arrive at this moment, with what was counted in the other region.
  on conflict do nothing`

async function countRace(region: Region, seasonKey: string): Promise<void> {
  const { database } = region
  await database.query('delete from title_races where season_key = $1', [seasonKey])
  await database.query(count(region), [seasonKey])
}

/**
 * Counts the race of this month once a day, and crowns the champions of the last one when it is over. In a large region
 * that takes a while: no player should wait for it.
 */
export async function keepRaces(region: Region): Promise<void> {
  const season = currentSeason()
  await keepRace(region, season, false)
  await keepRace(region, seasonBefore(season), true)
}

/** A transaction for each race: its players stay locked until it is kept. */
function keepRace(region: Region, seasonKey: string, isOver: boolean): Promise<void> {
  const { database } = region
  return database.transaction(async () => {
    // Another process that counts the same race holds this row.
    const noted = await database.query(
      `insert into title_days (season_key, day, is_over) values ($1, $2, $3)
       on conflict (season_key) do update set day = excluded.day, is_over = excluded.is_over
       where not title_days.is_over and (excluded.is_over or title_days.day < excluded.day) returning 1`,
      [seasonKey, businessDay().date, isOver],
    )
    if (noted.length === 0) return
    await countRace(region, seasonKey)
    if (!isOver) return
    const champions = await database.query<{ player_id: string; division: string }>(
      'select player_id, division from title_races where season_key = $1 and position = 1 and net_wins > 0',
      [seasonKey],
    )
    for (const { player_id: playerId, division } of champions) {
      await database.query(
        `insert into title_awards (id, player_id, title_id, season_key, division)
         values ($1, $2, 'T_CHAMPION', $3, $4) on conflict do nothing`,
        [ulid(), playerId, seasonKey, division],
      )
    }
  }, true)
}
