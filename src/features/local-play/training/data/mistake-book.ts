import type { Line } from '#core/engine/analysis.ts'
import { type GameRule, gameRulesWireName, parseGameRules } from '#core/go/rules.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import {
  type JsonMap,
  jsonMapsIn,
  optionalInt,
  optionalList,
  optionalNumber,
  readInt,
  readMap,
  readNumber,
  readOrNothing,
} from '#core/json.ts'
import { readColor, readPoint, readPointList, writePoint, writePointList } from './analysis.ts'
import { readStones } from './config.ts'

/** A position in which the player went wrong, to be met again until it is no mistake any more. */
export interface MistakeItem {
  readonly key: string
  readonly size: number
  readonly handicap: number
  /** Where they stand, when that is not as usual in training. */
  readonly handicapStones?: readonly BoardPoint[] | undefined
  readonly komi: number
  readonly rules: GameRule
  readonly color: StoneColor
  readonly number: number
  /** Before the mistake, in turn. */
  readonly moves: readonly (BoardPoint | undefined)[]
  readonly actual: BoardPoint
  readonly best: BoardPoint
  readonly bestLine: Line['points']
  /** Better moves, and some that are nearly as good. */
  readonly candidates: readonly Line[]
  readonly beforeWinRateBlack: number
  /** Older books don't know it. */
  readonly beforeLeadBlack?: number | undefined
  readonly actualLoss: number
  readonly createdMs: number
  readonly wrongCount: number
  /** Right answers in a row. */
  readonly stage: number
  readonly dueMs: number
  /** When it was last answered; 0 for never. */
  readonly lastMs: number
}

export interface MistakeCollection {
  readonly items: readonly MistakeItem[]
  /** So many have left the book as learned. */
  readonly mastered: number
}

export const emptyMistakeCollection: MistakeCollection = { items: [], mastered: 0 }

const dayMs = 24 * 60 * 60 * 1000
/** How long until the next time, after each right answer in a row. */
const daysUntilNext = [1, 3, 7, 16, 35]
const mostItems = 200
const mostDue = 10

export type MistakePosition = Pick<MistakeItem, 'size' | 'handicap' | 'komi' | 'color' | 'moves'>

/** Names a position: the same one in two games is one mistake. */
export function mistakeItemKey({ size, handicap, komi, color, moves }: MistakePosition): string {
  const side = color === 'black' ? 1 : 2
  const text = `${size}|${komi.toFixed(1)}|${handicap}|${side}|${writePointList(moves).join(',')}`
  // 64 bits FNV-1a.
  let hash = 0xcbf29ce484222325n
  for (const byte of new TextEncoder().encode(text)) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  return BigInt.asIntN(64, hash).toString(16).padStart(16, '0')
}

type NewMistake = Omit<MistakeItem, 'key' | 'wrongCount' | 'stage' | 'dueMs' | 'lastMs'>

/** Due at once. */
export const newMistakeItem = (item: NewMistake): MistakeItem => ({
  ...item,
  key: mistakeItemKey(item),
  wrongCount: 0,
  stage: 0,
  dueMs: item.createdMs,
  lastMs: 0,
})

/** Positions that are there already keep their place and time. The oldest go when there are too many. */
export function mergeMistakeItems(book: MistakeCollection, added: readonly MistakeItem[]): MistakeCollection {
  const items = [...book.items]
  for (const item of added) if (items.every(({ key }) => key !== item.key)) items.push(item)
  if (items.length > mostItems) items.sort((a, b) => b.createdMs - a.createdMs)
  return { ...book, items: items.slice(0, mostItems) }
}

/** What was answered rightly comes back later and later, what was wrong at once. */
export function applyChallengeAnswer(
  book: MistakeCollection,
  key: string,
  isRight: boolean,
  now: number,
): MistakeCollection {
  const item = book.items.find((each) => each.key === key)
  if (!item) return book
  if (isRight && item.stage >= daysUntilNext.length) {
    return { items: book.items.filter((each) => each !== item), mastered: book.mastered + 1 }
  }
  const answered: MistakeItem = isRight
    ? { ...item, lastMs: now, dueMs: now + daysUntilNext[item.stage]! * dayMs, stage: item.stage + 1 }
    : { ...item, lastMs: now, dueMs: now, stage: 0, wrongCount: item.wrongCount + 1 }
  return { ...book, items: book.items.map((each) => (each === item ? answered : each)) }
}

