import { useLayoutEffect, useRef } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import { fillCircle, strokeCircle } from '../painting/brush.ts'
import { withAlpha } from '../painting/color.ts'
import type { Offset } from '../shape/geometry.ts'

interface PlacementLoupeProps {
  /** The finger, in the board's view. */
  readonly touch: Offset
  readonly point: BoardPoint
  readonly boardSize: number
  readonly stones: readonly Move[]
  readonly color: StoneColor
}

const radius = 34
const lift = 52
const spacing = 22

/** Shows the point that the finger hides, with its name: above the finger, or below it near the upper edge. */
export function PlacementLoupe({ touch, point, boardSize, stones, color }: PlacementLoupeProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const below = touch.y - lift - radius < 4
  const middle = below ? touch.y + lift : touch.y - lift
  // It never leaves the board.
  const within = (start: number) => `clamp(4px, ${start}px, 100% - ${2 * radius + 4}px)`

  useLayoutEffect(() => {
    const dark = getComputedStyle(canvas.current!).colorScheme === 'dark'
    paintNeighbourhood(canvas.current!, point, boardSize, stones, color, dark)
  }, [point, boardSize, stones, color])

  return (
    <div
      className="pointer-events-none absolute"
      style={{ left: within(touch.x - radius), top: within(middle - radius), width: 2 * radius, height: 2 * radius }}
    >
      <canvas
        ref={canvas}
        className="h-full w-full rounded-full shadow-[0_4px_10px_#00000038] outline-[2.2px] outline-[#f59e0b]"
      />
      <span
        className="absolute left-1/2 -translate-x-1/2 rounded-[10px] border border-[#f59e0b88] bg-[#1c1917dd] px-2 py-1 font-semibold text-[#fbbf24] text-[11px] tabular-nums leading-none"
        style={{ top: below ? 71 : -18 }}
      >
        {formatPointLabel(boardSize, point.column, point.row)}
      </span>
    </div>
  )
}

function paintNeighbourhood(
  canvas: HTMLCanvasElement,
  point: BoardPoint,
  boardSize: number,
  stones: readonly Move[],
  color: StoneColor,
  dark: boolean,
) {
  const side = 2 * radius
  canvas.width = canvas.height = side * devicePixelRatio
  const context = canvas.getContext('2d')!
  context.scale(devicePixelRatio, devicePixelRatio)
  context.fillStyle = dark ? '#2c2825' : '#e8ca94'
  context.fillRect(0, 0, side, side)

  const line = (fromX: number, fromY: number, toX: number, toY: number) => {
    context.beginPath()
    context.moveTo(fromX, fromY)
    context.lineTo(toX, toY)
    context.stroke()
  }
  context.strokeStyle = dark ? '#ffffff66' : '#593a1466'
  context.lineWidth = 1
  const isOnBoard = (index: number) => index >= 0 && index < boardSize
  for (let step = -2; step <= 2; step++) {
    const at = radius + spacing * step
    if (isOnBoard(point.column + step)) line(at, 0, at, side)
    if (isOnBoard(point.row + step)) line(0, at, side, at)
  }

  const paintDisc = (x: number, y: number, stone: StoneColor, opacity: number) => {
    fillCircle(context, x, y, 9.5, withAlpha(stone === 'black' ? '#1c1917' : '#f7f2e6', opacity))
    strokeCircle(context, x, y, 9.5, 1, withAlpha(stone === 'black' ? '#ffffff' : '#000000', opacity))
  }
  for (const stone of stones) {
    const [columns, rows] = [stone.column - point.column, stone.row - point.row]
    if (Math.abs(columns) > 2 || Math.abs(rows) > 2) continue
    paintDisc(radius + spacing * columns, radius + spacing * rows, stone.color, 1)
  }
  context.strokeStyle = '#f59e0bdd'
  context.lineWidth = 1.2
  line(radius - 8, radius, radius + 8, radius)
  line(radius, radius - 8, radius, radius + 8)
  paintDisc(radius, radius, color, 0.72)
}
