import { expect, test } from 'vitest'
import { parseLocation } from './location.ts'
import { type Access, resolveTopLevelRedirect } from './redirect.ts'

const nobody: Access = {
  ready: true,
  signedIn: false,
  guest: false,
  revoked: false,
  profileDone: true,
  rankDone: true,
  transferActive: false,
}
const guest = { ...nobody, guest: true }
const player = { ...nobody, signedIn: true }
const newcomer = { ...player, profileDone: false }
const unranked = { ...player, rankDone: false }
const revoked = { ...nobody, revoked: true }
const moving = { ...player, transferActive: true }

test.each<[who: string, access: Access, from: string, to: string | undefined]>([
  ['everybody waits for the session', { ...nobody, ready: false }, '/play/AB12', undefined],
  ['nobody', nobody, '/', '/login'],
  ['nobody', nobody, '/play/AB12?size=9', '/login?from=%2Fplay%2FAB12%3Fsize%3D9'],
  ['nobody', nobody, '/register', undefined],
  ['nobody', nobody, '/legal', undefined],
  ['nobody', nobody, '/ja/download', undefined],
  ['nobody', nobody, '/g/q7Zr', undefined],
  ['nobody', nobody, '/api/auth/app-handoff?token=t', undefined],
  ['guest', guest, '/splash', '/home'],
  ['guest', guest, '/play', undefined],
  ['guest', guest, '/play/level-test', undefined],
  ['guest', guest, '/play/match', '/login?from=%2Fplay%2Fmatch'],
  ['guest', guest, '/rating/leaderboard', '/login?from=%2Frating%2Fleaderboard'],
  ['guest', guest, '/rating-calculator', undefined],
  ['guest', guest, '/spectate', undefined],
  ['guest', guest, '/spectate/game-01', '/login?from=%2Fspectate%2Fgame-01'],
  ['guest', guest, '/login', undefined],
  ['player', player, '/', '/home'],
  ['player', player, '/login/', '/home'],
  ['player', player, '/login?from=%2Frating', '/rating'],
  ['player', player, '/login?from=%2Fregister', '/home'],
  ['player', player, '/login?from=%2F%2Fevil.example', '/home'],
  ['player', player, '/onboarding/rank?from=%2Frating', '/rating'],
  ['player', player, '/onboarding/rank?from=%2F%2Frating', '/home'],
  ['player', player, '/account-transferring', '/home'],
  ['newcomer', newcomer, '/problems', '/onboarding/profile?from=%2Fproblems'],
  ['newcomer', newcomer, '/home', '/onboarding/profile'],
  ['newcomer', newcomer, '/onboarding/rank', '/onboarding/profile'],
  ['newcomer', newcomer, '/settings/devices', undefined],
  ['unranked', unranked, '/login?from=%2Fquiz', '/onboarding/rank?from=%2Fquiz'],
  ['revoked', revoked, '/home', '/login?reason=session-revoked'],
  ['revoked', revoked, '/login', undefined],
  ['moving', moving, '/legal', '/account-transferring'],
  ['moving', moving, '/account-transferring', undefined],
])('%s, %o: %s', (_who, access, from, to) => {
  expect(resolveTopLevelRedirect(parseLocation(from), access)).toBe(to)
})
