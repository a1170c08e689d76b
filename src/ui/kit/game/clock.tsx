import { clamp } from '#core/clamp.ts'
import { textZoom } from '#ui/layout.ts'
import { classNames } from '../class-names.ts'

/** Time left as minutes and seconds, never as hours: "05:00", "123:45". */
export function formatClock(ms: number): string {
  const seconds = clamp(Math.floor(ms / 1000), 0, 356_400)
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`
}

/** How pressing the time of the side to move is: the last ten seconds, and the last five. */
export function clockPressure(remainingMs: number | undefined): 'low' | 'urgent' | undefined {
  if (remainingMs === undefined || remainingMs < 1 || remainingMs > 10_000) return undefined
  return remainingMs > 5000 ? 'low' : 'urgent'
}

interface ClockTextProps {
  readonly text: string
  /** Each second beats while there is little time. */
  readonly pressure?: 'low' | 'urgent' | undefined
  readonly className?: string
}

/** Lets the text fill its line at most, however large the device wants letters to be. */
function widestSize(text: string): string {
  // Chinese ones are as wide as two others.
  const letters = text.replace(/[\u1100-\uffff]/g, '__').length
  return `${(230 / (letters + 1.5) / textZoom()).toFixed(1)}cqi`
}

export function ClockText({ text, pressure, className }: ClockTextProps) {
  return (
    <span
      key={pressure && text}
      data-pressure={pressure}
      className={classNames('clock-text', className)}
      style={{ fontSize: `min(1.125rem, ${widestSize(text)})` }}
    >
      {text}
    </span>
  )
}
