import { ulid } from '#core/ids.ts'
import { newcomer, type Strength, strengthAfter } from '#core/rating/glicko.ts'
import { rankIndex } from '#core/rating/ranks.ts'
import type { Player } from '../players/players.ts'
import type { Region } from '../region.ts'
import { type Breakdown, deltaOf, type FinishedGame, pointsAt, rankAt, round, valueOfRank, worthOf } from './points.ts'

/** A row of the table `ratings`. */
export interface RatingRow extends Strength {
  readonly wins: number
  readonly losses: number
  readonly games_since_choice: number
  /** So many different opponents the latest rated games were against. */
  readonly recent_opponents: number
  /** The best that a game was won for; it says nothing before the first win. */
  readonly peak_val: number
  readonly last_game_at: Date | null
}

/** Between two neighbouring ranks the stronger side wins about three games of five. */
export const perRank = 70
const middleRank = 18
/** Whoever chooses a rank knows it roughly. */
const chosenDeviation = 200

function strengthOfRank(rank: string | null, deviation = chosenDeviation): Strength {
  const rating = newcomer.rating + perRank * ((rankIndex(rank) ?? middleRank) - middleRank)
  return { ...newcomer, rating, deviation }
}

/** The player's strength; of somebody who never played, what the rank says. */
export async function strengthOf({ database }: Region, player: Player): Promise<RatingRow> {
  const [row] = await database.query<RatingRow>('select * from ratings where player_id = $1', [player.id])
  const value = ratingValueOf(player)
  return (
    row ?? {
      ...strengthOfRank(player.go_rank),
      wins: 0,
      losses: 0,
      games_since_choice: 0,
      recent_opponents: 0,
      peak_val: value,
      last_game_at: null,
    }
  )
}

/** Older accounts have a rank but no value yet. */
export function ratingValueOf({ go_rank: rank, rating_val: value }: Player): number {
  return rank && rankAt(value) !== rank ? valueOfRank(rank) : value
}

/** Notes a rank that was set and not won. Takes part in the transaction around it. */
export async function noteChosenRank(region: Region, before: Player, rank: string): Promise<void> {
  const { database } = region
  const value = valueOfRank(rank)
  const { rating, deviation, volatility } = strengthOfRank(rank)
  await database.query('update players set rating_val = $2 where id = $1', [before.id, value])
  await database.query(
    `insert into ratings (player_id, rating, deviation, volatility, peak_val) values ($1, $2, $3, $4, $5)
     on conflict (player_id) do update set rating = $2, deviation = $3, games_since_choice = 0`,
    [before.id, rating, deviation, volatility, value],
  )
  await database.query(
    'insert into rating_changes (id, player_id, kind, rating_before, rating_after) values ($1, $2, $3, $4, $5)',
    [
      ulid(),
      before.id,
      before.go_rank ? 'MEMBER_RESELECTION' : 'INITIAL_SELECTION',
      before.go_rank ? ratingValueOf(before) : null,
      value,
    ],
  )
}

export interface RatedSide {
  readonly player: Player
  readonly isHouse: boolean
  readonly result: number
  /** The rank that they sat down with: they may have chosen another one since. */
  readonly rank?: string | null
  /** Where the player's account lies, when that is another region. */
  readonly home?: Region
}

const rankOf = ({ player, rank = player.go_rank }: RatedSide) => rank

interface RatedResult extends Pick<FinishedGame, 'reason' | 'margin' | 'moveCount'> {
  readonly recordId: string
  readonly resultText?: string
}

export interface RatingSettlement {
  readonly userId: string
  readonly delta: number
  readonly ratingBefore: number
  readonly ratingAfter: number
  readonly goRankBefore: string
  readonly goRankAfter: string
  readonly performance: number
  readonly rankPointsBefore: number
  readonly rankPointsAfter: number
  readonly rankChange: 'NONE' | 'UP' | 'DOWN'
}

/**
 * Moves both players' ratings by one game. The strength that finds opponents follows Glicko-2; the rank that everybody
 * sees climbs by points. The server's own players keep their rank. Takes part in the transaction around it.
 */
