import { digestOf } from '#core/digest.ts'
import { type OfflineAiGrade, type OfflineAiLevel, offlineAiLevels } from '#core/engine/weights/grades.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { LocalGame, type LocalGameSettings } from '#core/go/local-game.ts'
import { type GameRule, gameRules } from '#core/go/rules.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import {
  FormatError,
  type JsonMap,
  optionalInt,
  optionalList,
  optionalMap,
  optionalText,
  readFlag,
  readInt,
  readList,
  readMap,
  readNumber,
  readText,
} from '#core/json.ts'
import { decimal } from '#core/l10n/forms.ts'
import type { RuntimePosition } from '#core/position-features/runtime-position.ts'
import { parseCoachId } from '#features/coach/catalogue/coach.ts'
import { newRemarkPacer, pacerToJson, type RemarkPacer, readRemarkPacer } from './remark-pacer.ts'

/** A game against a coach, as it is kept on the device after every move. */
export interface TeachingRecord {
  readonly id: string
  /** Whose game it is: "user:" or "guest:" and an id. */
  readonly scope: string
  readonly settings: LocalGameSettings
  readonly playerColor: StoneColor
  readonly level: OfflineAiLevel
  readonly grade: OfflineAiGrade
  readonly coach: string
  /** Where no engine gives a move, the coach plays by simple rules of its own. */
  readonly playsWithoutEngine?: boolean | undefined
  /** The coach speaks up during the game. */
  readonly reminders: boolean
  readonly moves: readonly RecordMove[]
  readonly resignedBy?: StoneColor | undefined
  /** What was taken off the board before the count. */
  readonly deadStones: readonly BoardPoint[]
  readonly hints: number
  readonly undos: number
  /** Counts changes, and `sequence` moves, those taken back included. */
  readonly revision: number
  readonly sequence: number
  readonly featureEvents: readonly JsonMap[]
  /** Positions in which help was taken: see `teachingPositionKey`. */
  readonly hintPositions: readonly string[]
  /** Those to which the moves lead that hints have shown. Older records don't know. */
  readonly hintedPositions: readonly string[]
  /** Help of older records, which did not know where it was taken. */
  readonly untrackedHints: number
  /** Groups in atari that were pointed at. */
  readonly remindedGroups: readonly string[]
  readonly sessionKey?: string | undefined
  /** How the server counts hints; "NONE" gives none. */
  readonly hintMode: string
  readonly pacer: RemarkPacer
  /** A hint that was asked for and not yet taken, so that asking again counts once. */
  readonly pendingHintId?: string | undefined
  readonly pendingHintPosition?: string | undefined
  /** What the server is to hear of the game's end. */
  readonly endVariables?: JsonMap | undefined
  readonly endDelivered: boolean
}

export const recordId = /^[0-9A-HJKMNP-TV-Z]{26}$/
export const mostFeatureEvents = 256

type StartedRecord = Pick<
  TeachingRecord,
  | 'id'
  | 'scope'
  | 'settings'
  | 'playerColor'
  | 'level'
  | 'grade'
  | 'coach'
  | 'playsWithoutEngine'
  | 'reminders'
  | 'sessionKey'
  | 'hintMode'
>

export function newTeachingRecord(start: StartedRecord): TeachingRecord {
  return {
    ...start,
    moves: [],
    deadStones: [],
    hints: 0,
    undos: 0,
    revision: 0,
    sequence: 0,
    featureEvents: [],
    hintPositions: [],
    hintedPositions: [],
    untrackedHints: 0,
    remindedGroups: [],
    pacer: newRemarkPacer,
    endDelivered: false,
  }
}

export const gameOf = ({ settings, moves, resignedBy, deadStones }: TeachingRecord): LocalGame =>
  LocalGame.replay(settings, moves, resignedBy, deadStones)

