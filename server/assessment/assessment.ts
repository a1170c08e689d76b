import { housePlayers, robotAvatarAsset } from '#core/house-players.ts'
import { ulid } from '#core/ids.ts'
import { rankIndex, recommendedBoardSize } from '#core/rating/ranks.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { pageOf, pageSize } from '../paging.ts'
import { networkDigests, passDoor } from '../players/limits.ts'
import { getPlayer, playerOf } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { refused } from '../rooms/game/room.ts'
import { startGame } from '../rooms/game/seats.ts'
import { FreeHousePlayers, keepHouseNetworks } from '../rooms/house/players.ts'
import { drawLots, seat, sitterOf } from '../rooms/seating.ts'
import { type Evidence, rangeOf } from './assessment-range.ts'

const mappingVersion = 1

/** A row of the table `assessment_challenges`, with how its game ended. */
interface Challenge {
  readonly id: string
  readonly opponent_id: string
  readonly room_id: string
  readonly source: 'FIRST' | 'RETRY' | 'PROMOTION'
  readonly outcome: 'WIN' | 'LOSS' | 'DRAW' | null
  readonly finish_reason: string | null
  readonly is_open: boolean
}

const challenges = `
  select assessment_challenges.*, outcome, finish_reason, coalesce(is_open, false) as is_open
  from assessment_challenges
    left join game_records on game_records.player_id = assessment_challenges.player_id and game_records.id = room_id
    left join room_seats on room_seats.player_id = assessment_challenges.player_id
      and room_seats.room_id = assessment_challenges.room_id
  where assessment_challenges.player_id = $1 and is_begun`

const isCounted = ({ outcome, source }: Challenge) => outcome !== null && source !== 'RETRY'

const gameOf = ({ room_id: roomId }: Challenge, rank: string) => ({
  roomId,
  status: 'PLAYING',
  boardSize: recommendedBoardSize(rank),
})

const pictureOf = (id: string) => `/${robotAvatarAsset(id)}`

/** Where the player stands with each of the thirty-five. */
function opponentsAfter(played: readonly Challenge[]) {
  let lockedByOpponentId: string | undefined
  return housePlayers.map(({ id, rank, name }) => {
    const games = played.filter((game) => game.opponent_id === id)
    const finished = games.filter(({ outcome }) => outcome !== null)
    const current = games.find(({ is_open: isOpen }) => isOpen)
    const isPassed = finished.some(({ outcome }) => outcome === 'WIN')
    const isFailed = !isPassed && finished.length > 0
    const last = finished.at(-1)
    // Who has learnt to beat somebody since then may show it here too.
    const promotionAvailable =
      isFailed && played.some((game) => game.id > last!.id && game.outcome === 'WIN' && game.opponent_id !== id)
    const opponent = {
      id,
      rank,
      displayName: name,
      avatarUrl: pictureOf(id),
      outcomeState: current ? 'IN_PROGRESS' : isPassed ? 'PASSED' : isFailed ? 'FAILED' : 'UNTRIED',
      availabilityState: lockedByOpponentId && !isPassed && !current ? 'LOCKED' : 'OPEN',
      attemptCount: finished.length,
      retryState: { promotionAvailable, lockedByOpponentId, retryAvailable: isFailed && !lockedByOpponentId },
      result: finished.findLast(isCounted)?.outcome,
      currentGame: current && gameOf(current, rank),
    }
    if (isFailed) lockedByOpponentId ??= id
    return opponent
  })
}

/** Of each opponent the last game that counts. */
function evidenceIn(played: readonly Challenge[]): readonly Evidence[] {
  const last = new Map(played.filter(isCounted).map((game) => [game.opponent_id, game]))
  return housePlayers.flatMap(({ id, rank }) => {
    const outcome = last.get(id)?.outcome
    return outcome ? [{ rank: rankIndex(rank)!, result: { WIN: 1, DRAW: 0.5, LOSS: 0 }[outcome] }] : []
  })
}

const playedBy = ({ database }: Region, playerId: string) =>
  database.query<Challenge>(`${challenges} order by assessment_challenges.id`, [playerId])

