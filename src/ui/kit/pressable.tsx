import { type ComponentProps, type PointerEvent, useRef } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useService } from '#ui/services.ts'
import { classNames } from './class-names.ts'

/** A finger that wanders further than this many pixels no longer presses. */
const strayDistance = 12

export interface PressableSurfaceProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  /** Without it the surface only shows its content. */
  onTap?: () => void
  hapticOnTap?: boolean
}

/** A surface that sinks under the finger. */
export function PressableSurface({ onTap, hapticOnTap = false, className, ...rest }: PressableSurfaceProps) {
  const haptics = useService(hapticsProvider)
  const press = useStray()
  if (!onTap) return <div className={className} {...(rest as ComponentProps<'div'>)} />
  return (
    <button
      type="button"
      className={classNames('sinks text-start', className)}
      onClick={() => {
        if (hapticOnTap) haptics.play('selection')
        onTap()
      }}
      {...press}
      {...rest}
    />
  )
}

/** Shrinks its content while the finger is down, then runs the tap. */
export function PressScaleTap({ onTap, className, ...rest }: Omit<PressableSurfaceProps, 'hapticOnTap'>) {
  const haptics = useService(hapticsProvider)
  return (
    <button
      type="button"
      disabled={!onTap}
      className={classNames('transition-transform duration-80 ease-out enabled:active:scale-96', className)}
      onPointerDown={() => onTap && haptics.play('light')}
      onClick={onTap}
      {...rest}
    />
  )
}

/** Marks the pressed element with `data-stray` once the finger has left the spot where it went down. */
function useStray() {
  const origin = useRef<{ x: number; y: number }>(null)
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      origin.current = { x: event.clientX, y: event.clientY }
      delete event.currentTarget.dataset.stray
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (!origin.current) return
      if (Math.hypot(event.clientX - origin.current.x, event.clientY - origin.current.y) <= strayDistance) return
      origin.current = null
      event.currentTarget.dataset.stray = ''
    },
  }
}
