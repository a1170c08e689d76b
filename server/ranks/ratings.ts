import { rankIndex, ranks } from '#core/rating/ranks.ts'
import { type Context, signedIn } from '../context.ts'
import { pageOf, pageSize } from '../paging.ts'
import { type Player, playerOf } from '../players/players.ts'
import type { Region } from '../region.ts'
import { pointsAt, rankAt, round } from './points.ts'
import { type RatingRow, rankChange, ratingValueOf, strengthOf } from './strength.ts'
import { wornTitle } from './titles/titles.ts'

/** What a win is worth on average. */
const pointsForWin = 10
const mostPointsForLoss = 11
const gamesToBeListed = 5
const activeDays = 30
const trendLength = 30

/** A row of the table `rating_changes`. */
interface Change {
  readonly id: string
  readonly kind: string
  readonly occurred_at: Date
  readonly rating_before: number | null
  readonly rating_after: number
  readonly game: object | null
}

/** Two friends could lift each other to the top. */
const opponentsToBeListed = 3

/**
 * Everybody who stands in the region's list: a high rank that was only chosen counts once a game was won there. The ids
 * of the server's own players begin with zeros.
 */
const listed = `from players join ratings on ratings.player_id = players.id
  where state = 'ACTIVE' and players.id not like '0000000000%' and go_rank is not null and games_since_choice >= ${gamesToBeListed}
    and recent_opponents >= ${opponentsToBeListed} and wins > 0 and rating_val <= peak_val
    and last_game_at > now() - interval '${activeDays} days'`

interface Step {
  readonly points: number
  readonly players: number
}

const goodFor = 60_000
const counts = new WeakMap<Region, { readonly at: number; readonly steps: Promise<readonly Step[]> }>()

/** How many stand on each point of the list. In a large region that takes long to count, so it is good for a minute. */
function countListed(region: Region): Promise<readonly Step[]> {
  const known = counts.get(region)
  if (known && Date.now() - known.at < goodFor) return known.steps
  const steps = region.database.query<Step>(
    `select floor(rating_val) as points, count(*) as players ${listed} group by 1`,
  )
  counts.set(region, { at: Date.now(), steps })
  steps.catch(() => counts.delete(region))
  return steps
}

const sum = (steps: readonly Step[]) => steps.reduce((all, { players }) => all + players, 0)

/**
 * How many stand before the player. The counts may still hold the player's own place before a game that was just lost:
 * up to there everybody is counted anew.
 */
async function countAhead(
  { id, rating_val: value }: Player,
  { last_game_at: since }: RatingRow,
  steps: readonly Step[],
  { database }: Region,
) {
  const [lately] = await database.query<{ readonly highest: number | null }>(
    `select max(rating_before) as highest from (
       select rating_before, occurred_at from rating_changes where player_id = $1 order by id desc limit 5
     ) as last where occurred_at > now() - make_interval(secs => $2)`,
    [id, (2 * goodFor) / 1000],
  )
  const close = Math.floor(Math.max(value, lately!.highest ?? 0)) + 1
  const [row] = await database.query<{ readonly ahead: number }>(
    `select count(*) as ahead ${listed} and rating_val >= $1 and rating_val < $4
       and (rating_val > $1 or (last_game_at, players.id) < ($2, $3))`,
    [value, since, id, close],
  )
  return sum(steps.filter(({ points }) => points >= close)) + row!.ahead
}

async function standingOf(player: Player, row: RatingRow, { region }: Context) {
  const steps = await countListed(region)
  const tooFew = gamesToBeListed - row.games_since_choice
  const gamesNeeded = Math.max(tooFew, opponentsToBeListed - row.recent_opponents, 0)
  const isActive = row.last_game_at !== null && Date.now() - row.last_game_at.getTime() < activeDays * 86_400_000
  const reason = !player.go_rank
    ? 'RANK_NOT_SET'
    : tooFew > 0
      ? 'NOT_ENOUGH_GAMES'
      : !isActive
        ? 'INACTIVE'
        : row.recent_opponents < opponentsToBeListed || row.wins === 0 || player.rating_val > row.peak_val
          ? 'NOT_LISTED'
          : undefined
  const position = reason ? 0 : (await countAhead(player, row, steps, region)) + 1
  // Who has just come in may not be counted yet.
  const rankedPlayers = Math.max(sum(steps), reason ? 0 : position)
  return {
    regionId: region.id,
    eligible: !reason,
    position: reason ? undefined : position,
    rankedPlayers,
    // Who is behind everybody need not read so.
    topPercent: reason ? undefined : Math.floor((100 * (rankedPlayers - position)) / rankedPlayers) || undefined,
    ineligibleReason: reason,
    gamesNeeded,
  }
}

