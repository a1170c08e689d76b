import { User } from 'lucide-react'
import { RemoteImage } from '../picture/remote-image.tsx'
import { DressedPortrait } from './dressed-portrait.tsx'
import { useCoachOutfit } from './outfits.ts'

/** What a view needs to know of a coach to show them. */
export interface CoachFigureEntry {
  readonly id: string
  readonly avatarUrl?: string | undefined
  /** Empty for a coach whom the app knows from the server alone. */
  readonly portraitAsset: string
}

/** A coach's still picture, in the clothes that the player has chosen. Fills its place. */
export function CoachPortrait({ coach }: { coach: CoachFigureEntry }) {
  const outfit = useCoachOutfit(coach.id, false)
  return outfit ? <DressedPortrait outfit={outfit} /> : <PlainPortrait coach={coach} />
}

/** The coach as drawn once. */
export function PlainPortrait({ coach }: { coach: CoachFigureEntry }) {
  const { avatarUrl, portraitAsset } = coach
  const glyph = (
    <span className="grid size-full place-items-center bg-surface-high text-muted">
      <User className="size-1/2" />
    </span>
  )
  const own = portraitAsset ? <RemoteImage key={portraitAsset} src={portraitAsset} fallback={glyph} /> : glyph
  return avatarUrl ? <RemoteImage key={avatarUrl} src={avatarUrl} loading={own} fallback={own} /> : own
}
