import { memo } from 'react'
import { defaultBoardStyle } from './painting/style.ts'

interface MiniBoardProps {
  readonly boardSize: number
  /** One character for each point, row by row: "B", "W" in either case, or anything else for a free point. */
  readonly cells: string
  readonly className?: string
}

/** A whole position at the size of a thumbnail, for lists: four shapes, whatever stands on it. */
export const MiniBoard = memo(function MiniBoard({ boardSize, cells, className }: MiniBoardProps) {
  const { surfaceStart, gridColor, stones } = defaultBoardStyle
  const last = boardSize - 0.5
  const lines = Array.from({ length: boardSize }, (_, line) => `M.5 ${line + 0.5}H${last}M${line + 0.5} .5V${last}`)
  const discs = (color: string) =>
    Array.from(cells.slice(0, boardSize ** 2), (cell, index) =>
      cell.toUpperCase() === color
        ? `M${(index % boardSize) + 0.03} ${Math.floor(index / boardSize) + 0.5}a.47.47 0 1 0 .94 0a.47.47 0 1 0-.94 0`
        : '',
    ).join('')
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${boardSize} ${boardSize}`}
      className={`rounded-[10px] ${className ?? 'w-full'}`}
      style={{ background: surfaceStart }}
    >
      {boardSize > 1 && (
        <>
          <path d={lines.join('')} stroke={gridColor} strokeWidth="0.5" vectorEffect="non-scaling-stroke" />
          <path d={discs('B')} fill={stones.blackDark} />
          <path
            d={discs('W')}
            fill={stones.whiteLight}
            stroke={stones.whiteRim}
            strokeWidth="0.4"
            vectorEffect="non-scaling-stroke"
          />
        </>
      )}
    </svg>
  )
})
