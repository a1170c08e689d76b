import { clamp } from '#core/clamp.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import {
  FormatError,
  type JsonMap,
  optionalInt,
  optionalNumber,
  optionalText,
  readInt,
  readList,
  readMap,
  readOrNothing,
} from '#core/json.ts'
import {
  readColor,
  readTrainingAnalysis,
  settleGrades,
  type TrainingAnalysis,
  writeTrainingAnalysis,
} from './analysis.ts'
import { readTrainingConfig, type TrainingConfig, writeTrainingConfig } from './config.ts'
import { type TrainingEnd, TrainingGame, type TrainingGameEnd, type TrainingReviewInput } from './training-game.ts'

/** A game that waits to be gone on with. */
export interface SavedTrainingGame {
  readonly config: TrainingConfig
  readonly human: StoneColor
  readonly moves: readonly RecordMove[]
  readonly practice: boolean
  readonly copiedMoves: number
  readonly savedAt: Date
}

export interface LatestReviewRecord {
  readonly input: TrainingReviewInput
  readonly analysis: TrainingAnalysis
  /** The position that the player looked at: 0 for the start. */
  readonly selectedMove: number
  readonly savedAt: Date
}

const keptForMs = 7 * 24 * 60 * 60 * 1000

const writeMove = ({ color, point }: RecordMove) => [color, point?.column ?? null, point?.row ?? null]

function readMove(value: unknown): RecordMove {
  const [color, column, row] = readList(value)
  const isPass = column === null || column === undefined
  return { color: readColor(color), point: isPass ? undefined : { column: readInt(column), row: readInt(row) } }
}

/** An unfinished game's pass may keep one of its coordinates. */
function readSavedMove(value: unknown): RecordMove {
  const [color, column, row = null] = readList(value)
  return readMove([color, row === null ? null : column, row])
}

export function writeSavedTrainingGame(game: SavedTrainingGame): JsonMap {
  const { config, human, moves, practice, copiedMoves, savedAt } = game
  return {
    config: writeTrainingConfig(config),
    human,
    moves: moves.map(writeMove),
    practice,
    copiedMoves,
    savedUtcMs: savedAt.getTime(),
  }
}

/** Nothing for a game that can't be gone on with: damaged, over, or older than a week. */
export const readSavedTrainingGame = (json: JsonMap, now = Date.now()): SavedTrainingGame | undefined =>
  readOrNothing(() => {
    const savedMs = readInt(json.savedUtcMs)
    if (now - savedMs > keptForMs) return undefined
    const config = readTrainingConfig(readMap(json.config))
    const human = readColor(json.human)
    const moves = readList(json.moves).map(readSavedMove)
    const copiedMoves = optionalInt(json.copiedMoves) ?? 0
    if (new TrainingGame(config, human, moves, copiedMoves).isOver) return undefined
    return { config, human, moves, practice: json.practice === true, copiedMoves, savedAt: new Date(savedMs) }
  })

const ends: readonly TrainingEnd[] = ['score', 'resign', 'suddenDeath']

const writeTrainingGameEnd = ({ endedBy, winner, black, white }: TrainingGameEnd): JsonMap => ({
  endedBy: endedBy ?? null,
  winner: winner ?? null,
  black: black ?? null,
  white: white ?? null,
})

function readTrainingGameEnd({ endedBy, winner, black, white }: JsonMap): TrainingGameEnd {
  const end = ends.find((known) => known === endedBy)
  if (!end && endedBy !== undefined && endedBy !== null) throw new FormatError(`No such end: ${endedBy}`)
  return {
    endedBy: end,
    winner: winner === undefined || winner === null ? undefined : readColor(winner),
    black: optionalNumber(black),
    white: optionalNumber(white),
  }
}

export function writeLatestReview({ input, analysis, selectedMove, savedAt }: LatestReviewRecord): JsonMap {
  return { ...writeFinishedGame(input, savedAt), review: writeTrainingAnalysis(analysis), selectedMove }
}

/** A game that waits to be reviewed. */
export const writeFinishedGame = (input: TrainingReviewInput, savedAt = new Date()): JsonMap => ({
  launch: writeSavedTrainingGame({ ...input, practice: false, savedAt }),
  result: writeTrainingGameEnd(input.end),
  id: input.id,
})

function readEnded(json: JsonMap): TrainingReviewInput {
  const launch = readMap(json.launch)
  const config = readTrainingConfig(readMap(launch.config))
  const human = readColor(launch.human)
  const moves = readList(launch.moves).map(readMove)
  // Throws when the moves can't have been played.
  new TrainingGame(config, human, moves)
  const end = readTrainingGameEnd(readMap(json.result))
  return {
    id: optionalText(json.id) ?? ulid(),
    config,
    human,
    moves,
    end,
    copiedMoves: optionalInt(launch.copiedMoves) ?? 0,
  }
}

export const readFinishedGame = (json: JsonMap): TrainingReviewInput | undefined => readOrNothing(() => readEnded(json))

/** Nothing for a review that is damaged or doesn't fit its game. */
export const readLatestReview = (json: JsonMap): LatestReviewRecord | undefined =>
  readOrNothing(() => {
    const input = readEnded(json)
    const { config, moves, copiedMoves } = input
    const analysis = readTrainingAnalysis(readMap(json.review), config.boardSize)
    if (analysis.moves.length !== moves.length || analysis.winRates.length !== moves.length + 1) return undefined
    return {
      input,
      analysis: settleGrades(analysis, config.boardSize, copiedMoves),
      selectedMove: clamp(optionalInt(json.selectedMove) ?? 0, 0, moves.length),
      savedAt: new Date(readInt(readMap(json.launch).savedUtcMs)),
    }
  })
