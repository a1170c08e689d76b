import type { ComponentType } from 'react'
import { isJsonMap } from '#core/json.ts'
import { parseRegionEndpoints } from '#core/net/endpoints.ts'
import { handoffPath, sharedGamePath } from '#core/net/web-origin.ts'
import { isOwnPath, safeReturnPath } from '#core/return-path.ts'
import type { Milestone } from '#features/gold/gold-service.ts'
import type { ChallengeLaunch } from '#features/local-play/training/challenge/challenge.ts'
import type { TrainingSnapshot } from '#features/local-play/training/play/launch.ts'
import type { ReviewLaunch } from '#features/local-play/training/review/training-review.ts'
import { isHandedProblem, type ProblemSetSettings, readProblemSetSettings } from '#features/problems/payloads.ts'
import { type AppLocation, decodeSegment, matchPath, type PathParams, parseLocation } from './location.ts'
import { requiresFullAccount } from './redirect.ts'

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

/** Loads the file of a page when it is first opened. */
export type LoadPage<Props = never> = () => Promise<{ readonly default: ComponentType<Props> }>

/** Which page a route opens, with what the route hands over as the page's props. */
export interface Screen {
  readonly load: LoadPage
  readonly props?: object | undefined
  readonly isGame?: boolean
  /** Somebody new sees it before all texts are there. */
  readonly comesFirst?: boolean
  readonly prefersImmersive?: boolean
  /** Hides the system's bars on a device held sideways, whatever its owner has set. */
  readonly immersiveInLandscape?: boolean
  /** The page below has opened it on itself: it slides in at once, also where it is a game. */
  readonly isOpened?: boolean
  /** On a tablet held sideways it takes the whole width; other pages keep to a column. */
  readonly isWide?: boolean
}

type Route = readonly [pattern: string, target: string | ((route: RouteState) => Screen | string)]

type Open = (route: RouteState) => Screen

/** A page with the props that its component takes. */
const page =
  <Props extends object>(load: LoadPage<Props>, props?: (route: RouteState) => NoInfer<Props>): Open =>
  (route) => ({ load: load as LoadPage, props: props?.(route) })

/** A board, a room, a lesson: it fades in, and may hide the system bars. */
const game =
  (open: Open): Open =>
  (route) => ({ ...open(route), isGame: true, prefersImmersive: true })

/** A game that its own setup opens, or a review that the game does. */
const opened =
  (open: Open): Open =>
  (route) => ({ ...open(route), isOpened: true })

/** A game with a column of its own beside the board. */
const wide =
  (open: Open): Open =>
  (route) => ({ ...open(route), isWide: true })

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const wholeNumber = (value: string | null | undefined) =>
  value && /^[+-]?\d+$/.test(value.trim()) ? Number(value) : undefined
const ownPath = (value: string | null) => (value && isOwnPath(value) ? value : undefined)
const isOn = (value: string | null, ...words: string[]) => words.includes(value ?? '')
const queries = (query: URLSearchParams, ...names: string[]) =>
  Object.fromEntries(names.map((name) => [name, query.get(name) ?? undefined]))

/** A room lives in one region; a link into another one opens a page that says so. */
function isElsewhere({ query, regionId }: RouteState): boolean {
  const region = query.get('r')?.trim()
  return Boolean(region && regionId && region !== regionId)
}

