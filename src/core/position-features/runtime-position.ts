import { digestOf } from '#core/digest.ts'
import type { GameRecord, RecordMove } from '#core/go/game-record.ts'
import {
  defaultKoRuleFor,
  defaultSuicideAllowedFor,
  type GameKoRule,
  gameRulesWireName,
  parseGameRules,
} from '#core/go/rules.ts'
import { type Move, pointNumber, type StoneColor } from '#core/go/stone.ts'
import { FormatError, isJsonMap, type JsonMap, jsonMapsIn, readInt, readText } from '#core/json.ts'
import { compareRowMajor, enumWireName } from './assertion.ts'

/** What the coach speaks of: a position with the whole game that led there, and the move in question. */
export interface RuntimePosition extends GameRecord {
  /** The move in question, after those of the game; none where the position itself is spoken of. */
  readonly candidate?: RecordMove | undefined
  /** Else the usual one of the rules. */
  readonly koRule?: GameKoRule | undefined
}

const koRuleNames: Readonly<Record<GameKoRule, string>> = {
  simple: 'SIMPLE',
  positionalSuperko: 'POSITIONAL',
  situationalSuperko: 'SITUATIONAL',
}

const nameOfKoRule = ({ rules, koRule = defaultKoRuleFor(rules) }: RuntimePosition) => koRuleNames[koRule]

const thousandths = (komi: number) => Math.round(komi * 1000)
const hasGameLength = (moves: readonly RecordMove[]) => moves.length <= 4096

function demand(holds: boolean, message: string) {
  if (!holds) throw new FormatError(message)
}

export function validateRuntimePosition({ size, rules, komi, firstStones, moves }: RuntimePosition) {
  demand(!defaultSuicideAllowedFor(rules), 'UNSUPPORTED_CAPABILITY')
  const isSound = [9, 13, 19].includes(size) && hasGameLength(moves) && Math.abs(thousandths(komi)) <= 1_000_000
  demand(isSound && firstStones.length <= size * size, 'Invalid replay input')
  const isOnBoard = ({ column, row }: Move) => Math.min(column, row) >= 0 && Math.max(column, row) < size
  const points = new Set(firstStones.map((stone) => pointNumber(stone, size)))
  demand(firstStones.every(isOnBoard) && points.size === firstStones.length, 'Invalid setup')
}

/** "BLACK:3:15", the column first; "WHITE:PASS". */
export const runtimeMoveText = ({ color, point }: RecordMove): string =>
  `${enumWireName(color)}:${point ? `${point.column}:${point.row}` : 'PASS'}`

export function runtimeSetupKey({ size, firstStones }: RuntimePosition): string {
  const stones = [...firstStones]
    .sort(compareRowMajor)
    .map((stone) => runtimeMoveText({ color: stone.color, point: stone }))
  return digestOf(`runtime-setup/1|${size}|${stones.join(';')}`)
}

export function runtimeHistoryKey(position: RuntimePosition): string {
  const moves = position.moves.map(runtimeMoveText).join(';')
  return digestOf(
    `runtime-history/1|${runtimeSetupKey(position)}|${enumWireName(position.firstPlayer)}|COMPLETE|${moves}`,
  )
}

export const runtimeRulesKey = (position: RuntimePosition): string => {
  const { rules, komi } = position
  return digestOf(
    `runtime-rules/1|${gameRulesWireName(rules)}|${nameOfKoRule(position)}|${thousandths(komi)}|suicide=false`,
  )
}

/** Names the position, its past and the move in question. What is known of another one is worth nothing here. */
export function runtimePositionKey(position: RuntimePosition): string {
  validateRuntimePosition(position)
  const { size, candidate } = position
  const keys = `${runtimeHistoryKey(position)}|${runtimeRulesKey(position)}`
  return digestOf(`runtime-position/1|${size}|${keys}|${candidate ? runtimeMoveText(candidate) : 'NONE'}`)
}

const moveToJson = ({ color, point }: RecordMove) => ({
  color: enumWireName(color),
  x: point?.column ?? null,
  y: point?.row ?? null,
  pass: !point,
})

/** What a server is asked that looks for the features itself. */
export const featureEvidenceInput = (position: RuntimePosition): JsonMap => ({
  boardSize: position.size,
  setup: position.firstStones.map(({ color, row, column }) => ({ color: enumWireName(color), row, col: column })),
  initialPlayer: enumWireName(position.firstPlayer),
  history: position.moves.map(moveToJson),
  candidate: position.candidate ? moveToJson(position.candidate) : null,
  koRule: nameOfKoRule(position),
  historyStatus: 'COMPLETE',
  rulesKey: gameRulesWireName(position.rules),
  komiMilli: thousandths(position.komi),
  extractor: 'go-basic-rules/2',
})

const colorOf = (name: unknown): StoneColor => (name === 'BLACK' ? 'black' : 'white')

function readMove({ color, x, y, pass }: JsonMap): RecordMove {
  demand(pass ? x == null && y == null : x != null && y != null, 'Invalid move coordinates')
  return pass ? { color: colorOf(color) } : { color: colorOf(color), point: { column: Number(x), row: Number(y) } }
}

function readKoRule(name: unknown): GameKoRule {
  const [koRule] = Object.entries(koRuleNames).find(([, wireName]) => wireName === name) ?? []
  if (!koRule) throw new FormatError('Invalid replay input')
  return koRule as GameKoRule
}

/** The position that a server is asked about. */
export function readFeatureEvidenceInput(input: JsonMap): RuntimePosition {
  return {
    size: readInt(input.boardSize),
    rules: parseGameRules(readText(input.rulesKey)),
    koRule: readKoRule(input.koRule),
    komi: readInt(input.komiMilli) / 1000,
    firstStones: jsonMapsIn(input.setup).map(({ color, row, col }) => ({
      color: colorOf(color),
      column: Number(col),
      row: Number(row),
    })),
    firstPlayer: colorOf(input.initialPlayer),
    moves: jsonMapsIn(input.history).map(readMove),
    candidate: isJsonMap(input.candidate) ? readMove(input.candidate) : undefined,
  }
}
