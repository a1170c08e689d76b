import { randomInt } from 'node:crypto'
import { findDeadStones } from '#core/engine/estimate/score.ts'
import { LocalGame } from '#core/go/local-game.ts'
import { gameRulesWireName, parseGameRules } from '#core/go/rules.ts'
import { readSgf, type SgfRecord } from '#core/go/sgf-reader.ts'
import { SgfReplayException } from '#core/go/sgf-replay-exception.ts'
import { sgfResult } from '#core/go/sgf-text.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { FormatError } from '#core/json.ts'
import { isInternalTester } from '../accounts/viewer.ts'
import { nameOfCoach } from '../coaches/coaches.ts'
import type { Context } from '../context.ts'
import { setUp } from '../engine/position.ts'
import { earn, isWholeGame } from '../gold/rewards.ts'
import { noteLearningOf } from '../gold/streak.ts'
import { logFault } from '../log.ts'
import { type Player, playerOf } from '../players/players.ts'
import { quotaOf, takeFromQuota } from '../quotas/quotas.ts'
import { keepRecord } from '../records/records.ts'
import { longestGame } from '../records/upload.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'

/** A row of the table `coach_games`. */
interface CoachGame {
  readonly id: string
  readonly coach_slug: string
  readonly strength_tier: string
  readonly human_color: 'BLACK' | 'WHITE'
  readonly started_at: Date
  readonly ended_at: Date | null
  readonly game_record_id: string | null
}

interface Start {
  readonly clientSessionId: string
  readonly coachSlug: string
  readonly strengthTier: string
  readonly boardSize: number
  readonly handicap: number
  readonly humanColor: 'BLACK' | 'WHITE' | 'RANDOM'
  readonly rules: string
}

interface End {
  readonly clientSessionId: string
  readonly resultCode: string
  readonly hintUsed: number
  readonly undoUsed: number
  readonly sgf?: string | null
}

const sessionId = /^[0-9A-HJKMNP-TV-Z]{26}$/

const sessionKeyOf = ({ id }: CoachGame) => `coach:${id}`

async function findGame({ database }: Region, playerId: string, id: string): Promise<CoachGame | undefined> {
  const [game] = await database.query<CoachGame>('select * from coach_games where player_id = $1 and id = $2', [
    playerId,
    id,
  ])
  return game
}

async function openGame(region: Region, playerId: string, id: string): Promise<CoachGame> {
  const game = await findGame(region, playerId, id)
  if (!game) throw new Refusal('COACH_GAME_NOT_FOUND', 'There is no such game', { httpStatus: 404 })
  return game
}

function checkStart({ clientSessionId, coachSlug, boardSize, handicap, rules }: Start) {
  if (!sessionId.test(clientSessionId)) throw new Refusal('INVALID_REQUEST', 'This is no session id')
  if (!nameOfCoach(coachSlug)) throw new Refusal('COACH_NOT_FOUND', 'Nobody of that name teaches', { httpStatus: 404 })
  if (boardSize !== 9 || handicap !== 0) {
    throw new Refusal('INVALID_REQUEST', 'Coaches play even games on boards of nine lines')
  }
  try {
    return gameRulesWireName(parseGameRules(rules))
  } catch {
    throw new Refusal('INVALID_REQUEST', 'There are no such rules')
  }
}

async function start(context: Context, playerId: string, input: Start, rules: string): Promise<CoachGame> {
  const { region } = context
  if (!(await takeFromQuota(context, 'COACH_PLAY_SESSION', input.clientSessionId))) {
    const quota = await quotaOf(context, 'COACH_PLAY_SESSION')
    throw new Refusal('RESOURCE_QUOTA_EXHAUSTED', 'That was the last game with a coach today', {
      httpStatus: 429,
      resetsAt: quota.resetsAt,
    })
  }
  const color = input.humanColor === 'RANDOM' ? (randomInt(2) ? 'BLACK' : 'WHITE') : input.humanColor
  await region.database.query(
    `insert into coach_games (player_id, id, coach_slug, strength_tier, human_color, rules)
     values ($1, $2, $3, $4, $5, $6) on conflict do nothing`,
    [playerId, input.clientSessionId, input.coachSlug, input.strengthTier, color, rules],
  )
  return openGame(region, playerId, input.clientSessionId)
}

interface Played {
  readonly sgf: string
  readonly record: SgfRecord
  readonly game: LocalGame
}

/** Plays the game again, so that its record says what the rules say. */
function replay(sgf: string, deadStones?: readonly BoardPoint[]): Played {
  if (sgf.length > longestGame) throw new Refusal('INVALID_GAME', 'This game is too long')
  try {
    const record = readSgf(sgf)
    const { size, rules, komi, handicap, moves, result } = record
    const winner = /^([BW])\+R/.exec(result ?? '')?.[1]
    const resignedBy: StoneColor | undefined = winner === 'B' ? 'white' : winner === 'W' ? 'black' : undefined
    return { sgf, record, game: LocalGame.replay({ size, rules, komi, handicap }, moves, resignedBy, deadStones) }
  } catch (error) {
    if (error instanceof FormatError || error instanceof SgfReplayException) {
      throw new Refusal('INVALID_GAME', 'This game does not follow the rules')
    }
    throw error
  }
}

