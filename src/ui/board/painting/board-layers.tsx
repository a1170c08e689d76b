import { useLayoutEffect, useRef } from 'react'
import type { BoardPosture } from './change.ts'
import { BoardPicture } from './picture.ts'
import type { BoardScene } from './scene.ts'

/** The canvases of a board, one above the other. They paint before the browser shows the frame. */
export function BoardLayers({ scene, posture }: { scene: BoardScene; posture: BoardPosture }) {
  const surface = useRef<HTMLCanvasElement>(null)
  const stones = useRef<HTMLCanvasElement>(null)
  const overlay = useRef<HTMLCanvasElement>(null)
  const picture = useRef<BoardPicture>(null)

  useLayoutEffect(() => {
    const created = new BoardPicture(surface.current!, stones.current!, overlay.current!)
    picture.current = created
    return () => created.dispose()
  }, [])
  useLayoutEffect(() => {
    if (scene.geometry.side > 0) picture.current!.show(scene, posture)
  })

  const className = 'absolute inset-0 h-full w-full rounded-[inherit]'
  return (
    <>
      <canvas ref={surface} aria-hidden className={className} />
      <canvas ref={stones} aria-hidden className={className} />
      <canvas ref={overlay} aria-hidden className={className} />
    </>
  )
}
