import type { BoardPoint, Move } from '#core/go/stone.ts'
import { type BoardMark, BoardView } from '#ui/board/board-view.tsx'

interface MistakeBoardProps {
  readonly boardSize: number
  /** Before the mistake. */
  readonly stones: readonly Move[]
  readonly actual: BoardPoint
  readonly best?: BoardPoint | undefined
  readonly className?: string
}

/** A small board to look at: a cross where the player went, "AI" where the engine would have gone. */
export function MistakeBoard({ boardSize, stones, actual, best, className }: MistakeBoardProps) {
  const marks: BoardMark[] = [{ ...actual, type: 'cross' }]
  if (best) marks.push({ ...best, type: 'label', label: 'AI' })
  return (
    <div className={className}>
      <BoardView
        boardSize={boardSize}
        stones={stones}
        marks={marks}
        perspective={false}
        showCoordinates={false}
        raised={false}
      />
    </div>
  )
}