/** Nobody has to take dead stones off the board first. Without an engine they count as alive. */
async function deadStonesOf({ engines }: Region, { record, toPlay, board }: LocalGame) {
  try {
    const { values } = await engines.run('analysis', async (engine) => {
      await setUp(engine, { ...record, stones: record.firstStones })
      return engine.ownership(record.size, toPlay)
    })
    return findDeadStones(board, values)
  } catch (error) {
    logFault('Counting a game with a coach', error)
    return []
  }
}

const counting = new Map<string, Promise<Played>>()

/** Plays the game again and counts it. One that is told of many times at once needs an engine only once. */
function count(region: Region, game: string, sgf: string): Promise<Played> {
  const played = replay(sgf)
  if (!played.game.points) return Promise.resolve(played)
  const counted =
    counting.get(game) ??
    deadStonesOf(region, played.game)
      .then((deadStones) => replay(sgf, deadStones))
      .finally(() => counting.delete(game))
  counting.set(game, counted)
  return counted
}

function resultOf({ winner, resignedBy, points }: LocalGame): string | undefined {
  if (resignedBy) return winner && sgfResult(winner, 'R')
  return points && sgfResult(winner, Math.abs(points.black - points.white))
}

async function keepGame(
  context: Context,
  player: Player,
  started: CoachGame,
  { sgf, record, game }: Played,
  { hintUsed, undoUsed }: End,
) {
  const { region } = context
  const coach = nameOfCoach(started.coach_slug)
  const isBlack = started.human_color === 'BLACK'
  await keepRecord(
    region,
    {
      id: started.id,
      source: 'COACH',
      boardSize: record.size,
      rules: gameRulesWireName(record.rules),
      komi: record.komi,
      blackPlayer: isBlack ? player.display_name : coach,
      whitePlayer: isBlack ? coach : player.display_name,
      ...(isBlack ? { blackPlayerId: player.id } : { whitePlayerId: player.id }),
      result: resultOf(game),
      finishReason: game.resignedBy ? 'RESIGN' : 'SCORE',
      moveCount: game.moves.length,
      sgf,
      metadata: { coachSlug: started.coach_slug, strengthTier: started.strength_tier, hintUsed, undoUsed },
      playedAt: started.started_at,
    },
    [player.id],
  )
  const isWhole = isWholeGame({ size: record.size, moveCount: game.moves.length })
  if (isWhole) await noteLearningOf(context, player.id)
  await earn(region, player.id, 'coach-game', started.id, isWhole)
  return started.id
}

export const mutations = {
  async startCoachGame({ input }: { input: Start }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    if (!isInternalTester(region, player)) {
      throw new Refusal('FEATURE_UNAVAILABLE', 'Games with a coach are not open to you yet', { httpStatus: 403 })
    }
    const rules = checkStart(input)
    const known = await findGame(region, player.id, input.clientSessionId)
    const game = known ?? (await start(context, player.id, input, rules))
    return {
      sessionKey: sessionKeyOf(game),
      execution: 'LOCAL',
      engineProfileKey: `local.${game.strength_tier.toLowerCase()}.v1`,
      humanColor: game.human_color,
      replayed: known !== undefined,
      sessionQuota: await quotaOf(context, 'COACH_PLAY_SESSION'),
      hintQuota: await quotaOf(context, 'COACH_PLAY_HINT'),
    }
  },

  async useCoachGameHint(
    { input }: { input: { clientSessionId: string; clientHintId: string; moveNumber: number } },
    context: Context,
  ) {
    const { region } = context
    const { id: playerId } = await playerOf(context)
    const game = await openGame(region, playerId, input.clientSessionId)
    if (!sessionId.test(input.clientHintId)) throw new Refusal('INVALID_REQUEST', 'This is no id of a hint')
    const granted = !game.ended_at && (await takeFromQuota(context, 'COACH_PLAY_HINT', input.clientHintId))
    return {
      granted,
      reason: granted ? null : game.ended_at ? 'GAME_ENDED' : 'QUOTA_EXHAUSTED',
      hintQuota: await quotaOf(context, 'COACH_PLAY_HINT'),
    }
  },

  async endCoachGame({ input }: { input: End }, context: Context) {
    const { region } = context
    const { database } = region
    const player = await playerOf(context)
    const { resultCode, sgf } = input
    const { ended_at: endedAt } = await openGame(region, player.id, input.clientSessionId)
    const lock = `coach game:${player.id}:${input.clientSessionId}`
    // It takes a moment, for which no transaction should wait.
    const played = sgf && resultCode !== 'ABORTED' && !endedAt ? await count(region, lock, sgf) : undefined
    return database.transaction(async () => {
      await database.hold(lock)
      const game = await openGame(region, player.id, input.clientSessionId)
      if (game.ended_at) {
        return { sessionKey: sessionKeyOf(game), gameRecordId: game.game_record_id, replayed: true }
      }
      const gameRecordId = played ? await keepGame(context, player, game, played, input) : null
      await database.query(
        `update coach_games set ended_at = now(), result_code = $3, game_record_id = $4
         where player_id = $1 and id = $2`,
        [player.id, game.id, resultCode, gameRecordId],
      )
      return { sessionKey: sessionKeyOf(game), gameRecordId, replayed: false }
    })
  },
}