// Pages between which an address chooses, made once: a page that is opened again keeps what it holds.
const elsewhere = {
  room: game(
    page(
      () => import('#features/online-room/region-mismatch-page.tsx'),
      () => ({ kind: 'room' as const }),
    ),
  ),
  watch: game(
    page(
      () => import('#features/online-room/region-mismatch-page.tsx'),
      () => ({ kind: 'watch' as const }),
    ),
  ),
}
const signIn = wide(
  page(
    () => import('#features/account/sign-in/sign-in-page.tsx'),
    ({ query, payload }) => ({
      sessionRevoked: query.get('reason') === 'session-revoked',
      requiresAccount: requiresFullAccount(safeReturnPath(query) ?? ''),
      initialEmail: text(payload),
    }),
  ),
)
const playHub = page(() => import('#features/online-play/hub/play-hub-page.tsx'))
const room = wide(
  game(
    page(
      () => import('#features/online-room/screen/room-page.tsx'),
      ({ params, query, payload }) => ({
        roomId: decodeSegment(params.roomId ?? ''),
        boardSize: wholeNumber(query.get('size')),
        opensItself: isJsonMap(payload) && payload.opensItself === true,
      }),
    ),
  ),
)
const watch = wide(
  game(
    page(
      () => import('#features/online-play/spectate/watch-page.tsx'),
      ({ params, query }) => ({ roomId: decodeSegment(params.roomId ?? ''), token: query.get('token') ?? '' }),
    ),
  ),
)
const roomInvitation = game(
  page(
    () => import('#features/online-room/invites/room-invitation-page.tsx'),
    ({ query }) => ({ token: query.get('t') ?? '', region: query.get('r') ?? undefined }),
  ),
)
const problemSetSetup = page(() => import('#features/problems/set/problem-set-setup-page.tsx'))
const problemSetSession = wide(
  game(
    page(
      () => import('#features/problems/set/problem-set-session-page.tsx'),
      // Without settings the address opens the page that asks for them.
      ({ payload }) => ({ settings: payload as ProblemSetSettings }),
    ),
  ),
)
const dailyProblems = page(() => import('#features/problem-modes/daily/daily-problems-page.tsx'))
const dailySlot = wide(
  game(
    page(
      () => import('#features/problem-modes/daily/daily-slot-page.tsx'),
      ({ params }) => ({ slotNo: wholeNumber(params.slotNo) ?? 0 }),
    ),
  ),
)
const problemRun = (mode: 'blitz' | 'endless') =>
  wide(
    game(
      page(
        () => import('#features/problem-modes/runs/problem-run-page.tsx'),
        () => ({ mode }),
      ),
    ),
  )
const ladderGroup = wide(
  game(
    page(
      () => import('#features/problem-modes/ladder/ladder-group-page.tsx'),
      ({ params }) => ({ groupNo: wholeNumber(params.groupNo) ?? 1 }),
    ),
  ),
)
const coachPlay = page(
  () => import('#features/local-play/teaching/coach-play-page.tsx'),
  ({ query }) => ({ gameId: query.get('game') ?? undefined }),
)
const coachGame = opened(wide(game(coachPlay)))
const coachReview = opened(
  wide(
    game(
      page(
        () => import('#features/local-play/teaching/coach-review-page.tsx'),
        ({ query }) => ({ gameId: query.get('game')! }),
      ),
    ),
  ),
)
const trainingHome = page(() => import('#features/local-play/training/home/training-home-page.tsx'))
const trainingGame = wide(
  game(
    page(
      () => import('#features/local-play/training/play/training-game-page.tsx'),
      // The address leads home without one.
      ({ payload }) => ({ launch: payload as TrainingSnapshot }),
    ),
  ),
)
const trainingReview = wide(
  game(
    page(
      () => import('#features/local-play/training/review/training-review-page.tsx'),
      ({ payload }) => ({ launch: payload as ReviewLaunch }),
    ),
  ),
)
const trainingMistakes = wide(
  game(
    page(
      () => import('#features/local-play/training/challenge/challenge-page.tsx'),
      ({ payload }) => ({ launch: payload as ChallengeLaunch }),
    ),
  ),
)
const trainingRooms = (path: string): readonly Route[] => [
  [path, trainingHome],
  [`${path}/play`, (route) => (isJsonMap(route.payload) ? trainingGame : trainingHome)(route)],
  [`${path}/review`, (route) => (isJsonMap(route.payload) ? trainingReview : trainingHome)(route)],
  [`${path}/mistakes`, (route) => (isJsonMap(route.payload) ? trainingMistakes : trainingHome)(route)],
]
const regionTransfer = page(
  () => import('#features/account/region/region-transfer-page.tsx'),
  // The address leads elsewhere without one.
  ({ payload }) => ({ target: parseRegionEndpoints(payload)! }),
)

const milestone = page(
  () => import('#features/gold/streak/milestone-page.tsx'),
  // The address leads elsewhere without one.
  ({ payload }) => ({ milestone: payload as Milestone }),
)