/** What the coach speaks of: the game with its last move in question. */
export function positionOf({ record }: LocalGame): RuntimePosition {
  const moves = record.moves.map(({ color, point }) => (point ? { color, point } : { color }))
  return { ...record, moves: moves.slice(0, -1), candidate: moves.at(-1) }
}

type StoredMove = readonly [color: StoneColor, column: number | null, row: number | null, isPass: boolean]

const storedMove = ({ color, point }: RecordMove): StoredMove => [
  color,
  point?.column ?? null,
  point?.row ?? null,
  !point,
]

/** Names a position by the moves that led there. */
export function teachingPositionKey(
  { size, rules, komi, handicap }: LocalGameSettings,
  moves: readonly RecordMove[],
): string {
  return digestOf(`[${size},"${rules}",${decimal(komi)},${handicap},${JSON.stringify(moves.map(storedMove))}]`)
}

/** The file of a game: its text, and a digest that shows whether anything was cut or changed. */
export function writeTeachingRecord(record: TeachingRecord): string {
  const { settings, grade } = record
  const payload = JSON.stringify({
    schema: 2,
    id: record.id,
    scope: record.scope,
    boardSize: settings.size,
    color: record.playerColor,
    level: record.level,
    handicap: settings.handicap,
    rules: settings.rules,
    komi: settings.komi,
    grade: { id: grade.id, weight: grade.file, elo: grade.elo, visits: grade.visits },
    coach: record.coach,
    playsWithoutEngine: record.playsWithoutEngine || undefined,
    reminders: record.reminders,
    moves: record.moves.map(storedMove),
    resignedBy: record.resignedBy ?? null,
    deadStones: record.deadStones.map(({ column, row }) => [column, row]),
    hints: record.hints,
    undos: record.undos,
    revision: record.revision,
    sequence: record.sequence,
    featureEvents: record.featureEvents,
    hintPositions: [...record.hintPositions].sort(),
    hintedPositions: record.hintedPositions,
    untrackedHints: record.untrackedHints,
    remindedGroups: [...record.remindedGroups].sort(),
    sessionKey: record.sessionKey ?? null,
    hintMode: record.hintMode,
    pacer: pacerToJson(record.pacer),
    pendingHintId: record.pendingHintId ?? null,
    pendingHintPosition: record.pendingHintPosition ?? null,
    endVariables: record.endVariables ?? null,
    endDelivered: record.endDelivered,
  })
  return JSON.stringify({ payload, sha256: digestOf(payload) })
}

function readOneOf<T extends string>(known: readonly T[], value: unknown, what: string): T {
  const found = known.find((name) => name === value)
  if (!found) throw new FormatError(`Invalid ${what}: ${value}`)
  return found
}

const colors = ['black', 'white'] as const

function readMove(value: unknown): RecordMove {
  const [color, column, row, isPass] = readList(value)
  const mover = readOneOf(colors, color, 'colour')
  return isPass === true ? { color: mover } : { color: mover, point: { column: readInt(column), row: readInt(row) } }
}

function readPoint(value: unknown): BoardPoint {
  const [column, row] = readList(value)
  return { column: readInt(column), row: readInt(row) }
}

function demand(holds: boolean, message: string) {
  if (!holds) throw new FormatError(message)
}

function readConfiguration(record: JsonMap) {
  const size = readInt(record.boardSize, 'boardSize')
  const handicap = readInt(record.handicap, 'handicap')
  const komi = readNumber(record.komi, 'komi')
  const isSound =
    [9, 13, 19].includes(size) &&
    handicap >= 0 &&
    handicap <= 9 &&
    Number.isFinite(komi) &&
    (record.color === 'black' || (record.color === 'white' && handicap === 0))
  demand(isSound, 'Invalid teaching configuration')
  const rules: GameRule = readOneOf(gameRules, record.rules, 'rules')
  return { settings: { size, handicap, rules, komi }, playerColor: record.color as StoneColor }
}

