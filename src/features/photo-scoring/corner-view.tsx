import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useTexts } from '#ui/texts.ts'
import type { LoadedBoardPhoto } from './board-photo.ts'
import { type BoardQuad, dragCorner, fitPhotoToView, isQuadUsable, type PhotoImageSize } from './board-quad.ts'

export interface CornerViewProps {
  readonly photo: LoadedBoardPhoto
  readonly onCancel: () => void
  readonly onConfirm: (quad: BoardQuad) => void
}

/** Four handles on a photo, to be drawn onto the corners of the board. */
export function CornerView({ photo, onCancel, onConfirm }: CornerViewProps) {
  const texts = useTexts()
  const [quad, setQuad] = useState(photo.quad)
  const isUsable = isQuadUsable(photo, quad)
  return (
    <div className="flex h-full min-h-0 flex-col gap-4 p-4 @min-[840px]:flex-row @min-[840px]:gap-6 @min-[840px]:p-6">
      <PhotoWithHandles photo={photo} quad={quad} isUsable={isUsable} onChange={setQuad} />
      <div className="order-first contents @min-[840px]:order-last @min-[840px]:flex @min-[840px]:w-80 @min-[840px]:flex-col @min-[840px]:gap-6">
        <div className="order-first grid gap-1 text-center @min-[840px]:flex-1 @min-[840px]:content-center">
          <h2 className="font-display text-xl font-semibold">{texts.alignBoardCorners}</h2>
          <p className="text-sm text-muted">{texts.dragTheFourHandlesToThe}</p>
        </div>
        <div className="order-last flex justify-between gap-3">
          <Button kind="quiet" data-key="photo_scoring.calibrate_cancel" onClick={onCancel}>
            {texts.cancel}
          </Button>
          <Button data-key="photo_scoring.calibrate_confirm" disabled={!isUsable} onClick={() => onConfirm(quad)}>
            {texts.confirm}
          </Button>
        </div>
      </div>
    </div>
  )
}

interface HandlesProps {
  readonly photo: LoadedBoardPhoto
  readonly quad: BoardQuad
  readonly isUsable: boolean
  readonly onChange: (quad: BoardQuad) => void
}

function PhotoWithHandles({ photo, quad, isUsable, onChange }: HandlesProps) {
  const texts = useTexts()
  const area = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<PhotoImageSize>()
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    const url = URL.createObjectURL(photo.picture)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [photo])
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      setView(width > 0 && height > 0 ? { width, height } : undefined)
    })
    observer.observe(area.current!)
    return () => observer.disconnect()
  }, [])

  const fit = view && fitPhotoToView(view, photo)
  const drag = (index: number) => (event: PointerEvent) => {
    if (!fit || !event.currentTarget.hasPointerCapture(event.pointerId)) return
    const by = { x: event.movementX / fit.scale, y: event.movementY / fit.scale }
    onChange(dragCorner(quad, index, by, photo))
  }
  return (
    <div ref={area} className="relative min-h-0 flex-1 overflow-hidden rounded-lg bg-ink/5">
      {fit && (
        <>
          <img
            src={address}
            alt=""
            draggable={false}
            className="absolute max-w-none select-none"
            style={{ left: fit.left, top: fit.top, width: photo.width * fit.scale, height: photo.height * fit.scale }}
          />
          <svg aria-hidden="true" className="pointer-events-none absolute inset-0 size-full">
            <polygon
              className={classNames('fill-none stroke-3', isUsable ? 'stroke-green' : 'stroke-red')}
              points={quad
                .map(fit.toView)
                .map(({ x, y }) => `${x},${y}`)
                .join(' ')}
            />
          </svg>
          {quad.map(fit.toView).map(({ x, y }, index) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: a corner is known by its place
              key={index}
              type="button"
              aria-label={texts.boardCornerX(index + 1)}
              data-key={`photo_scoring.corner.${index}`}
              className="absolute grid size-12 touch-none place-items-center"
              style={{ left: x - 24, top: y - 24 }}
              onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
              onPointerMove={drag(index)}
            >
              <span className="size-8 rounded-full border-2 border-white bg-blue/40 shadow-md" />
            </button>
          ))}
        </>
      )}
    </div>
  )
}
