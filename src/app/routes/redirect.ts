import { handoffPath } from '#core/net/web-origin.ts'
import { isOwnPath, safeReturnPath } from '#core/return-path.ts'
import { type AppLocation, addressOf, locationOf } from './location.ts'

/** What the rules know of the session. */
export interface Access {
  /** The stored session has been restored, or could not be. */
  readonly ready: boolean
  readonly signedIn: boolean
  readonly guest: boolean
  /** The server ended the last session. */
  readonly revoked: boolean
  readonly profileDone: boolean
  readonly rankDone: boolean
  /** The account is moving to another region. */
  readonly transferActive: boolean
}

const pathOf = (address: string) => address.split('?', 1)[0]!

const authPages = ['/splash', '/login', '/register', '/forgot-password', '/reset-password']

/** Pages of the website, which people come to from outside. */
const isOpenToAll = (path: string) =>
  ['/legal', handoffPath].includes(path) || /^\/([^/]+\/download|g\/[^/]+)$/.test(path)

const openDuringOnboarding = [
  '/settings/change-password',
  '/settings/devices',
  '/settings/delete-account',
  '/settings/data',
  '/settings/report-error',
]

const guestPages = ['/play', '/play/level-test', '/spectate']

const accountAreas = [
  '/favorites',
  '/achievements',
  '/titles',
  '/review',
  '/game-records',
  '/rating',
  '/invite',
  '/notifications',
  '/play',
  '/watch',
  '/spectate',
  '/settings/edit-profile',
  '/settings/change-password',
  '/settings/data',
  '/settings/social',
  '/settings/play-style',
  '/settings/rank',
  '/problems/knowledge-map',
  '/settings/devices',
  '/settings/delete-account',
  '/settings/region',
  '/users',
  '/progress',
  '/gold',
  '/coach-outfits',
  '/streak',
  '/groups',
  '/ladder/group',
  '/assessment',
  '/quiz/history',
  '/learn/lesson-practice',
  '/learn/exam',
  '/ai/training',
]

/** Whether the page at an address is not for guests. */
export function requiresFullAccount(address: string): boolean {
  const path = pathOf(address)
  return !guestPages.includes(path) && accountAreas.some((area) => path === area || path.startsWith(`${area}/`))
}

/**
 * Where somebody who opens `location` has to go instead, if anywhere. The order of the rules matters.
 * Nothing moves before the session is ready: the start screen covers the address, which then gets its turn.
 */
export function resolveTopLevelRedirect(location: AppLocation, access: Access): string | undefined {
  const { path, query } = location
  const from = safeReturnPath(query)
  const hasSession = access.signedIn || access.guest
  const start = hasSession ? '/home' : '/login'

  if (!access.ready) return undefined
  if (access.transferActive) return path === '/account-transferring' ? undefined : '/account-transferring'
  if (path === '/account-transferring') return start
  if (isOpenToAll(path)) return undefined
  if (!access.signedIn && access.revoked && path !== '/login') return '/login?reason=session-revoked'
  if (access.signedIn) {
    const step = !access.profileDone ? '/onboarding/profile' : !access.rankDone ? '/onboarding/rank' : undefined
    if (step && path !== step && !openDuringOnboarding.includes(path)) {
      return locationOf(step, { from: returnAfterOnboarding(location) })
    }
    if (!step && path.startsWith('/onboarding')) {
      return from && !from.startsWith('/onboarding') ? from : '/home'
    }
  }
  if (path === '/splash' || path === '/') return start
  if (access.guest && path.startsWith('/onboarding')) return start
  const needsSignIn = !hasSession ? !authPages.includes(path) : !access.signedIn && requiresFullAccount(path)
  if (needsSignIn) return locationOf('/login', { from: addressOf(location) })
  if (!access.signedIn || !authPages.includes(path)) return undefined
  return from && !authPages.includes(pathOf(from)) && pathOf(from) !== '/home' ? from : '/home'
}

function returnAfterOnboarding(location: AppLocation): string | undefined {
  const { path, query } = location
  const from = safeReturnPath(query)
  if (from && !from.startsWith('/onboarding')) return from
  const hasNoWayBack = authPages.includes(path) || ['/', '/home'].includes(path) || path.startsWith('/onboarding')
  const current = addressOf(location)
  return hasNoWayBack || !isOwnPath(current) ? undefined : current
}