function readGrade(value: unknown): OfflineAiGrade {
  const grade = readMap(value)
  const file = readText(grade.weight, 'weight')
  const visits = readInt(grade.visits, 'visits')
  demand(/^[a-zA-Z0-9._-]+$/.test(file) && visits >= 2, 'Invalid teaching engine profile')
  return { id: readText(grade.id, 'id'), file, elo: readInt(grade.elo, 'elo'), visits }
}

function readCount(value: unknown): number {
  const count = readInt(value)
  demand(count >= 0, 'Invalid teaching counter')
  return count
}

/** What came with the second form of the file. */
function readSession(record: JsonMap) {
  if (record.schema === 1) {
    const spoken = readCount(record.reminderCount)
    return { pacer: { ...newRemarkPacer, spoken }, hintMode: 'NONE', endDelivered: false }
  }
  return {
    pacer: readRemarkPacer(record.pacer),
    sessionKey: optionalText(record.sessionKey, 'sessionKey'),
    hintMode: readText(record.hintMode, 'hintMode'),
    pendingHintId: optionalText(record.pendingHintId, 'pendingHintId'),
    pendingHintPosition: optionalText(record.pendingHintPosition, 'pendingHintPosition'),
    endVariables: optionalMap(record.endVariables, 'endVariables'),
    endDelivered: record.endDelivered === true,
  }
}

/** Reads a file that must belong to this player. One that was cut, changed or breaks the rules throws. */
export function readTeachingRecord(text: string, expectedScope: string): TeachingRecord {
  const envelope = readMap(JSON.parse(text))
  const payload = readText(envelope.payload, 'payload')
  demand(digestOf(payload) === envelope.sha256, 'Teaching record checksum mismatch')
  const record = readMap(JSON.parse(payload))
  const id = optionalText(record.id, 'id') ?? ''
  const isOurs = (record.schema === 1 || record.schema === 2) && record.scope === expectedScope && recordId.test(id)
  demand(isOurs, 'Invalid teaching record identity')
  const { settings, playerColor } = readConfiguration(record)
  const grade = readGrade(record.grade)
  const level = readOneOf(offlineAiLevels, record.level, 'level')
  const coach = parseCoachId(record.coach)
  if (!coach) throw new FormatError('Invalid coach identity')
  const moves = readList(record.moves, 'moves').map(readMove)
  const resignedBy = record.resignedBy == null ? undefined : readOneOf(colors, record.resignedBy, 'colour')
  const [hints, undos, revision, sequence] = [record.hints, record.undos, record.revision, record.sequence].map(
    readCount,
  )
  const session = readSession(record)
  const hintPositions = optionalList(record.hintPositions, 'hintPositions')?.map((key) => readText(key))
  demand(hintPositions?.every((key) => /^[0-9a-f]{64}$/.test(key)) ?? true, 'Invalid hint position')
  const untrackedHints = hintPositions ? (optionalInt(record.untrackedHints, 'untrackedHints') ?? 0) : hints!
  demand(untrackedHints >= 0, 'Invalid teaching reminder history')
  const read: TeachingRecord = {
    id,
    scope: expectedScope,
    settings,
    playerColor,
    level,
    grade,
    coach,
    playsWithoutEngine: record.playsWithoutEngine === true || undefined,
    reminders: readFlag(record.reminders, 'reminders'),
    moves,
    resignedBy,
    deadStones: (optionalList(record.deadStones, 'deadStones') ?? []).map(readPoint),
    hints: hints!,
    undos: undos!,
    revision: revision!,
    sequence: sequence!,
    featureEvents: (optionalList(record.featureEvents, 'featureEvents') ?? [])
      .slice(0, mostFeatureEvents)
      .map((event) => readMap(event)),
    hintPositions: [...new Set(hintPositions)],
    hintedPositions: (optionalList(record.hintedPositions, 'hintedPositions') ?? []).map((key) => readText(key)),
    untrackedHints,
    remindedGroups: (optionalList(record.remindedGroups, 'remindedGroups') ?? []).map((key) => readText(key)),
    ...session,
  }
  gameOf(read)
  return read
}
