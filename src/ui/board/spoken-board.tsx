import { useState } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { type BoardPoint, type Move, samePoint } from '#core/go/stone.ts'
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

interface Seen {
  readonly stones: readonly Move[]
  readonly lastMove: BoardPoint | null
  readonly taken: number
}

/** Says where a new stone lies and how many it has taken. Where players put their own they know. */
export function BoardNews({ boardSize, stones, lastMove = null, own }: BoardViewProps & { own: BoardPoint | null }) {
  const texts = useTexts()
  const [seen, setSeen] = useState<Seen>({ stones, lastMove, taken: 0 })
  const isSame = lastMove && seen.lastMove ? samePoint(lastMove, seen.lastMove) : lastMove === seen.lastMove
  if (!isSame) {
    // Who steps back through a game meets a stone that was there before.
    const isNew = lastMove && !seen.stones.some((stone) => samePoint(stone, lastMove))
    setSeen({ stones, lastMove, taken: isNew ? seen.stones.length + 1 - stones.length : 0 })
  }
  const stone = lastMove && stones.find((stone) => samePoint(stone, lastMove))
  const isOwn = stone && own && samePoint(stone, own)
  const told = [
    stone && !isOwn && `${formatPointLabel(boardSize, stone.column, stone.row)}, ${texts[stone.color]}`,
    seen.taken > 0 && `${texts.capture} ${seen.taken}`,
  ]
  return (
    <span role="status" className="sr-only">
      {told.filter(Boolean).join(', ')}
    </span>
  )
}
