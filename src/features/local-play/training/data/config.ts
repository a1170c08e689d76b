import type { GameRecord, RecordMove } from '#core/go/game-record.ts'
import { handicapPointsBySize } from '#core/go/handicap.ts'
import { type GameRule, gameRulesWireName, parseGameRules } from '#core/go/rules.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import { readPointList, writePointList } from './analysis.ts'

export const trainingSizes = [9, 13, 19] as const
export const trainingSides = ['random', 'black', 'white'] as const
export const trainingLevels = ['beginner', 'elementary', 'intermediate', 'advanced'] as const
export const trainingStyles = ['standard', 'sparring', 'fighting', 'territory', 'center'] as const
export const trainingHandicaps = [0, 2, 4, 6, 9] as const

export type TrainingSide = (typeof trainingSides)[number]
export type TrainingLevel = (typeof trainingLevels)[number]
export type TrainingStyle = (typeof trainingStyles)[number]

/**
 * What happens when the player loses much with one move: nothing (0), a warning with the chance to take it back (1), or
 * the game is over at once (2 to 5, of rising patience).
 */
export type TrainingMistakeMode = 0 | 1 | 2 | 3 | 4 | 5

/** How a game against the engine is set up. */
export interface TrainingConfig {
  readonly boardSize: number
  readonly side: TrainingSide
  readonly level: TrainingLevel
  readonly style: TrainingStyle
  /** Black's stones that stand there already. */
  readonly handicap: number
  /** Where they stand in a game that was not set up here. Its komi is its own, too. */
  readonly handicapStones?: readonly BoardPoint[] | undefined
  readonly rules: GameRule
  readonly komi: number
  readonly mistakeMode: TrainingMistakeMode
}

export const usualTraining: TrainingConfig = {
  boardSize: 9,
  side: 'random',
  level: 'beginner',
  style: 'standard',
  handicap: 0,
  rules: 'chinese',
  komi: 7.5,
  mistakeMode: 0,
}

type GameStart = Pick<TrainingConfig, 'boardSize' | 'handicap' | 'handicapStones' | 'rules' | 'komi'>

export const handicapStonesOf = ({ boardSize, handicap, handicapStones }: GameStart): readonly BoardPoint[] =>
  handicapStones ?? handicapPointsBySize(boardSize, handicap)

/** Black pays for its stones with the komi; half a point stays, so that somebody wins. */
export const komiOf = ({ handicap, handicapStones, komi }: Pick<GameStart, 'handicap' | 'handicapStones' | 'komi'>) =>
  handicap < 2 || handicapStones ? komi : 0.5

/** The game of a configuration, with the moves that were played. */
export function recordOf(config: GameStart, moves: readonly RecordMove[]): GameRecord {
  const stones = handicapStonesOf(config)
  return {
    size: config.boardSize,
    rules: config.rules,
    komi: komiOf(config),
    firstStones: stones.map((point) => ({ ...point, color: 'black' })),
    firstPlayer: stones.length ? 'white' : 'black',
    moves,
  }
}

/** One value for each kind of board: 9, 13 and 19 lines. */
type BySize = readonly [small: number, middle: number, large: number]
const forSize = (boardSize: number, [small, middle, large]: BySize) =>
  boardSize < 13 ? small : boardSize < 19 ? middle : large

const suddenDeathLimits: readonly BySize[] = [
  [2, 3, 5],
  [3, 5, 8],
  [5, 8, 10],
  [8, 10, 15],
]

/** So many points lost with one move end the game; 0 where none does. */
export const suddenDeathLimit = (mode: TrainingMistakeMode, boardSize: number): number =>
  mode < 2 ? 0 : forSize(boardSize, suddenDeathLimits[mode - 2]!)

/** So many points lost with one move bring a warning. */
export const warningLimit = (boardSize: number): number => forSize(boardSize, [2, 3, 4])

export function writeTrainingConfig(config: TrainingConfig): JsonMap {
  const { boardSize, side, level, style, handicap, rules, komi, mistakeMode, handicapStones } = config
  return {
    ...{ boardSize, side, level, style, handicap, rules: gameRulesWireName(rules), komi, mistakeMode },
    ...(handicapStones && { handicapStones: writePointList(handicapStones) }),
  }
}

/** Places of stones: nobody passes among them. */
export const readStones = (value: unknown): BoardPoint[] => readPointList(value).flatMap((point) => point ?? [])

const enumByName = <T>(values: readonly T[], value: unknown, otherwise: T): T =>
  values.includes(value as T) ? (value as T) : otherwise

/** Whatever is missing or strange is as usual; only rules that nobody knows are refused. */
export function readTrainingConfig(json: JsonMap): TrainingConfig {
  const handicapStones = json.handicapStones ? readStones(json.handicapStones) : undefined
  return {
    boardSize: enumByName<number>(trainingSizes, json.boardSize, usualTraining.boardSize),
    side: enumByName(trainingSides, json.side, usualTraining.side),
    level: enumByName(trainingLevels, json.level, usualTraining.level),
    style: enumByName(trainingStyles, json.style, usualTraining.style),
    handicap: handicapStones?.length ?? enumByName<number>(trainingHandicaps, json.handicap, usualTraining.handicap),
    ...(handicapStones && { handicapStones }),
    rules: parseGameRules(json.rules),
    komi: typeof json.komi === 'number' ? json.komi : usualTraining.komi,
    mistakeMode: enumByName<TrainingMistakeMode>([0, 1, 2, 3, 4, 5], json.mistakeMode, 0),
  }
}
