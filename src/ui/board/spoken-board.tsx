import { useState } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { type BoardPoint, type Move, type StoneColor, samePoint } from '#core/go/stone.ts'
import { useOwnTexts, useTexts } from '../texts.ts'
import type { BoardViewProps } from './props.ts'
import { boardTexts } from './texts.ts'

const signs: Readonly<Record<string, string>> = { circle: '○', ring: '○', square: '□', triangle: '△', cross: '✕' }

/** Tells what is on a point to those who can't see it, as "D4, Black". */
export function useSpokenPoint({ boardSize, stones, marks = [], dimmedPoints = [] }: BoardViewProps) {
  const texts = useTexts()
  const { dead } = useOwnTexts(boardTexts)
  return (point: BoardPoint) => {
    const isHere = (other: BoardPoint) => samePoint(other, point)
    const stone = stones.find(isHere)
    const told = [
      formatPointLabel(boardSize, point.column, point.row),
      stone && texts[stone.color],
      stone && dimmedPoints.some(isHere) && dead,
      ...marks.filter(isHere).map(({ type, label }) => label ?? signs[type]),
    ]
    return told.filter(Boolean).join(', ')
  }
}

function missing(from: readonly Move[], others: readonly Move[]): Move[] {
  const rows: StoneColor[][] = []
  for (const { column, row, color } of from) {
    rows[row] ??= []
    rows[row][column] = color
  }
  return others.filter(({ column, row, color }) => rows[row]?.[column] !== color)
}

interface Seen {
  readonly stones: readonly Move[]
  /** The one to tell of. */
  readonly stone: Move | undefined
  readonly taken: number
}

/** Says where a new stone lies and how many it has taken. Where players put their own they know. */
export function BoardNews({ boardSize, stones, lastMove, own }: BoardViewProps & { own: BoardPoint | null }) {
  const texts = useTexts()
  const last = lastMove ? stones.find((stone) => samePoint(stone, lastMove)) : undefined
  const [{ stone, taken, ...seen }, setSeen] = useState<Seen>({ stones, stone: last, taken: 0 })
  if (stones !== seen.stones) {
    const added = missing(seen.stones, stones)
    const removed = missing(stones, seen.stones)
    const [one] = added
    // Nobody takes their own.
    const isMove = added.length === 1 && (last ?? one) === one && removed.every(({ color }) => color !== one!.color)
    // Without a last move, two that change places may as well be a step back.
    const isSure = last || removed.length > 1
    if (added.length || removed.length) {
      setSeen({ stones, stone: last ?? (isMove ? one : undefined), taken: isMove && isSure ? removed.length : 0 })
    }
  }
  const isOwn = stone && own && samePoint(stone, own)
  const told = [
    stone && !isOwn && `${formatPointLabel(boardSize, stone.column, stone.row)}, ${texts[stone.color]}`,
    taken > 0 && `${texts.capture} ${taken}`,
  ]
  return (
    <span role="status" className="sr-only">
      {told.filter(Boolean).join(', ')}
    </span>
  )
}
