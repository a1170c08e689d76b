import { Check } from 'lucide-react'
import { classNames } from '#ui/kit/class-names.ts'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { useAppLocale } from '#ui/texts.ts'
import { type CoachProfile, nameOfCoach, taglineOfCoach } from './catalogue/coach.ts'

export interface CoachChoiceTileProps {
  coach: CoachProfile
  selected: boolean
  onTap: () => void
}

/** One of several coaches to choose from, on a dark ground. */
export function CoachChoiceTile({ coach, selected, onTap }: CoachChoiceTileProps) {
  const locale = useAppLocale()
  const fill = selected ? `color-mix(in srgb, ${coach.accentColor} 22%, transparent)` : 'rgb(255 255 255 / 0.06)'
  return (
    <button
      type="button"
      aria-pressed={selected}
      className="flex w-full items-center gap-3 rounded-lg p-3 text-start text-white transition-colors duration-200"
      style={{ backgroundColor: fill }}
      onClick={onTap}
    >
      <CoachFigure coach={coach} size={52} className="rounded-full" />
      <span className="min-w-0 flex-1">
        <span className="block text-[15px] font-semibold">{nameOfCoach(coach, locale)}</span>
        <span className="block text-xs opacity-70">{taglineOfCoach(coach, locale)}</span>
      </span>
      {selected && <Check aria-hidden className="size-5 flex-none" />}
    </button>
  )
}

export interface CoachIntroTileProps {
  title: string
  subtitle: string
  /** As CSS writes it. */
  accentColor: string
  /** What of the subtitle is longer is cut off. */
  lines?: number
  onTap: () => void
  className?: string
}

/** A white card with something that a coach has to offer. */
export function CoachIntroTile({ title, subtitle, accentColor, lines = 2, onTap, className }: CoachIntroTileProps) {
  return (
    <button
      type="button"
      className={classNames(
        'block rounded-md bg-white p-3 text-start font-semibold shadow-[0_3px_6px_rgb(0_0_0/0.45)] transition-colors duration-200',
        className,
      )}
      onClick={onTap}
    >
      <span className="block text-xs/[1.1]" style={{ color: accentColor }}>
        {title}
      </span>
      <span className="line-clamp-2 text-sm/[1.25] text-[#1b1d22]" style={{ WebkitLineClamp: lines }}>
        {subtitle}
      </span>
    </button>
  )
}