export const isDue = ({ dueMs }: MistakeItem, now: number) => dueMs <= now

/** The next round of practice: what went wrong most often comes first. */
export function dueMistakeItems({ items }: MistakeCollection, now: number): MistakeItem[] {
  return items
    .filter((item) => isDue(item, now))
    .sort((a, b) => b.wrongCount - a.wrongCount || a.dueMs - b.dueMs || a.createdMs - b.createdMs)
    .slice(0, mostDue)
}

export const writeMistakeCollection = ({ items, mastered }: MistakeCollection): JsonMap => ({
  items: items.map(writeMistakeItem),
  mastered,
})

/** Whatever is damaged loses only itself. */
export function readMistakeCollection(json: JsonMap): MistakeCollection {
  const items = jsonMapsIn(json.items).flatMap((item) => readOrNothing(() => readMistakeItem(item)) ?? [])
  return { items, mastered: typeof json.mastered === 'number' ? Math.trunc(json.mastered) : 0 }
}

export function writeMistakeItem(item: MistakeItem): JsonMap {
  return {
    size: item.size,
    handicap: item.handicap,
    ...(item.handicapStones && { handicapStones: writePointList(item.handicapStones) }),
    komi: item.komi,
    rules: gameRulesWireName(item.rules),
    color: item.color,
    number: item.number,
    moves: writePointList(item.moves),
    actual: writePoint(item.actual),
    best: writePoint(item.best),
    bestPv: writePointList(item.bestLine),
    candidates: item.candidates.map(({ points, winrateBlack, scoreLeadBlack }) => {
      const [x, y] = writePointList(points)
      return {
        ...{ x, y, w: winrateBlack, pv: writePointList(points) },
        ...(scoreLeadBlack !== undefined && { s: scoreLeadBlack }),
      }
    }),
    beforeWinrateBlack: item.beforeWinRateBlack,
    ...(item.beforeLeadBlack !== undefined && { beforeLeadBlack: item.beforeLeadBlack }),
    actualLoss: item.actualLoss,
    createdUtcMs: item.createdMs,
    wrongCount: item.wrongCount,
    stage: item.stage,
    dueUtcMs: item.dueMs,
    lastUtcMs: item.lastMs,
  }
}

export function readMistakeItem(json: JsonMap): MistakeItem {
  const createdMs = readInt(json.createdUtcMs)
  const position = {
    size: readInt(json.size),
    handicap: readInt(json.handicap),
    komi: readNumber(json.komi),
    color: readColor(json.color),
    moves: readPointList(json.moves),
  }
  return {
    ...position,
    key: mistakeItemKey(position),
    rules: parseGameRules(json.rules),
    ...(json.handicapStones ? { handicapStones: readStones(json.handicapStones) } : {}),
    number: readInt(json.number),
    actual: readPoint(json.actual),
    best: readPoint(json.best),
    bestLine: readPointList(json.bestPv),
    candidates: (optionalList(json.candidates) ?? []).map((value) => {
      const { x, y, w, s, pv } = readMap(value)
      const points = [...readPointList([x, y]), ...readPointList(pv).slice(1)]
      return { points, winrateBlack: readNumber(w), scoreLeadBlack: optionalNumber(s), visits: 0 }
    }),
    beforeWinRateBlack: readNumber(json.beforeWinrateBlack),
    beforeLeadBlack: optionalNumber(json.beforeLeadBlack),
    actualLoss: readNumber(json.actualLoss),
    createdMs,
    wrongCount: optionalInt(json.wrongCount) ?? 0,
    stage: optionalInt(json.stage) ?? 0,
    dueMs: optionalInt(json.dueUtcMs) ?? createdMs,
    lastMs: optionalInt(json.lastUtcMs) ?? 0,
  }
}