export const queries = {
  async userStats(_: unknown, context: Context) {
    const player = await playerOf(context)
    const [games] = await context.region.database.query<{
      readonly played: number
      readonly wins: number
      readonly losses: number
      readonly draws: number
      readonly last: Date | null
    }>(
      `select count(*) as played, count(*) filter (where outcome = 'WIN') as wins,
         count(*) filter (where outcome = 'LOSS') as losses, count(*) filter (where outcome = 'DRAW') as draws,
         max(played_at) as last
       from game_records where player_id = $1 and source <> 'UPLOAD' and (source <> 'ROOM' or outcome is not null)`,
      [player.id],
    )
    const { played, wins, losses, draws, last } = games!
    return {
      gamesPlayed: played,
      wins,
      losses,
      draws,
      winRate: played > 0 ? wins / played : 0,
      ratingVal: player.rating_val,
      goRank: player.go_rank,
      lastPlayedAt: last,
    }
  },

  async myRating(_: unknown, context: Context) {
    const player = await playerOf(context)
    const row = await strengthOf(context.region, player)
    const value = ratingValueOf(player)
    const rankPoints = pointsAt(value)
    const index = rankIndex(player.go_rank) ?? 0
    const nextRank = player.go_rank ? ranks[index + 1] : undefined
    const demotionRank = ranks[index - 1]
    const pointsToNextRank = nextRank && round(100 - rankPoints)
    const trend = await context.region.database.query<Change>(
      `select * from (select * from rating_changes where player_id = $1 order by id desc limit ${trendLength}) as newest
       order by id`,
      [player.id],
    )
    return {
      configured: player.go_rank !== null,
      goRank: player.go_rank,
      ratingVal: value,
      rankPoints,
      nextRank,
      pointsToNextRank,
      estimatedWinsToNextRank: pointsToNextRank && Math.ceil(pointsToNextRank / pointsForWin),
      demotionRisk: player.go_rank !== null && demotionRank !== undefined && rankPoints < mostPointsForLoss,
      demotionRank,
      ratedGames: player.rated_games,
      ratedWins: row.wins,
      ratedLosses: row.losses,
      peakGoRank: row.wins > 0 ? rankAt(row.peak_val) : undefined,
      peakRankPoints: row.wins > 0 ? pointsAt(row.peak_val) : undefined,
      trend: trend.map(({ kind, occurred_at: occurredAt, rating_after: ratingVal }) => ({
        kind,
        occurredAt,
        ratingVal,
        goRank: rankAt(ratingVal),
      })),
      standing: await standingOf(player, row, context),
    }
  },

  async myRatingHistory({ first, after }: { first?: number; after?: string }, context: Context) {
    const size = pageSize(first)
    const rows = await context.region.database.query<Change>(
      `select * from rating_changes where player_id = $1 and ($2::text is null or id < $2) order by id desc limit $3`,
      [signedIn(context).id, after ?? null, size + 1],
    )
    return pageOf(rows, size, ({ id }) => id)
  },

  async ratingLeaderboard({ first, after }: { first?: number; after?: string }, context: Context) {
    signedIn(context)
    const { region } = context
    const size = pageSize(first, 50)
    const [before, value, since, id] = readPlace(after)
    const rows = await region.database.query<RankedPlayer>(
      `select players.*, to_char(last_game_at at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.US"Z"') as since ${listed}
         and ($1::double precision is null or rating_val < $1 or (rating_val = $1 and (last_game_at, players.id) > ($2, $3)))
       order by rating_val desc, last_game_at, players.id limit $4`,
      [value, since, id, size + 1],
    )
    const ranked = rows.map((player, index) => ({ player, position: before + index + 1 }))
    const steps = await countListed(region)
    return {
      ...pageOf(ranked, size, ({ player, position }) =>
        [position, player.rating_val, player.since, player.id].join(' '),
      ),
      regionId: region.id,
      rankedPlayers: Math.max(sum(steps), ranked.at(-1)?.position ?? 0),
    }
  },
}

interface Ranked {
  readonly player: Player
  readonly position: number
}

type RankedPlayer = Player & { readonly since: string }

/** Where the next page of the list begins: after a place, and who stands on it. */
function readPlace(cursor = ''): readonly [place: number, value?: number, since?: string, id?: string] {
  const [, place, value, since, id] = /^(\d+) ([\d.]+) (\S+) (\S+)$/.exec(cursor) ?? []
  return place && value && since && !Number.isNaN(Date.parse(since)) ? [Number(place), Number(value), since, id] : [0]
}

export const types = {
  RankedPlayer: {
    userId: ({ player }: Ranked) => player.id,
    displayName: ({ player }: Ranked) => player.display_name,
    avatarUrl: ({ player }: Ranked) => player.avatar_url,
    goRank: ({ player }: Ranked) => player.go_rank,
    rankPoints: ({ player }: Ranked) => pointsAt(player.rating_val),
    ratedGames: ({ player }: Ranked) => player.rated_games,
    title: ({ player }: Ranked, _: unknown, { region }: Context) => wornTitle(region, player.worn_award),
  },
  RatingChange: {
    delta: ({ rating_before: before, rating_after: after }: Change) => (before === null ? 0 : round(after - before)),
    ratingBefore: (change: Change) => change.rating_before ?? change.rating_after,
    goRankBefore: ({ rating_before: before }: Change) => (before === null ? null : rankAt(before)),
    goRankAfter: (change: Change) => rankAt(change.rating_after),
    rankPointsBefore: (change: Change) => pointsAt(change.rating_before ?? change.rating_after),
    rankPointsAfter: (change: Change) => pointsAt(change.rating_after),
    rankChange: (change: Change) => rankChange(change.rating_before, change.rating_after),
  },
}