/** Tried from the top; the first pattern that matches the whole path wins. */
const routes: readonly Route[] = [
  ['/splash', '/home'],
  // An invitation to the app: its code has been noted by then.
  ['/i/:code', '/home'],
  ['/login', (route) => ({ ...signIn(route), comesFirst: true })],
  [
    '/register',
    page(
      () => import('#features/account/registration/registration-page.tsx'),
      ({ payload }) => ({ initialEmail: text(payload) }),
    ),
  ],
  [
    '/forgot-password',
    page(
      () => import('#features/account/password/forgot-password-page.tsx'),
      ({ payload }) => ({ initialEmail: text(payload) }),
    ),
  ],
  [
    '/reset-password',
    page(
      () => import('#features/account/password/reset-password-page.tsx'),
      ({ payload }) => ({ email: text(payload) ?? '' }),
    ),
  ],
  [
    handoffPath,
    page(
      () => import('#features/account/website/app-handoff-page.tsx'),
      ({ query }) => ({ token: query.get('token') ?? '', path: ownPath(query.get('next')) ?? '/home' }),
    ),
  ],
  ['/onboarding', '/home'],
  ['/onboarding/profile', page(() => import('#features/account/registration/profile-setup-page.tsx'))],
  ['/onboarding/rank', page(() => import('#features/ranks/rank-onboarding-page.tsx'))],

  ['/home', page(() => import('#app/home/home-page.tsx'))],
  ['/play', playHub],
  ['/puzzle-path', page(() => import('#features/problem-modes/puzzle-path/puzzle-path-page.tsx'))],
  [
    '/puzzle-path/:map/:node',
    wide(
      game(
        page(
          () => import('#features/problem-modes/puzzle-path/path-step-page.tsx'),
          ({ params, query }) => ({
            map: decodeSegment(params.map ?? ''),
            node: decodeSegment(params.node ?? ''),
            group: wholeNumber(query.get('group')),
          }),
        ),
      ),
    ),
  ],
  ['/learn', page(() => import('#features/learn/tree/learn-tab-page.tsx'))],
  ['/more', page(() => import('#app/more/more-page.tsx'))],

  ['/game-records', page(() => import('#features/records/record-list-page.tsx'))],
  [
    sharedGamePath(':token'),
    game(
      page(
        () => import('#features/records/shared-game-page.tsx'),
        ({ params }) => ({ token: params.token! }),
      ),
    ),
  ],
  [
    '/game-records/:id/report',
    wide(
      game(
        page(
          () => import('#features/records/game-record-page.tsx'),
          ({ params }) => ({ recordId: params.id!, showsAnalysis: true, isReport: true }),
        ),
      ),
    ),
  ],
  [
    '/game-records/:id',
    wide(
      game(
        page(
          () => import('#features/records/game-record-page.tsx'),
          ({ params, query }) => ({
            recordId: params.id!,
            move: wholeNumber(query.get('move')),
            showsAnalysis: query.get('focus') === 'analysis',
          }),
        ),
      ),
    ),
  ],
  ['/settings/ai-resources', page(() => import('#features/settings/ai-resources-page.tsx'))],
  ['/tools/photo-scoring', '/more'],
  ['/problems', page(() => import('#features/problems/problem-catalog-page.tsx'))],
  [
    '/problems/list',
    page(
      () => import('#features/problems/problem-list-page.tsx'),
      ({ query }) => queries(query, 'collection', 'difficulty', 'knowledgeTag', 'sessionTitle'),
    ),
  ],
  ['/problems/set', problemSetSetup],
  [
    '/problems/set/play',
    (route) => (readProblemSetSettings(route.payload) ? problemSetSession : problemSetSetup)(route),
  ],
  ['/problems/knowledge-map', page(() => import('#features/problems/problem-knowledge-map-page.tsx'))],
  ['/problems/daily', dailyProblems],
  [
    '/problems/daily/:slotNo',
    (route) => {
      const slotNo = wholeNumber(route.params.slotNo) ?? -1
      return (slotNo >= 0 && slotNo <= 7 ? dailySlot : dailyProblems)(route)
    },
  ],
  [
    '/problems/:id',
    wide(
      game(
        page(
          () => import('#features/problems/solve/problem-page.tsx'),
          ({ params, query, payload }) => ({
            problem: decodeSegment(params.id ?? ''),
            ...queries(query, 'collection', 'difficulty', 'knowledgeTag', 'sequenceCategory', 'sessionTitle'),
            pool: query.get('pool') === 'GRADE' ? 'GRADE' : undefined,
            excludeSequence: isOn(query.get('excludeSequence'), 'true', '1'),
            reviewSession: isOn(query.get('reviewSession'), 'true', '1'),
            startPractice: query.get('startPractice') === 'true',
            handed: isHandedProblem(payload) ? payload : undefined,
          }),
        ),
      ),
    ),
  ],
  ['/notifications', page(() => import('#features/social/notifications/notifications-page.tsx'))],
  ['/challenge', page(() => import('#features/problem-modes/problem-mode-hub-page.tsx'))],
  ['/challenge/stages', wide(game(page(() => import('#features/problem-modes/stages/challenge-stages-page.tsx'))))],
  ['/challenge/endless', problemRun('endless')],
  ['/challenge/blitz', problemRun('blitz')],
  ['/favorites', page(() => import('#features/problems/favourites/favorite-problems-page.tsx'))],
  ['/review/queue', page(() => import('#features/problems/review-queue/review-queue-page.tsx'))],
  ['/progress', page(() => import('#features/problems/progress/progress-page.tsx'))],

  ['/learn/skill-tree', '/learn'],
  [
    '/learn/play/:slug',
    wide(
      game(
        page(
          () => import('#features/lessons/player/lesson-player-page.tsx'),
          ({ params, payload }) => ({
            slug: decodeSegment(params.slug ?? ''),
            title: isJsonMap(payload) ? text(payload.title) : undefined,
            practiceHref: isJsonMap(payload) ? text(payload.practiceHref) : undefined,
          }),
        ),
      ),
    ),
  ],
  [
    '/learn/lesson-practice/:slug',
    game(
      page(
        () => import('#features/lessons/exam-practice/practice-page.tsx'),
        ({ params }) => ({ slug: decodeSegment(params.slug ?? '') }),
      ),
    ),
  ],
  [
    '/learn/exam/:slug',
    game(
      page(
        () => import('#features/lessons/exam-practice/exam-page.tsx'),
        ({ params }) => ({ slug: decodeSegment(params.slug ?? '') }),
      ),
    ),
  ],
  [
    '/learn/activity/:slug',
    wide(
      game(
        page(
          () => import('#features/learn/capture-game/capture-game-page.tsx'),
          ({ params }) => ({ slug: decodeSegment(params.slug ?? '') }),
        ),
      ),
    ),
  ],
  ['/quiz', page(() => import('#features/learn/quiz/quiz-page.tsx'))],
  ['/quiz/history', page(() => import('#features/learn/quiz/quiz-history-page.tsx'))],
  ['/ladder', wide(page(() => import('#features/problem-modes/ladder/ladder-page.tsx')))],
  ['/ladder/group/:groupNo', (route) => ({ ...ladderGroup(route), prefersImmersive: false })],
  ['/groups', page(() => import('#features/social/groups/groups-page.tsx'))],
  [
    '/groups/:id',
    page(
      () => import('#features/social/groups/group-page.tsx'),
      ({ params }) => ({ groupId: decodeSegment(params.id ?? '') }),
    ),
  ],
  ['/rating', page(() => import('#features/ranks/rating/rating-page.tsx'))],
  ['/rating/leaderboard', page(() => import('#features/ranks/rating/leaderboard-page.tsx'))],
  ['/rating-calculator', page(() => import('#features/ranks/calculator/rating-calculator-page.tsx'))],
  ['/assessment/ai', page(() => import('#features/ranks/assessment/rank-test-page.tsx'))],
  ['/joseki', wide(page(() => import('#features/learn/joseki/joseki-page.tsx')))],

  [
    '/play/match',
    game(
      page(
        () => import('#features/online-play/matchmaking/matchmaking-page.tsx'),
        ({ payload }) => ({ options: isJsonMap(payload) ? payload : undefined }),
      ),
    ),
  ],
  ['/spectate', page(() => import('#features/online-play/spectate/spectate-hall-page.tsx'))],
  [
    '/spectate/:featuredId',
    wide(
      game(
        page(
          () => import('#features/online-play/spectate/featured-game-page.tsx'),
          ({ params }) => ({ featuredId: decodeSegment(params.featuredId ?? '') }),
        ),
      ),
    ),
  ],
  ['/watch/:roomId', (route) => (isElsewhere(route) ? elsewhere.watch : watch)(route)],
  ['/play/invite', (route) => (isElsewhere(route) ? elsewhere.room : roomInvitation)(route)],
  [
    '/play/:roomId',
    (route) => {
      const { params, query } = route
      const roomId = decodeSegment(params.roomId ?? '')
      if (!roomId || roomId === 'level-test') return playHub(route)
      if (isElsewhere(route)) return elsewhere[query.has('watch') ? 'watch' : 'room'](route)
      return (isOn(query.get('watch')?.toLowerCase() ?? null, '1', 'true', 'yes') ? watch : room)(route)
    },
  ],
  ['/ai', '/ai/local/setup'],
  [
    '/coach/play',
    (route) => {
      const { query, internalTester } = route
      if (!internalTester) return '/play'
      return (!query.has('game') ? coachPlay : query.has('review') ? coachReview : coachGame)(route)
    },
  ],
  ...trainingRooms('/ai/training'),
  // The same for guests, who are asked for an account there.
  ...trainingRooms('/ai/guest'),
  ['/ai/local/setup', '/ai/training'],
  ['/ai/local/play', '/ai/training'],

  ['/settings/edit-profile', page(() => import('#features/social/profile/edit-profile-page.tsx'))],
  ['/settings/change-password', page(() => import('#features/account/password/change-password-page.tsx'))],
  ['/settings/preferences', page(() => import('#features/settings/preferences-page.tsx'))],
  ['/settings/play-style', page(() => import('#features/ranks/style/play-style-page.tsx'))],
  ['/settings/rank', page(() => import('#features/ranks/rank-settings-page.tsx'))],
  ['/legal', page(() => import('#features/account/legal/legal-page.tsx'))],
  ['/settings/about', page(() => import('#features/settings/update/about-page.tsx'))],
  ['/settings/report-error', page(() => import('#features/settings/error-report-page.tsx'))],
  [
    '/:language/download',
    page(
      () => import('#features/settings/update/download-page.tsx'),
      ({ params }) => ({ language: params.language ?? '' }),
    ),
  ],
  ['/gold', page(() => import('#features/gold/gold-page.tsx'))],
  ['/coach-outfits', wide(game(page(() => import('#features/wardrobe/wardrobe-page.tsx'))))],
  ['/streak', page(() => import('#features/gold/streak/streak-page.tsx'))],
  ['/streak/milestone', (route) => (isJsonMap(route.payload) ? milestone(route) : '/streak')],
  ['/titles', page(() => import('#features/ranks/titles/titles-page.tsx'))],
  [
    '/achievements',
    page(
      () => import('#features/ranks/medals/medals-page.tsx'),
      ({ query }) => queries(query, 'category'),
    ),
  ],
  ['/settings/data', page(() => import('#features/ranks/my-data/my-data-page.tsx'))],
  ['/settings/social', page(() => import('#features/social/profile/connections-page.tsx'))],
  [
    '/users/:userId',
    page(
      () => import('#features/online-room/opponent/player-page.tsx'),
      ({ params, query }) => ({
        userId: decodeSegment(params.userId ?? ''),
        roomId: query.get('roomId') || undefined,
        recordId: query.get('recordId') || undefined,
      }),
    ),
  ],
  ['/settings/devices', page(() => import('#features/account/devices/signed-in-devices-page.tsx'))],
  ['/settings/delete-account', page(() => import('#features/account/deletion/account-deletion-page.tsx'))],
  ['/account-transferring', page(() => import('#features/account/region/account-transferring-page.tsx'))],
  ['/settings/region', page(() => import('#features/account/region/service-region-page.tsx'))],
  [
    '/settings/region/transfer',
    (route) => (parseRegionEndpoints(route.payload) ? regionTransfer(route) : '/settings/region'),
  ],
  [
    '/invite',
    page(
      () => import('#features/social/invites/invite-page.tsx'),
      ({ query }) => ({ claim: query.get('claim') ?? undefined }),
    ),
  ],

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
