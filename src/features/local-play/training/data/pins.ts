import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import {
  type JsonMap,
  jsonMapsIn,
  optionalList,
  optionalText,
  readInt,
  readList,
  readOrNothing,
  readText,
} from '#core/json.ts'
import { readColor, readPoint, writePoint } from './analysis.ts'

/** A mistake that the player wants to think of in the next game. */
export interface PinnedMistake {
  /** Of the position before the move. */
  readonly key: string
  readonly size: number
  readonly number: number
  readonly color: StoneColor
  readonly stones: readonly Move[]
  readonly actual: BoardPoint
  readonly best?: BoardPoint | undefined
  /** Only one or two moves would have held. */
  readonly isOnlyMove: boolean
  readonly note: string
  readonly createdMs: number
}

export const mostPins = 3
export const longestNote = 40

export const normalisePinNote = (text: string) =>
  [...text.replace(/[\r\n]/g, ' ').trim()].slice(0, longestNote).join('')

/** With three pins already, the new one takes the place of `replaced`. Nothing changes when that is none of them. */
export function addTrainingPin(
  pins: readonly PinnedMistake[],
  pin: PinnedMistake,
  replaced?: string,
): readonly PinnedMistake[] {
  if (pins.some(({ key }) => key === pin.key)) return pins
  const kept = pins.length < mostPins ? pins : pins.filter(({ key }) => key !== replaced)
  return kept.length < mostPins ? [...kept, { ...pin, note: normalisePinNote(pin.note) }] : pins
}

export const writePins = (pins: readonly PinnedMistake[]): JsonMap => ({
  items: pins.map((pin) => ({
    key: pin.key,
    size: pin.size,
    number: pin.number,
    color: pin.color,
    stones: pin.stones.map(({ column, row, color }) => [column, row, color === 'black' ? 1 : 2]),
    actual: writePoint(pin.actual),
    best: writePoint(pin.best),
    type: pin.isOnlyMove ? 'onlyMove' : '',
    note: pin.note,
    createdUtcMs: pin.createdMs,
  })),
})

/** Whatever is damaged loses only itself. */
export const readPins = (json: JsonMap | undefined): readonly PinnedMistake[] =>
  jsonMapsIn(json?.items)
    .flatMap((pin) => readOrNothing(() => readPin(pin)) ?? [])
    .filter(({ key }) => key !== '')
    .slice(0, mostPins)

const readPin = (value: JsonMap): PinnedMistake => ({
  key: readText(value.key),
  size: readInt(value.size),
  number: readInt(value.number),
  color: readColor(value.color),
  stones: readList(value.stones).map((stone): Move => {
    const [column, row, color] = readList(stone)
    return { column: readInt(column), row: readInt(row), color: color === 1 ? 'black' : 'white' }
  }),
  actual: readPoint(value.actual),
  best: optionalList(value.best) && readPoint(value.best),
  isOnlyMove: optionalText(value.type) === 'onlyMove',
  note: optionalText(value.note) ?? '',
  createdMs: readInt(value.createdUtcMs),
})
