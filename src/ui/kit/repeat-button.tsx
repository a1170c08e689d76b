import { useEffect, useRef } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useService } from '#ui/services.ts'
import { IconButton, type IconButtonProps } from './button.tsx'

const firstRepeatMs = 300
const repeatMs = 110

/** A button for one step; held down it goes on stepping. */
export function RepeatButton({ onStep, disabled = false, ...rest }: IconButtonProps & { onStep: () => void }) {
  const haptics = useService(hapticsProvider)
  const latest = useRef({ onStep, disabled })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const repeated = useRef(false)
  useEffect(() => {
    latest.current = { onStep, disabled }
  })
  useEffect(() => () => clearTimeout(timer.current), [])

  const stop = () => clearTimeout(timer.current)
  const repeat = () => {
    if (latest.current.disabled) return
    repeated.current = true
    latest.current.onStep()
    haptics.play('selection')
    timer.current = setTimeout(repeat, repeatMs)
  }
  return (
    <IconButton
      data-repeats
      disabled={disabled}
      onPointerDown={() => {
        stop()
        repeated.current = false
        timer.current = setTimeout(repeat, firstRepeatMs)
      }}
      onPointerUp={stop}
      onPointerCancel={stop}
      onPointerLeave={stop}
      onClick={() => {
        if (!repeated.current) onStep()
        repeated.current = false
      }}
      {...rest}
    />
  )
}