export const queries = {
  async aiRankAssessmentCatalog(_: unknown, context: Context) {
    const played = await playedBy(context.region, signedIn(context).id)
    const opponents = opponentsAfter(played)
    const evidence = evidenceIn(played)
    const range = rangeOf(evidence)
    const blocking = opponents.find(({ outcomeState }) => outcomeState === 'FAILED')
    const promoted = opponents.find(({ retryState }) => retryState.promotionAvailable && retryState.retryAvailable)
    return {
      mappingVersion,
      completedCount: opponents.filter(({ attemptCount }) => attemptCount > 0).length,
      evidenceCount: played.filter(isCounted).length,
      evidenceOpponentCount: evidence.length,
      blockingOpponentId: blocking?.id,
      promotionRetryAvailable: promoted !== undefined,
      promotionRetryOpponentId: promoted?.id,
      opponents,
      result: range && { ...range, disclaimer: 'REFERENCE_ONLY' },
    }
  },

  async aiRankAssessmentChallenges({ first, after }: { first: number; after?: string }, context: Context) {
    const size = pageSize(first)
    const rows = await context.region.database.query<Challenge>(
      `${challenges} and ($2::text is null or assessment_challenges.id < $2)
       order by assessment_challenges.id desc limit $3`,
      [signedIn(context).id, after ?? null, size + 1],
    )
    return pageOf(rows, size, ({ id }) => id)
  },
}

export const mutations = {
  async startAiRankAssessmentChallenge(
    { input }: { input: { opponentId: string; idempotencyKey: string } },
    context: Context,
  ) {
    const { region } = context
    const player = await playerOf(context)
    const { opponentId, idempotencyKey: key } = input
    await passDoor(region, 'begin', player.id)
    const { answer, replayed } = await once(region, { playerId: player.id, key, input }, async () => {
      const opponent = opponentsAfter(await playedBy(region, player.id)).find(({ id }) => id === opponentId)
      if (!opponent) throw new Refusal('OPPONENT_NOT_FOUND', 'There is no such opponent', { httpStatus: 404 })
      const { availabilityState, outcomeState, retryState } = opponent
      if (availabilityState === 'LOCKED' || (outcomeState !== 'UNTRIED' && !retryState.retryAvailable))
        throw refused('CHALLENGE_NOT_AVAILABLE', 'This opponent is not open now')
      const source = outcomeState === 'UNTRIED' ? 'FIRST' : retryState.promotionAvailable ? 'PROMOTION' : 'RETRY'
      const [id, roomId] = [ulid(), ulid()]
      await region.database.query(
        'insert into assessment_challenges (id, player_id, opponent_id, room_id, source) values ($1, $2, $3, $4, $5)',
        [id, player.id, opponentId, roomId, source],
      )
      return { id, roomId }
    })
    await begin(context, player.id, opponentId, answer)
    const opponent = opponentsAfter(await playedBy(region, player.id)).find(({ id }) => id === opponentId)!
    const game = { roomId: answer.roomId, status: 'PLAYING', boardSize: recommendedBoardSize(opponent.rank) }
    return { opponent, game, idempotentReplay: replayed }
  },
}

/** Begins the game, unless it has begun. Where something fails on the way, the same command goes on from there. */
async function begin(
  context: Context,
  playerId: string,
  opponentId: string,
  { id, roomId }: { id: string; roomId: string },
) {
  const { region } = context
  const rooms = roomsOf(region)
  if (!(await rooms.find(roomId))) await open(context, playerId, opponentId, roomId)
  await region.database.query('update assessment_challenges set is_begun = true where id = $1', [id])
  await rooms.change(roomId, (room, now) => (room.status === 'WAITING' ? startGame(room, now) : room))
}

async function open({ region, client }: Context, playerId: string, opponentId: string, roomId: string) {
  const networks = networkDigests(client)
  if (!(await FreeHousePlayers.count(region)).take(networks)) {
    throw refused('NOBODY_FREE', 'All of our players are busy. Try again soon.')
  }
  const [player, opponent] = [await getPlayer(region, playerId), await getPlayer(region, opponentId)]
  const both = [sitterOf(player), sitterOf(opponent, true)] as const
  await seat(
    region,
    roomsOf(region),
    {
      id: roomId,
      mode: 'CASUAL',
      size: recommendedBoardSize(opponent.go_rank!),
      rules: 'chinese',
      estimate: 'DISABLED',
      presentation: 'AI_RANK_ASSESSMENT',
      byHand: false,
    },
    ...(drawLots() ? both : ([both[1], both[0]] as const)),
  )
  await keepHouseNetworks(region, roomId, networks)
}

export const types = {
  AssessmentChallenge: {
    opponent({ opponent_id: id }: Challenge) {
      const { rank, name } = housePlayers.find((player) => player.id === id)!
      return { id, rank, displayName: name, avatarUrl: pictureOf(id) }
    },
    mappingVersion: () => mappingVersion,
    opportunitySource: ({ source }: Challenge) => source,
    status: ({ is_open: isOpen }: Challenge) => (isOpen ? 'PLAYING' : 'FINISHED'),
    result: ({ outcome }: Challenge) => outcome,
    counted: isCounted,
  },
}
