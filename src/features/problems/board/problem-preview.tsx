import type { BoardRegion } from '#core/go/stone.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { isWholeBoard } from '#ui/board/shape/extent.ts'
import type { BoardPreview } from './board-preview.ts'
import { focusWindow } from './focus-window.ts'

/** Only big boards are cut, to what the problem is about. */
function previewWindow({ size, stones, focusRegion }: BoardPreview): BoardRegion | undefined {
  if (size !== 19) return undefined
  return focusRegion && !isWholeBoard(focusRegion, size) ? focusRegion : focusWindow(size, stones)
}

/** Stands where the picture of a position is missing. */
export const EmptyBoard = () => (
  <svg aria-hidden="true" viewBox="0 0 100 100" className="w-full rounded-[10px] bg-[#d9a75d]">
    <path
      d={[14, 32, 50, 68, 86].map((line) => `M14 ${line}H86M${line} 14V86`).join('')}
      stroke="#4b3218"
      vectorEffect="non-scaling-stroke"
    />
    {['#111111 32 32', '#f8f5ed 50 32', '#111111 50 50', '#f8f5ed 68 50', '#111111 32 68'].map((stone) => {
      const [fill, x, y] = stone.split(' ')
      return <circle key={stone} cx={x} cy={y} r="6.5" fill={fill} />
    })}
  </svg>
)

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
