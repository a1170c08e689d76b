import { isJsonMap } from '#core/json.ts'
import { type AppLocation, decodeSegment, matchPath, type PathParams, parseLocation } from './location.ts'

/** What routes ask of the app around them. */
export interface Surroundings {
  /** The region that the app talks to; empty while none is known. */
  readonly regionId: string
  readonly internalTester: boolean
}

export interface RouteState extends AppLocation, Surroundings {
  readonly params: PathParams
  readonly payload?: unknown
}

/** Which page a route opens: its module by name, with what the route hands over as the page's props. */
export interface Screen {
  /** "account/sign-in" is src/features/account/sign-in-page.tsx; "app/…" lies in src/app. */
  readonly name: string
  readonly props?: Readonly<Record<string, unknown>>
  /** A board, a room, a lesson: it fades in, and may hide the system bars. */
  readonly isGame?: boolean
  readonly prefersImmersive?: boolean
}

type Route = readonly [pattern: string, target: string | ((route: RouteState) => Screen | string)]

const page =
  (name: string, props?: (route: RouteState) => Screen['props']) =>
  (route: RouteState): Screen => ({ name, props: props?.(route) })

const game =
  (name: string, props?: (route: RouteState) => Screen['props']) =>
  (route: RouteState): Screen => ({ name, props: props?.(route), isGame: true, prefersImmersive: true })

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const wholeNumber = (value: string | null | undefined) =>
  value && /^[+-]?\d+$/.test(value.trim()) ? Number(value) : undefined
const isOn = (value: string | null, ...words: string[]) => words.includes(value ?? '')
const queries = (query: URLSearchParams, ...names: string[]) =>
  Object.fromEntries(names.map((name) => [name, query.get(name) ?? undefined]))
const boardSizeOf = (query: URLSearchParams) => wholeNumber(query.get('size')) ?? 19

/** A room lives in one region; a link into another one opens a page that says so. */
function isElsewhere({ query, regionId }: RouteState): boolean {
  const region = query.get('r')?.trim()
  return Boolean(region && regionId && region !== regionId)
}

const elsewhere = (kind: 'room' | 'watch') => game('online-room/region-mismatch', () => ({ kind }))

const watch = game('online-play/spectate/watch', ({ params, query }) => ({
  roomId: decodeSegment(params.roomId ?? ''),
  token: query.get('token') ?? '',
  boardSize: boardSizeOf(query),
}))

