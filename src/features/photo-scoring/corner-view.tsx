import { ImageOff } from 'lucide-react'
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { useBox } from '#ui/board/shape/use-box.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { useTexts } from '#ui/texts.ts'
import type { LoadedBoardPhoto } from './board-photo.ts'
import { type BoardQuad, dragCorner, fitPhotoToView, isQuadUsable } from './board-quad.ts'

export interface CornerViewProps {
  readonly photo: LoadedBoardPhoto
  readonly onCancel: () => void
  readonly onConfirm: (quad: BoardQuad) => void
}

/** From here on the words stand beside the photo. */
const wideFrom = 840

/** Four handles on a photo, to be drawn onto the corners of the board. */
export function CornerView({ photo, onCancel, onConfirm }: CornerViewProps) {
  const texts = useTexts()
  const [quad, setQuad] = useState(photo.quad)
  const isUsable = isQuadUsable(photo, quad)
  const view = useRef<HTMLDivElement>(null)
  const isWide = useBox(view).width >= wideFrom
  return (
    <div
      ref={view}
      data-key={isWide ? 'photo_scoring.wide_layout' : undefined}
      className={classNames('flex h-full min-h-0', isWide ? 'items-center gap-6 p-6' : 'flex-col gap-4 p-4')}
    >
      <PhotoWithHandles photo={photo} quad={quad} isUsable={isUsable} onChange={setQuad} />
      <div className={isWide ? 'flex h-full w-80 flex-col gap-6' : 'contents'}>
        <div
          className={classNames(
            'order-first grid gap-1 text-center',
            isWide && 'min-h-0 flex-1 content-center overflow-y-auto',
          )}
        >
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
  readonly onChange: (change: (quad: BoardQuad) => BoardQuad) => void
}

function PhotoWithHandles({ photo, quad, isUsable, onChange }: HandlesProps) {
  const texts = useTexts()
  const area = useRef<HTMLDivElement>(null)
  const view = useBox(area)
  const [isBroken, setBroken] = useState(false)
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    const url = URL.createObjectURL(photo.picture)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [photo])

  const fit = view.width > 0 && view.height > 0 && fitPhotoToView(view, photo)
  // Phones don't all tell how far a finger moved. Two thumbs may draw two corners at once.
  const fingers = useRef<Record<number, { x: number; y: number }>>({})
  const take = (event: PointerEvent) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    fingers.current[event.pointerId] = { x: event.clientX, y: event.clientY }
  }
  const drag = (index: number) => (event: PointerEvent) => {
    const last = fingers.current[event.pointerId]
    if (!fit || !last || !event.currentTarget.hasPointerCapture(event.pointerId)) return
    const { clientX: x, clientY: y } = event
    const by = { x: (x - last.x) / fit.scale, y: (y - last.y) / fit.scale }
    fingers.current[event.pointerId] = { x, y }
    onChange((quad) => dragCorner(quad, index, by, photo))
  }
  return (
    <div className="grid h-full min-h-0 flex-1 place-items-center">
      <div ref={area} className="relative size-full max-h-170 max-w-170 overflow-hidden rounded-lg bg-ink/5">
        {fit && (
          <>
            {isBroken ? (
              <ImageOff aria-hidden className="absolute inset-0 m-auto size-16 text-muted" />
            ) : (
              <img
                src={address}
                alt=""
                draggable={false}
                className="absolute max-w-none select-none"
                style={{
                  left: fit.left,
                  top: fit.top,
                  width: photo.width * fit.scale,
                  height: photo.height * fit.scale,
                }}
                onError={() => setBroken(true)}
              />
            )}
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
                onPointerDown={take}
                onPointerMove={drag(index)}
              >
                <span className="size-8 rounded-full border-2 border-white bg-blue/40 shadow-md" />
              </button>
            ))}
          </>
        )}
      </div>
    </div>
  )
}
