import { useEffect, useRef } from 'react'
import { type PreparedCoachOutfit, paintCoachFigure } from './paint-figure.ts'
import type { ExpressionCode } from './paint-mouth.ts'

interface DressedPortraitProps {
  readonly outfit: PreparedCoachOutfit
  readonly expression?: ExpressionCode
  readonly isBlinking?: boolean
  readonly isSpeaking?: boolean
}

/** Sharp enough for the largest place that a portrait has. */
const side = 264

/** Head and shoulders of a coach in the clothes that the player has chosen. Fills its place. */
export function DressedPortrait({ outfit, expression = 0, isBlinking, isSpeaking }: DressedPortraitProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const context = canvas.current!.getContext('2d')!
    context.clearRect(0, 0, side, side)
    paintCoachFigure(context, outfit, {
      width: side,
      height: side,
      framing: 'closeUp',
      expression,
      blink: isBlinking ? 2 : 0,
      speech: isSpeaking ? { open: 0.7, shape: 0 } : undefined,
    })
  }, [outfit, expression, isBlinking, isSpeaking])
  return (
    <canvas ref={canvas} width={side} height={side} data-key="coach.dressed" className="size-full bg-surface-high" />
  )
}
