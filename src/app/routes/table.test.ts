import { expect, test } from 'vitest'
import { openRoute, type Screen } from './table.ts'

const around = { regionId: 'sg-main', internalTester: false }

test.each<[address: string, opened: string | Partial<Screen> | undefined, payload?: unknown]>([
  ['/game-records/7/report', { name: 'records/record', props: { recordId: '7', reportMode: true }, isGame: true }],
  [
    '/game-records/7?move=x&focus=analysis',
    { props: { recordId: '7', focusMove: undefined, analysisFocus: true, reportMode: false } },
  ],
  ['/problems/daily/0', { name: 'problem-modes/daily/daily-slot', props: { slotNo: 0 } }],
  ['/problems/daily/8', { name: 'problem-modes/daily/daily-problems' }],
  ['/problems/daily/-1', { name: 'problem-modes/daily/daily-problems' }],
  ['/problems/list/', { name: 'problems/problem-list' }],
  ['/problems/set/play', { name: 'problems/problem-set-setup' }],
  ['/problems/set/play', { name: 'problems/set/problem-set-session' }, { count: 10 }],
  ['/ladder/group/x', { props: { groupNo: 1 }, prefersImmersive: false }],
  ['/play/match', { name: 'online-play/matchmaking/matchmaking' }],
  ['/play/level-test', { name: 'online-play/hub/play-hub' }],
  ['/play/AB%2F12?size=9', { name: 'online-room/screen/room', props: { roomId: 'AB/12', boardSize: 9 } }],
  ['/play/AB12?watch=YES&token=t', { props: { roomId: 'AB12', token: 't', boardSize: 19 } }],
  ['/play/AB12?watch=0', { name: 'online-room/screen/room' }],
  ['/play/AB12?r=us-west', { name: 'online-room/region-mismatch', props: { kind: 'room' } }],
  ['/watch/AB12?r=us-west', { props: { kind: 'watch' } }],
  ['/watch/AB12?r=sg-main', { name: 'online-play/spectate/watch' }],
  ['/coach/play', '/play'],
  ['/settings/region/transfer', '/settings/region'],
  ['/ai', '/ai/local/setup'],
  ['/personal/problems/42', '/problems/42'],
  ['/nowhere', undefined],
])('%s', (address, opened, payload) => {
  const found = openRoute(address, payload, around)
  if (typeof opened === 'object') expect(found).toMatchObject(opened)
  else expect(found).toBe(opened)
})