/** Tried from the top; the first pattern that matches the whole path wins. */
const routes: readonly Route[] = [
  ['/splash', '/home'],
  [
    '/login',
    page('account/sign-in', ({ query, payload }) => ({
      sessionRevoked: query.get('reason') === 'session-revoked',
      initialEmail: text(payload),
    })),
  ],
  ['/register', page('account/registration', ({ payload }) => ({ initialEmail: text(payload) }))],
  ['/forgot-password', page('account/forgot-password', ({ payload }) => ({ initialEmail: text(payload) }))],
  ['/reset-password', page('account/reset-password', ({ payload }) => ({ email: text(payload) ?? '' }))],
  ['/onboarding', '/home'],
  ['/onboarding/profile', page('account/profile-setup')],
  ['/onboarding/rank', page('ranks/rank-onboarding')],

  ['/home', page('app/home/home')],
  ['/play', page('online-play/hub/play-hub')],
  ['/puzzle-path', page('problem-modes/puzzle-path/puzzle-path')],
  ['/learn', page('learn/tree/learn-tab')],
  ['/more', page('app/more/more')],

  ['/game-records', page('records/record-list')],
  ['/game-records/:id/report', game('records/record', ({ params }) => ({ recordId: params.id, reportMode: true }))],
  [
    '/game-records/:id',
    game('records/record', ({ params, query }) => ({
      recordId: params.id,
      focusMove: wholeNumber(query.get('move')),
      analysisFocus: query.get('focus') === 'analysis',
      reportMode: false,
    })),
  ],
  ['/settings/ai-resources', page('settings/ai-resources')],
  ['/tools/photo-scoring', '/more'],
  ['/problems', page('problems/problem-catalog')],
  [
    '/problems/list',
    page('problems/problem-list', ({ query }) =>
      queries(query, 'collection', 'difficulty', 'knowledgeTag', 'sessionTitle'),
    ),
  ],
  ['/problems/set', page('problems/problem-set-setup')],
  [
    '/problems/set/play',
    (route) =>
      isJsonMap(route.payload)
        ? game('problems/set/problem-set-session', ({ payload }) => ({ settings: payload }))(route)
        : page('problems/problem-set-setup')(route),
  ],
  ['/problems/knowledge-map', page('problems/problem-knowledge-map')],
  ['/problems/daily', page('problem-modes/daily/daily-problems')],
  [
    '/problems/daily/:slotNo',
    (route) => {
      const slotNo = wholeNumber(route.params.slotNo)
      return slotNo !== undefined && slotNo >= 0 && slotNo <= 7
        ? game('problem-modes/daily/daily-slot', () => ({ slotNo }))(route)
        : page('problem-modes/daily/daily-problems')(route)
    },
  ],
  [
    '/problems/:id',
    game('problems/solve/problem', ({ params, query, payload }) => ({
      problemId: params.id,
      ...queries(query, 'collection', 'difficulty', 'knowledgeTag', 'sequenceCategory', 'sessionTitle'),
      pool: query.get('pool') === 'GRADE' ? 'GRADE' : undefined,
      excludeSequence: isOn(query.get('excludeSequence'), 'true', '1'),
      reviewSession: isOn(query.get('reviewSession'), 'true', '1'),
      startPractice: query.get('startPractice') === 'true',
      practice: isJsonMap(payload) ? payload : undefined,
    })),
  ],
  ['/notifications', page('social/notifications')],
  ['/challenge', page('problem-modes/problem-mode-hub')],
  ['/challenge/stages', game('problem-modes/stages/challenge-stages')],
  ['/challenge/endless', game('problem-modes/runs/problem-run', () => ({ mode: 'endless' }))],
  ['/challenge/blitz', game('problem-modes/runs/problem-run', () => ({ mode: 'blitz' }))],
  ['/favorites', page('problems/favourites/favorite-problems')],
  ['/review/queue', page('problems/review-queue/review-queue')],
  ['/progress', page('problems/progress')],

  ['/learn/skill-tree', '/learn'],
  [
    '/learn/play/:slug',
    game('lessons/player/lesson-player', ({ params, payload }) => ({
      slug: params.slug,
      title: (isJsonMap(payload) && text(payload.title)) || params.slug,
      practiceHref: isJsonMap(payload) ? text(payload.practiceHref) : undefined,
    })),
  ],
  ['/learn/lesson-practice/:slug', game('lessons/exam-practice/lesson-practice', ({ params }) => params)],
  ['/learn/exam/:slug', game('lessons/exam-practice/lesson-exam', ({ params }) => params)],
  ['/learn/activity/:slug', game('learn/capture-game/learning-activity', ({ params }) => params)],
  ['/quiz', page('learn/quiz/quiz-home')],
  ['/quiz/history', page('learn/quiz/quiz-history')],
  ['/ladder', page('problem-modes/ladder/ladder')],
  [
    '/ladder/group/:groupNo',
    (route) => ({
      ...game('problem-modes/ladder/ladder-group', ({ params }) => ({ groupNo: wholeNumber(params.groupNo) ?? 1 }))(
        route,
      ),
      prefersImmersive: false,
    }),
  ],
  ['/groups', page('social/groups/groups')],
  ['/groups/:id', page('social/groups/group', ({ params }) => ({ groupId: params.id }))],
  ['/rating', page('ranks/rating')],
  ['/rating/leaderboard', page('ranks/leaderboard')],
  ['/rating-calculator', page('ranks/rating-calculator')],
  ['/assessment/ai', page('ranks/assessment/ai-assessment')],
  ['/joseki', page('learn/joseki/joseki')],

  [
    '/play/match',
    game('online-play/matchmaking/matchmaking', ({ payload }) => ({
      options: isJsonMap(payload) ? payload : undefined,
    })),
  ],
  ['/spectate', page('online-play/spectate/featured-games')],
  ['/spectate/:featuredId', game('online-play/spectate/featured-game', ({ params }) => params)],
  ['/watch/:roomId', (route) => (isElsewhere(route) ? elsewhere('watch') : watch)(route)],
  [
    '/play/invite',
    (route) =>
      (isElsewhere(route)
        ? elsewhere('room')
        : game('online-play/invites/room-invitation', ({ query }) => ({
            token: query.get('t') ?? '',
            region: query.get('r') ?? undefined,
          })))(route),
  ],
  [
    '/play/:roomId',
    (route) => {
      const { params, query } = route
      const roomId = decodeSegment(params.roomId ?? '')
      if (!roomId || roomId === 'level-test') return page('online-play/hub/play-hub')(route)
      if (isElsewhere(route)) return elsewhere(query.has('watch') ? 'watch' : 'room')(route)
      if (isOn(query.get('watch')?.toLowerCase() ?? null, '1', 'true', 'yes')) return watch(route)
      return game('online-room/screen/room', () => ({ roomId, boardSize: boardSizeOf(query) }))(route)
    },
  ],
  ['/ai', '/ai/local/setup'],
  ['/coach/play', (route) => (route.internalTester ? page('local-play/teaching/coach-play')(route) : '/play')],
  ['/ai/training', page('local-play/training/ai-training-home')],
  [
    '/ai/training/play',
    (route) =>
      isJsonMap(route.payload)
        ? game('local-play/training/ai-training-game', ({ payload }) => ({ setup: payload }))(route)
        : page('local-play/training/ai-training-home')(route),
  ],
  ['/ai/local/setup', '/ai/training'],
  ['/ai/local/play', '/ai/training'],

  ['/settings/edit-profile', page('social/profile/profile-editor')],
  ['/settings/change-password', page('account/change-password')],
  ['/settings/preferences', page('settings/preferences')],
  ['/settings/play-style', page('ranks/play-style')],
  ['/settings/rank', page('ranks/rank-settings')],
  ['/legal', page('account/legal/legal')],
  ['/settings/about', page('settings/update/about')],
  ['/settings/report-error', page('settings/error-report')],
  ['/titles', page('ranks/titles/titles')],
  ['/achievements', page('ranks/medals/achievements', ({ query }) => queries(query, 'category'))],
  ['/settings/data', page('ranks/personal-data')],
  ['/settings/social', page('social/social')],
  [
    '/users/:userId',
    page('social/user-profile', ({ params, query }) => ({ ...params, ...queries(query, 'roomId', 'recordId') })),
  ],
  ['/settings/devices', page('account/signed-in-devices')],
  ['/settings/delete-account', page('account/account-deletion')],
  ['/account-transferring', page('account/region/account-transferring')],
  ['/settings/region', page('account/region/service-region')],
  [
    '/settings/region/transfer',
    (route) =>
      isJsonMap(route.payload) && 'apiOrigin' in route.payload
        ? page('account/region/region-transfer', ({ payload }) => ({ target: payload }))(route)
        : '/settings/region',
  ],
  ['/invite', page('social/invites/invitation', ({ query }) => queries(query, 'claim'))],

  // Addresses of earlier versions, which links out there still use.
  ['/plan', '/learn'],
  ['/practice', '/problems'],
  ['/practice/set', '/problems'],
  ['/review', '/review/queue'],
  ['/review/topics', '/problems'],
  ['/review/topics/:section', '/problems'],
  ['/tsumego-training', '/problems'],
  ['/tsumego-training/:topicSlug', '/problems'],
  ['/interactive-questions', '/learn'],
  ['/interactive-questions/:slug', '/learn'],
  ['/interactive-questions/:slug/play', '/learn'],
  ['/learn/practice/:unlockId', '/problems'],
  ['/exams', '/quiz'],
  ['/exams/session/:sessionId', '/quiz'],
  ['/ai/online', '/ai'],
  ['/gal', '/home'],
  ['/friends', '/settings/social'],
  ['/following', '/settings/social'],
  ['/followers', '/settings/social'],
  ['/messages', '/notifications'],
  ['/feedback', '/settings/report-error'],
  ['/profile', '/more'],
  ['/personal', '/settings/data'],
  ['/personal/problems/:id', ({ params }) => `/problems/${params.id ?? ''}`],
]

/** What stands at an address: a page, another address to go to, or nothing. */
export function openRoute(address: string, payload: unknown, around: Surroundings): Screen | string | undefined {
  const location = parseLocation(address)
  for (const [pattern, target] of routes) {
    const params = matchPath(pattern, location.path)
    if (params) return typeof target === 'string' ? target : target({ ...location, ...around, params, payload })
  }
  return undefined
}

export const tabPaths = ['/home', '/play', '/puzzle-path', '/learn', '/more'] as const
export type TabPath = (typeof tabPaths)[number]
