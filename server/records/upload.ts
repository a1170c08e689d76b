import { type ReplayedGame, readAndReplaySgf } from '#core/go/game-replay.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { SgfReplayException } from '#core/go/sgf-replay-exception.ts'
import { isJsonMap, parseIsoDate } from '#core/json.ts'
import { type Context, signedIn } from '../context.ts'
import { passDoor } from '../players/limits.ts'
import { Refusal } from '../refusal.ts'
import { findRecord, keepRecord } from './records.ts'

interface Upload {
  readonly boardSize?: number | null
  readonly rules?: string | null
  readonly komi?: number | null
  readonly blackLabel?: string | null
  readonly whiteLabel?: string | null
  readonly playedAt?: string | null
  readonly sgf?: string | null
  readonly metadata?: unknown
}

const deviceId = /^[0-9A-HJKMNP-TV-Z]{26}$/
/** Characters of a game. The longest that can be read, of a thousand moves, takes a third of it. */
export const longestGame = 20_000
const longestLabel = 60

export const mutations = {
  async updateGameRecord({ id, input }: { id: string; input: Upload }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    if (!deviceId.test(id)) throw new Refusal('INVALID_REQUEST', 'This is no id of a record')
    const { record } = readGame(input)
    const playedAt = input.playedAt ? parseIsoDate(input.playedAt) : new Date()
    if (!playedAt) throw new Refusal('INVALID_REQUEST', 'This is no time')
    await passDoor(region, 'record', playerId)
    const known = await findRecord(region, playerId, id)
    if (known && known.source !== 'TRAINING') {
      throw new Refusal('RECORD_NOT_EDITABLE', 'This game is not changed from a device', { httpStatus: 409 })
    }
    const metadata = textsOf(input.metadata)
    const owner = { B: 'blackPlayerId', W: 'whitePlayerId' }[metadata.playerColor ?? '']
    await keepRecord(
      region,
      {
        id,
        source: 'TRAINING',
        boardSize: record.size,
        rules: gameRulesWireName(record.rules),
        komi: record.komi,
        blackPlayer: input.blackLabel?.slice(0, longestLabel),
        whitePlayer: input.whiteLabel?.slice(0, longestLabel),
        ...(owner && { [owner]: playerId }),
        result: record.result,
        moveCount: record.moves.length,
        sgf: input.sgf!,
        metadata,
        // The device's clock may be wrong by any time.
        playedAt: new Date(Math.min(Math.max(playedAt.getTime(), 0), Date.now())),
      },
      [playerId],
    )
    return { id }
  },
}

/** The game of an upload, which has to be playable and to be what the upload says. */
function readGame({ sgf, boardSize, rules, komi }: Upload): ReplayedGame {
  try {
    if (!sgf || sgf.length > longestGame) throw new SgfReplayException('malformedSgf')
    const game = readAndReplaySgf(sgf)
    const { record } = game
    const isAsTold =
      (boardSize ?? record.size) === record.size &&
      (rules ?? gameRulesWireName(record.rules)) === gameRulesWireName(record.rules) &&
      (komi ?? record.komi) === record.komi
    if (isAsTold) return game
  } catch (error) {
    if (!(error instanceof SgfReplayException)) throw error
  }
  throw new Refusal('INVALID_GAME_RECORD', 'This game cannot be read')
}

/** A few short texts, whatever else was sent. */
function textsOf(value: unknown): Readonly<Record<string, string>> {
  const texts = Object.entries(isJsonMap(value) ? value : {}).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1].length <= longestLabel,
  )
  return Object.fromEntries(texts.slice(0, 10))
}
