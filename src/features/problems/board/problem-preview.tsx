import type { BoardRegion } from '#core/go/stone.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { isWholeBoard } from '#ui/board/shape/extent.ts'
import type { BoardPreview } from './board-preview.ts'
import { focusWindow } from './focus-window.ts'

/** Only big boards are cut, to what the problem is about. */
function previewWindow({ size, stones, focusRegion }: BoardPreview): BoardRegion | undefined {
  if (size !== 19) return undefined
  return focusRegion && !isWholeBoard(focusRegion, size) ? focusRegion : focusWindow(size, stones)
}

/** Stands where the picture of a position is missing. */
export const EmptyBoard = () => <MiniBoard boardSize={9} cells="" />

/** A board to look at, in the player's own wood and stones. */
export function ProblemPreviewBoard({ preview }: { preview: BoardPreview | undefined }) {
  if (!preview || preview.size <= 1) return <EmptyBoard />
  const region = previewWindow(preview)
  const lines = region ? region.right - region.left : preview.size - 1
  return (
    <BoardView
      boardSize={preview.size}
      stones={preview.stones}
      cropRegion={region ?? null}
      cropMargin={0}
      perspective={false}
      showCoordinates={false}
      // Just enough for a stone in the rounded corner.
      paddingFraction={0.8 / (lines + 1)}
      cornerRadius={10}
      extendGridToEdges
    />
  )
}
