import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Events } from '#core/events.ts'
import type { CarriedOut } from '#core/net/api-client.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { GoldRewards } from './gold-rewards.ts'
import type { Settlement } from './gold-service.ts'

const third = { eventKey: 'streak-milestone.3', days: 3, granted: 20 }

/** One device of a player whose backend has what the test says. */
function device(preferences = memoryPreferences()) {
  const backend = {
    settlement: { cursor: '1', rewardCount: 0, granted: 0, milestones: [] } as Settlement,
    isAway: false,
  }
  const answer = async <T>(value: T): Promise<T> => {
    if (backend.isAway) throw new Error('No answer')
    return value
  }
  const gold = {
    features: vi.fn(() => answer({ goldWallet: true, streakFreeze: true, boardThemeShop: true })),
    settle: vi.fn((_: string | undefined) => answer(backend.settlement)),
    claimMilestone: vi.fn((..._: unknown[]) => answer(true)),
  }
  const session = observable({ viewer: { id: 'ann' } as { id: string } | undefined }, {}, { deep: false })
  const answers = new Events<CarriedOut>()
  const reconnection = new Events<void>()
  const outdate = vi.fn()
  const rewards = new GoldRewards({
    gold,
    features: gold.features,
    api: { answers } as never,
    session: session as never,
    preferences,
    reconnection,
    outdate,
  })
  const stage = observable({ isFree: true })
  const shown: number[] = []
  const celebrations = {
    get isFree() {
      return stage.isFree
    },
    show: ({ days }: typeof third) => {
      shown.push(days)
      runInAction(() => Object.assign(stage, { isFree: false }))
    },
  }
  onTestFinished(rewards.start(celebrations))
  return {
    backend,
    gold,
    rewards,
    reconnection,
    outdate,
    shown,
    play: (isPlaying: boolean) => runInAction(() => Object.assign(stage, { isFree: !isPlaying })),
    become: (id?: string) => runInAction(() => Object.assign(session, { viewer: id && { id } })),
    solve: () => answers.emit({ operation: 'submitProblemAttemptV2', data: { outcome: 'CORRECT' }, outdates: [] }),
  }
}

const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a milestone waits until the game is over, and comes once', async () => {
  const preferences = memoryPreferences()
  const phone = device(preferences)
  await wait(1)
  phone.play(true)
  phone.backend.settlement = { cursor: '7', rewardCount: 2, granted: 22, milestones: [third] }
  phone.solve()
  await wait(60_000)
  expect([phone.shown, phone.outdate.mock.calls]).toEqual([[], [['gold', 'gold-history', 'home']]])
  phone.play(false)
  await wait(1000)
  expect(phone.shown).toEqual([3])
  await phone.rewards.presented(third)
  expect(phone.gold.claimMilestone.mock.calls.map(([, , presented]) => presented)).toEqual([false, true])

  // The backend has not heard of it, and the app begins anew.
  const later = device(preferences)
  later.backend.settlement = { cursor: '7', rewardCount: 0, granted: 0, milestones: [third] }
  await wait(1000)
  expect([later.shown, later.gold.settle.mock.calls]).toEqual([[], [['7']]])
  expect(later.gold.claimMilestone.mock.calls.map(([, , presented]) => presented)).toEqual([false, true])
})

test('whole pages of rewards are followed by more', async () => {
  const { gold } = device()
  const page = (cursor: string, rewardCount: number) => ({ cursor, rewardCount, granted: 1, milestones: [] })
  gold.settle.mockReset()
  gold.settle.mockResolvedValueOnce(page('20', 20)).mockResolvedValueOnce(page('21', 1))
  await wait(1)
  expect(gold.settle.mock.calls).toEqual([[undefined], ['20']])
})

test('without an answer it is tried again, less and less often, and at once when the network is back', async () => {
  const { backend, gold, reconnection } = device()
  backend.isAway = true
  const triesIn = async (milliseconds: number) => {
    await wait(milliseconds)
    return gold.features.mock.calls.splice(0).length
  }
  expect([await triesIn(1), await triesIn(15_000), await triesIn(15_000), await triesIn(15_000)]).toEqual([1, 1, 0, 1])
  backend.isAway = false
  reconnection.emit()
  expect([await triesIn(1), await triesIn(3_600_000)]).toEqual([1, 0])
})

test('what another account has earned meanwhile is not celebrated here', async () => {
  const { backend, gold, become, shown } = device()
  backend.settlement = { cursor: '7', rewardCount: 1, granted: 20, milestones: [third] }
  let answer = (_: Settlement) => {}
  gold.settle.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  await wait(1)
  become('bo')
  backend.settlement = { ...backend.settlement, milestones: [] }
  answer({ cursor: '7', rewardCount: 1, granted: 20, milestones: [third] })
  await wait(5000)
  expect([shown, gold.settle.mock.calls.length]).toEqual([[], 2])
})

test('who comes back to the app hears what another device has earned, and what may be shown of it', async () => {
  const { backend, reconnection, outdate, shown } = device()
  await wait(1000)
  backend.settlement = { cursor: '7', rewardCount: 1, granted: 20, milestones: [third] }
  reconnection.emit()
  await wait(1000)
  expect([shown, outdate.mock.calls]).toEqual([[3], [['gold-features'], ['gold', 'gold-history', 'home']]])
})

test('days in a row are asked for again also where nothing was earned', async () => {
  const { backend, outdate, solve } = device()
  await wait(1000)
  backend.settlement = { cursor: '7', rewardCount: 0, granted: 0, milestones: [] }
  solve()
  await wait(1000)
  expect(outdate.mock.calls).toEqual([['home']])
})
