import { useLayoutEffect, useRef } from 'react'
import { useBoardAppearance } from './appearance.ts'
import { boardGeometry, placeOf, pointAt } from './geometry.ts'
import type { BoardViewProps } from './props.ts'
import { boardStyleForTheme } from './style.ts'
import { cropWindow } from './window.ts'

export function BoardView(props: BoardViewProps) {
  const { boardSize, stones, cropRegion = null, cropMargin = 1, quarterTurns, paddingFraction, lastMove } = props
  const appearance = useBoardAppearance()
  const style = props.style ?? boardStyleForTheme(appearance.boardTexture, appearance.stoneStyle)
  const canvas = useRef<HTMLCanvasElement>(null)
  const window = cropWindow(boardSize, cropRegion, cropMargin)
  const geometryOf = (side: number) => boardGeometry(side, boardSize, window, quarterTurns, paddingFraction)

  useLayoutEffect(() => {
    const side = 1024
    const geometry = geometryOf(side)
    const context = canvas.current!.getContext('2d')!
    context.fillStyle = style.surfaceStart
    context.fillRect(0, 0, side, side)
    context.strokeStyle = style.gridColor
    context.lineWidth = 2
    context.beginPath()
    const line = (fromColumn: number, fromRow: number, toColumn: number, toRow: number) => {
      const from = placeOf(geometry, fromColumn, fromRow)
      const to = placeOf(geometry, toColumn, toRow)
      context.moveTo(from.x, from.y)
      context.lineTo(to.x, to.y)
    }
    for (let column = window.left; column <= window.right; column++) line(column, window.top, column, window.bottom)
    for (let row = window.top; row <= window.bottom; row++) line(window.left, row, window.right, row)
    context.stroke()
    for (const stone of stones) {
      const { x, y } = placeOf(geometry, stone.column, stone.row)
      context.fillStyle = stone.color === 'black' ? style.stones.blackDark : style.stones.whiteDark
      context.beginPath()
      context.arc(x, y, geometry.stoneRadius, 0, 2 * Math.PI)
      context.fill()
      context.stroke()
      if (lastMove?.column === stone.column && lastMove.row === stone.row) {
        context.fillStyle = '#f59e0b'
        context.fillRect(x - 6, y - 6, 12, 12)
      }
    }
  })

  return (
    <div data-key={props.dataKey} className="aspect-square w-full">
      <canvas
        ref={canvas}
        width={1024}
        height={1024}
        className="h-full w-full"
        onClick={({ nativeEvent: { offsetX: x, offsetY: y }, currentTarget }) => {
          const geometry = geometryOf(currentTarget.clientWidth)
          const point = pointAt(geometry, { x, y })
          if (!point || props.canTapPoint?.(point.column, point.row) === false) return
          props.onPointTapAt?.(point.column, point.row, { x, y }, geometry.cell)
          props.onPointTap?.(point.column, point.row)
        }}
      />
    </div>
  )
}
