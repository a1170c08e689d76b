import { GraduationCap, type LucideIcon, Swords, Target, Users } from 'lucide-react'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { Viewer } from '#features/account/viewer.ts'
import type { AccentKind } from '#ui/kit/accent.tsx'
import type { PlayLobbyEntry } from './play-hub.ts'

/** One way to play: it is chosen on the hub itself, or opens its own page. */
export interface HubTile {
  readonly key: string
  readonly label: PlainTextId
  readonly icon: LucideIcon
  readonly accent: AccentKind
  readonly leadsTo: { readonly entry: PlayLobbyEntry } | { readonly path: string }
  /** Who sees it; everybody without a rule. */
  readonly isFor?: (viewer: Viewer) => boolean
}

/** From the top. Another room adds its line. */
export const hubTiles: readonly HubTile[] = [
  {
    key: 'play.coach_game',
    label: 'playWithACoach',
    icon: GraduationCap,
    accent: 'learn',
    leadsTo: { path: '/coach/play' },
    isFor: ({ internalTester }) => internalTester,
  },
  { key: 'play.online_match', label: 'onlinePlay', icon: Swords, accent: 'games', leadsTo: { entry: 'ranked' } },
  { key: 'play.friends', label: 'playWithFriends', icon: Users, accent: 'challenge', leadsTo: { entry: 'friend' } },
  { key: 'play.training', label: 'aiTraining', icon: Target, accent: 'ai', leadsTo: { path: '/ai/training' } },
]
