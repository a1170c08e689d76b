import { expect, test } from 'vitest'
import { openRoute, type Screen } from './table.ts'

const around = { regionId: 'sg-main', internalTester: false }

interface Expected extends Pick<Screen, 'props' | 'isGame' | 'prefersImmersive'> {
  readonly file?: string
}

/** Pages are told by what they import. */
const fileOf = ({ load }: Screen) => /([\w/-]+)-page\.tsx/.exec(`${load}`)?.[1]?.replace(/^\/src\/features\//, '')

test.each<[address: string, opened: string | Expected | undefined, payload?: unknown]>([
  [
    '/game-records/7/report',
    { file: 'records/game-record', props: { recordId: '7', showsAnalysis: true }, isGame: true },
  ],
  ['/game-records/7?move=x', { file: 'records/game-record', props: { recordId: '7', showsAnalysis: false } }],
  ['/game-records/7?move=12&focus=analysis', { props: { recordId: '7', move: 12, showsAnalysis: true } }],
  ['/problems/daily/0', { file: 'problem-modes/daily/daily-slot', props: { slotNo: 0 } }],
  ['/problems/daily/8', { file: 'problem-modes/daily/daily-problems' }],
  ['/problems/daily/-1', { file: 'problem-modes/daily/daily-problems' }],
  ['/problems/list/', { file: 'problems/problem-list' }],
  ['/problems/set/play', { file: 'problems/set/problem-set-setup' }],
  ['/problems/set/play', { file: 'problems/set/problem-set-session' }, { title: '', problemCount: 10, rank: '5k' }],
  ['/ladder/group/x', { props: { groupNo: 1 }, prefersImmersive: false }],
  ['/play/match', { file: 'online-play/matchmaking/matchmaking' }],
  ['/play/level-test', { file: 'online-play/hub/play-hub' }],
  ['/play/AB%2F12?size=9', { file: 'online-room/screen/room', props: { roomId: 'AB/12', boardSize: 9 } }],
  ['/play/AB12?watch=YES&token=t', { props: { roomId: 'AB12', token: 't' } }],
  ['/play/AB12?watch=0', { file: 'online-room/screen/room' }],
  ['/play/AB12?r=us-west', { file: 'online-room/region-mismatch', props: { kind: 'room' } }],
  ['/watch/AB12?r=us-west', { props: { kind: 'watch' } }],
  ['/watch/AB12?r=sg-main', { file: 'online-play/spectate/watch' }],
  ['/coach/play', '/play'],
  ['/settings/region/transfer', '/settings/region'],
  ['/zh-TW/download', { file: 'settings/update/download', props: { language: 'zh-TW' } }],
  ['/api/auth/app-handoff?token=t&next=%2Fja%2Fdownload', { props: { token: 't', path: '/ja/download' } }],
  ['/api/auth/app-handoff?token=t&next=%2F%5Cevil.example', { props: { path: '/home' } }],
  ['/api/auth/app-handoff?next=https%3A%2F%2Fevil.example', { props: { path: '/home' } }],
  ['/ai', '/ai/local/setup'],
  ['/personal/problems/42', '/problems/42'],
  ['/nowhere', undefined],
])('%s', (address, opened, payload) => {
  const found = openRoute(address, payload, around)
  if (typeof opened === 'object') expect({ file: fileOf(found as Screen), ...(found as Screen) }).toMatchObject(opened)
  else expect(found).toBe(opened)
})