export async function settleRatings(region: Region, sides: readonly [RatedSide, RatedSide], game: RatedResult) {
  const strengths = await Promise.all(sides.map(({ player, home = region }) => strengthOf(home, player)))
  const settlements: RatingSettlement[] = []
  for (const [index, side] of sides.entries()) {
    const { player, isHouse, result, home = region } = side
    const opponent = sides[1 - index]!
    const before = ratingValueOf(player)
    const gap = (rankIndex(rankOf(opponent)) ?? 0) - (rankIndex(rankOf(side)) ?? 0)
    const worth = worthOf({ ...game, result, rankGap: gap })
    const after = isHouse ? before : Math.max(before + deltaOf(worth), 0)
    await keepStrength(home, side, strengthAfter(strengths[index]!, strengths[1 - index]!, result), { before, after })
    if (isHouse) continue
    const settlement = settlementOf(player.id, before, after, worth)
    settlements.push(settlement)
    await home.database.query(
      'update players set rating_val = $2, go_rank = $3, rated_games = rated_games + 1 where id = $1',
      [player.id, after, settlement.goRankAfter],
    )
    await home.database.query(
      `insert into rating_changes (id, player_id, kind, rating_before, rating_after, game)
       values ($1, $2, 'GAME', $3, $4, $5)`,
      [ulid(), player.id, before, after, JSON.stringify(gameFor(result, opponent, game, worth))],
    )
    await home.database.query(countOpponents, [player.id])
  }
  return settlements
}

/** Of the server's own players there is one for each rank, and none of them lifts a friend: each game counts as another. */
const countOpponents = `
  update ratings set recent_opponents = (
    select count(distinct game->>(case when game->>'opponentKind' = 'ROBOT' then 'recordId' else 'opponentUserId' end))
    from (
      select game from rating_changes where player_id = $1 and kind = 'GAME'
      order by id desc limit least(ratings.games_since_choice, 20)
    ) as recent
  ) where player_id = $1`

function keepStrength(
  { database }: Region,
  side: RatedSide,
  strength: Strength,
  { before, after }: { readonly before: number; readonly after: number },
) {
  const { player, result } = side
  const rank = rankOf(side)
  // Who chooses a higher rank while they are winning has not won there.
  const isSameRank = rank === player.go_rank
  return database.query(
    `insert into ratings (player_id, rating, deviation, volatility, wins, losses, games_since_choice, peak_val, last_game_at)
     values ($1, $2, $3, $4, $5, $6, 1, $7, now())
     on conflict (player_id) do update set rating = $2, deviation = $3, volatility = $4, wins = ratings.wins + $5,
       losses = ratings.losses + $6, games_since_choice = ratings.games_since_choice + $9,
       peak_val = case when $5 = 1 and ratings.wins = 0 then $7
         -- A draw lifts who stands there by their wins, and nobody to a rank that was only chosen.
         when $5 = 1 or $8 <= ratings.peak_val then greatest(ratings.peak_val, $7) else ratings.peak_val end,
       last_game_at = now()`,
    [
      player.id,
      strength.rating,
      strength.deviation,
      strength.volatility,
      result === 1 ? 1 : 0,
      result === 0 ? 1 : 0,
      isSameRank ? after : Math.min(after, valueOfRank(rank!)),
      before,
      Number(isSameRank),
    ],
  )
}

function settlementOf(userId: string, before: number, after: number, worth: Breakdown): RatingSettlement {
  const [goRankBefore, goRankAfter] = [rankAt(before), rankAt(after)]
  return {
    userId,
    // Nobody falls below nothing.
    delta: round(after - before),
    ratingBefore: before,
    ratingAfter: after,
    goRankBefore,
    goRankAfter,
    performance: worth.performanceAdj,
    rankPointsBefore: pointsAt(before),
    rankPointsAfter: pointsAt(after),
    rankChange: rankChange(before, after),
  }
}

export function rankChange(before: number | null, after: number): 'NONE' | 'UP' | 'DOWN' {
  const steps = before === null ? 0 : (rankIndex(rankAt(after)) ?? 0) - (rankIndex(rankAt(before)) ?? 0)
  return steps > 0 ? 'UP' : steps < 0 ? 'DOWN' : 'NONE'
}

function gameFor(result: number, opponent: RatedSide, game: RatedResult, breakdown: Breakdown) {
  const { player, isHouse } = opponent
  return {
    recordId: game.recordId,
    outcome: result === 1 ? 'WIN' : result === 0 ? 'LOSS' : 'DRAW',
    finishReason: game.reason,
    resultText: game.resultText,
    opponentKind: isHouse ? 'ROBOT' : 'PLAYER',
    opponentUserId: player.id,
    opponentDisplayName: player.display_name,
    opponentGoRank: rankOf(opponent),
    breakdown,
  }
}
