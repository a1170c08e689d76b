import { useEffect, useRef } from 'react'
import { classNames } from '../class-names.ts'
import { useFrames, useMotionAllowed } from '../motion.ts'
import { paintStoneDuel } from './stone-duel.ts'

/** Two stones meet, filling the space they are given. With `clock` the picture stands at that second. */
export function StoneDuel({ clock, bare, className }: { clock?: number; bare?: boolean; className?: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const motion = useMotionAllowed()
  const moving = motion && clock === undefined

  const paint = (seconds: number) => {
    const element = canvas.current
    if (!element?.clientWidth) return
    const ratio = Math.min(devicePixelRatio, 2)
    const width = Math.round(element.clientWidth * ratio)
    const height = Math.round(element.clientHeight * ratio)
    if (element.width !== width || element.height !== height) Object.assign(element, { width, height })
    paintStoneDuel(element.getContext('2d')!, width, height, seconds, { still: !motion, bare })
  }
  useFrames(moving, paint)
  useEffect(() => {
    if (!moving) paint(clock ?? 0)
  })
  return <canvas ref={canvas} aria-hidden className={classNames('block size-full', className)} />
}
