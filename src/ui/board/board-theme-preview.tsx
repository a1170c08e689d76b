import { useLayoutEffect, useRef } from 'react'
import type { Move } from '#core/go/stone.ts'
import { BoardView } from './board-view.tsx'
import { paintStone } from './painting/stone.ts'
import { type BoardStyle, boardStyleForTheme } from './painting/style.ts'

interface BoardThemePreviewProps {
  /** Absent: only the stones are shown. */
  readonly theme?: string
  /** Absent: only the board is shown. */
  readonly stoneStyle?: string
  readonly side: number
}

const pair: readonly Move[] = [
  { column: 1, row: 2, color: 'black' },
  { column: 2, row: 2, color: 'white' },
]

/** How a theme or a stone style looks, for those who choose one. */
export function BoardThemePreview({ theme, stoneStyle, side }: BoardThemePreviewProps) {
  const style = boardStyleForTheme(theme ?? 'wood', stoneStyle ?? 'gradient')
  if (!theme) return <StoneSample style={style} side={side} />
  return (
    <span className="block flex-none" style={{ width: side }}>
      <BoardView
        boardSize={5}
        stones={stoneStyle ? pair : []}
        style={style}
        perspective={false}
        showCoordinates={false}
        cornerRadius={4}
      />
    </span>
  )
}

function StoneSample({ style, side }: { style: BoardStyle; side: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const element = canvas.current!
    element.width = element.height = side * devicePixelRatio
    const context = element.getContext('2d')!
    context.scale(devicePixelRatio, devicePixelRatio)
    // On a dark panel black stones get the light rim that they have on dark boards.
    const isDark = getComputedStyle(element).colorScheme === 'dark'
    const ground = isDark ? { ...style, surfaceStart: '#000000' } : style
    // Their shadows need room as well.
    paintStone(context, 0.27 * side, side / 2, 0.2 * side, 'black', ground, false)
    paintStone(context, 0.73 * side, side / 2, 0.2 * side, 'white', ground, false)
  }, [style, side])
  return <canvas ref={canvas} className="flex-none" style={{ width: side, height: side }} />
}
