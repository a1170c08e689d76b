import {
  Bookmark,
  Bot,
  ChartLine,
  Crown,
  Database,
  Eye,
  Flag,
  Globe,
  Info,
  KeyRound,
  Library,
  type LucideIcon,
  Medal,
  Settings,
  SlidersHorizontal,
  Smartphone,
  UserX,
} from 'lucide-react'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { Viewer } from '#features/account/viewer.ts'
import type { AccentKind } from '#ui/kit/accent.tsx'

export interface MoreEntry {
  readonly key: string
  readonly path: string
  readonly label: PlainTextId
  readonly icon: LucideIcon
  /** For what is played or won; tools have none. */
  readonly accent?: AccentKind
  /** Who sees it; everybody without a rule. */
  readonly isFor?: (around: MoreSurroundings) => boolean
}

export interface MoreSurroundings {
  readonly viewer: Viewer | undefined
  readonly regionCount: number
}

const isSignedIn = ({ viewer }: MoreSurroundings) => viewer !== undefined
const hasRank = ({ viewer }: MoreSurroundings) => viewer?.rankConfigured === true

/** What the player has and does. */
export const activityEntries: readonly MoreEntry[] = [
  { key: 'more.watch', path: '/spectate', label: 'watchGame', icon: Eye, accent: 'games' },
  {
    key: 'more.problem_bank',
    path: '/problems',
    label: 'problems',
    icon: Library,
    accent: 'problems',
    isFor: ({ viewer }) => viewer?.internalTester === true,
  },
  { key: 'more.medals', path: '/achievements', label: 'medals', icon: Medal, accent: 'ladder' },
  { key: 'more.titles', path: '/titles', label: 'myTitles', icon: Crown, accent: 'ladder', isFor: isSignedIn },
  { key: 'more.favorites', path: '/favorites', label: 'favorites', icon: Bookmark, accent: 'problems' },
  { key: 'more.my_rating', path: '/rating', label: 'myRating', icon: ChartLine, accent: 'progress', isFor: isSignedIn },
  { key: 'more.user_data', path: '/settings/data', label: 'myData', icon: Database },
  {
    key: 'more.rank_settings',
    path: '/settings/rank',
    label: 'rankSettings',
    icon: SlidersHorizontal,
    isFor: hasRank,
  },
  {
    key: 'more.rank_assessment',
    path: '/assessment/ai',
    label: 'aiRankReferenceTest',
    icon: Bot,
    accent: 'ai',
    isFor: hasRank,
  },
  {
    key: 'more.login_devices',
    path: '/settings/devices',
    label: 'signedInDevices',
    icon: Smartphone,
    isFor: isSignedIn,
  },
  {
    key: 'more.change_password',
    path: '/settings/change-password',
    label: 'changePassword',
    icon: KeyRound,
    isFor: isSignedIn,
  },
  {
    key: 'more.delete_account',
    path: '/settings/delete-account',
    label: 'deleteAccount',
    icon: UserX,
    isFor: isSignedIn,
  },
  {
    key: 'more.service_region',
    path: '/settings/region',
    label: 'serviceRegion',
    icon: Globe,
    isFor: ({ viewer, regionCount }) => viewer !== undefined && regionCount > 1,
  },
]

export const settingsEntries: readonly MoreEntry[] = [
  { key: 'more.settings', path: '/settings/preferences', label: 'settings', icon: Settings },
  { key: 'more.report_error', path: '/settings/report-error', label: 'reportAProblem', icon: Flag },
  { key: 'more.about_app', path: '/settings/about', label: 'about', icon: Info },
]
