import type { BoardRegion, Move } from '#core/go/stone.ts'
import { isJsonMap, jsonMapOrEmpty, optionalInt, optionalText } from '#core/json.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { isWholeBoard } from '#ui/board/shape/extent.ts'
import { focusWindow, isOnBoard } from './focus-window.ts'

/** A position small enough for a card. */
export interface BoardPreview {
  readonly size: number
  readonly stones: readonly Move[]
  readonly focusRegion?: BoardRegion | undefined
}

export function parseBoardPreview(value: unknown): BoardPreview | undefined {
  if (!isJsonMap(value)) return undefined
  const size = optionalInt(value.size, 'size') ?? 0
  const stones = (Array.isArray(value.stones) ? value.stones : []).filter(isJsonMap).map(
    (stone): Move => ({
      row: optionalInt(stone.row, 'row') ?? -1,
      column: optionalInt(stone.col, 'col') ?? -1,
      color: optionalText(stone.color, 'color') === 'white' ? 'white' : 'black',
    }),
  )
  const region = jsonMapOrEmpty(value.focusRegion)
  const line = (side: string) => optionalInt(region[side], side) ?? 0
  return {
    size,
    stones: stones.filter((stone) => isOnBoard(stone, size)),
    focusRegion: isJsonMap(value.focusRegion)
      ? { top: line('top'), left: line('left'), bottom: line('bottom'), right: line('right') }
      : undefined,
  }
}

/** Only big boards are cut, to what the problem is about. */
function previewWindow({ size, stones, focusRegion }: BoardPreview): BoardRegion | undefined {
  if (size !== 19) return undefined
  return focusRegion && !isWholeBoard(focusRegion, size) ? focusRegion : focusWindow(size, stones)
}

/** A board to look at, in the player's own wood and stones. */
export function ProblemPreviewBoard({ preview }: { preview: BoardPreview | undefined }) {
  if (!preview || preview.size <= 1) return <span className="block aspect-square w-full rounded-md bg-wood" />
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
      // Just enough for a stone at the edge.
      paddingFraction={0.5 / (lines + 1)}
      cornerRadius={10}
      extendGridToEdges
    />
  )
}
