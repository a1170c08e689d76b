import { Check, Map as MapIcon } from 'lucide-react'
import { type CSSProperties, memo } from 'react'
import { clamp } from '#core/clamp.ts'
import { useHoldBack } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { LadderOverview } from '../ladder-service.ts'
import { type LadderSection, sectionsOf } from './layout.ts'
import { scenes } from './scenes.ts'

type SectionState = 'lastPlayed' | 'completed' | 'reached' | 'unreached'

export function sectionStateOf({ first, last }: LadderSection, overview: LadderOverview): SectionState {
  const { totalGroups, lastPlayedGroup = 0, highestPassed, currentGroup } = overview
  const isIn = (group: number) => group >= first && group <= last
  const played =
    lastPlayedGroup >= 1 && lastPlayedGroup <= totalGroups ? lastPlayedGroup : highestPassed || currentGroup
  if (isIn(clamp(played, 1, totalGroups))) return 'lastPlayed'
  if (highestPassed >= last) return 'completed'
  return highestPassed >= first || isIn(currentGroup) ? 'reached' : 'unreached'
}

const tints: Readonly<Record<SectionState, (accent: string) => string>> = {
  completed: (accent) => `color-mix(in srgb, ${accent}, #fff 12%)`,
  lastPlayed: (accent) => accent,
  reached: (accent) => `color-mix(in srgb, ${accent}, #000 7.8%)`,
  unreached: (accent) => `color-mix(in srgb, ${accent}, #000 18%)`,
}

export interface SectionPanelProps {
  readonly open: boolean
  readonly overview: LadderOverview
  readonly onClose: () => void
  readonly onPick: (groupNo: number) => void
}

/** The sections one below the other, to get to each of them at once. */
export const SectionPanel = memo(function SectionPanel({ open, overview, onClose, onPick }: SectionPanelProps) {
  const texts = useTexts()
  const { totalGroups, highestPassed } = overview
  useHoldBack(open, onClose)
  return (
    <>
      {open && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={texts.close}
          className="absolute inset-0 z-2 bg-black/20"
          data-key="ladder.sections.shade"
          onClick={onClose}
        />
      )}
      <nav aria-label={texts.openMapNavigation} className="ladder-sections" data-open={open || undefined} inert={!open}>
        <div className="h-full overflow-y-auto overscroll-contain pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)]">
          {sectionsOf(totalGroups).map((section) => {
            const { index, first, last } = section
            const { name, accent } = scenes[index]!
            const state = sectionStateOf(section, overview)
            const passed = Math.max(0, Math.min(last, highestPassed) - first + 1)
            const isLast = state === 'lastPlayed'
            return (
              <button
                key={name}
                type="button"
                className="ladder-section"
                data-key={`ladder.section.${index}`}
                data-state={state}
                style={{ '--tint': tints[state](accent) } as CSSProperties}
                onClick={() => onPick(Math.max(first, Math.min(last, highestPassed)))}
              >
                <span className="flex items-center gap-2">
                  <span
                    className="grid size-5.5 flex-none place-items-center rounded-full text-xs font-black"
                    style={isLast ? { background: '#ffe08a', color: accent } : { background: 'rgb(255 255 255 / .24)' }}
                  >
                    {state === 'completed' ? <Check aria-hidden className="size-3.75 stroke-3" /> : index + 1}
                  </span>
                  <span className="truncate leading-[1.1] font-black">{texts[name]}</span>
                </span>
                <span className="mt-2 flex items-center gap-2">
                  <span className="text-[11px] font-bold tabular-nums opacity-80">{`${first}-${last}`}</span>
                  <span className="h-1.75 flex-1 overflow-clip rounded-full bg-white/24">
                    <span
                      className="block h-full rounded-full"
                      style={{
                        width: `${(passed / (last - first + 1)) * 100}%`,
                        background: isLast ? '#ffe08a' : 'rgb(255 255 255 / .7)',
                      }}
                    />
                  </span>
                </span>
              </button>
            )
          })}
        </div>
        <button type="button" aria-label={texts.close} className="ladder-handle" onClick={onClose}>
          <MapIcon aria-hidden className="size-7" />
        </button>
      </nav>
    </>
  )
})
