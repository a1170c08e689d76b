import { describe, expect, it, vi } from 'vitest'
import { isJsonMap } from '#core/json.ts'
import { refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { parseViewer, type Viewer } from '#features/account/viewer.ts'
import { RankOnboarding } from './rank-onboarding.ts'
import { RankSettings } from './rank-settings.ts'
import { RankSetupService } from './rank-setup.ts'

/** A backend that keeps a rank, and loses what `fails` says it loses. */
function ranksOf({ currentRank, rankVersion }: { currentRank: string | null; rankVersion: number }) {
  const kept = { currentRank, rankVersion }
  const fails = vi.fn<() => TestAnswer | undefined>(() => undefined)
  const { api, sent } = testBackend(({ operationName, variables }) => {
    if (operationName === 'rankSetupState') return { data: { rankSetupState: { ...kept } } }
    const failure = fails()
    if (failure !== undefined) return failure
    kept.currentRank = (variables.input as { selectedRank: string }).selectedRank
    kept.rankVersion++
    return { data: { confirmSelfSelectedRank: { consumedSlot: 'X', idempotentReplay: false, state: { ...kept } } } }
  })
  const viewerNow = () =>
    parseViewer({ id: 'mei', rankVersion: kept.rankVersion, rankConfigured: kept.currentRank !== null })
  const session = {
    viewer: viewerNow() as Viewer | undefined,
    refreshViewer: vi.fn(async () => {
      session.viewer = viewerNow()
    }),
  }
  const inputs = () => sent.flatMap(({ variables: { input } }) => (isJsonMap(input) ? [input] : []))
  return { setup: new RankSetupService(api), session, sent, inputs, fails }
}

const lost = refusal('INTERNAL')

describe('the first choice', () => {
  const start = () => {
    const backend = ranksOf({ currentRank: null, rankVersion: 0 })
    const preferences = memoryPreferences()
    return { ...backend, preferences, onboarding: new RankOnboarding(backend.session, backend.setup, preferences) }
  }

  it('remembers the picked rank while the other choice is looked at', () => {
    const { onboarding } = start()
    onboarding.choose('known')
    expect(onboarding.rank).toBeUndefined()
    onboarding.pick('3d')
    onboarding.choose('beginner')
    expect(onboarding.rank).toBe('30k')
    onboarding.choose('known')
    expect(onboarding.rank).toBe('3d')
  })

  it('is sent once, however often it is tapped', async () => {
    const { onboarding, session, inputs } = start()
    onboarding.choose('beginner')
    await Promise.all([onboarding.submit(), onboarding.submit()])
    expect(inputs()).toEqual([
      { selectedRank: '30k', expectedRankVersion: 0, idempotencyKey: expect.stringMatching(/^rank-\d{16}-\d+$/) },
    ])
    expect(session.viewer?.rankConfigured).toBe(true)
    expect(onboarding.submitting).toMatchObject({ error: undefined, isRunning: false })
  })

  it('puts the recommended board on the table for the first game', async () => {
    const { onboarding, preferences } = start()
    onboarding.choose('known')
    onboarding.pick('18k')
    await onboarding.submit()
    expect(await preferences.readNumber('settings.play_lobby_board_size')).toBe(13)
  })

  it('keeps its key when it is sent again; another rank gets another', async () => {
    const { onboarding, inputs, fails } = start()
    fails.mockReturnValue(lost)
    onboarding.choose('beginner')
    await onboarding.submit()
    expect(onboarding.submitting.error).toBeDefined()
    await onboarding.submit()
    onboarding.choose('known')
    expect(onboarding.submitting.error).toBeUndefined()
    onboarding.pick('9k')
    await onboarding.submit()
    const [first, again, other] = inputs().map(({ idempotencyKey }) => idempotencyKey)
    expect(again).toBe(first)
    expect(other).not.toBe(first)
  })

  it('counts when only the answer was lost', async () => {
    const { onboarding, session, setup } = start()
    const confirm = setup.confirmSelfSelectedRank.bind(setup)
    vi.spyOn(setup, 'confirmSelfSelectedRank').mockImplementation(async (...choice) => {
      await confirm(...choice)
      throw new Error('The line went dead')
    })
    onboarding.choose('beginner')
    await onboarding.submit()
    expect(onboarding.submitting.error).toBeUndefined()
    expect(session.viewer?.rankConfigured).toBe(true)
  })
})

describe('a later change', () => {
  const start = async () => {
    const backend = ranksOf({ currentRank: '12k', rankVersion: 4 })
    const settings = new RankSettings(backend.session, backend.setup)
    const leave = settings.start()
    await expect.poll(() => settings.state).toEqual({ currentRank: '12k', rankVersion: 4 })
    return { ...backend, settings, leave }
  }

  it('shows the rank that the change answered with', async () => {
    const { settings, sent } = await start()
    settings.select('3d')
    expect(await settings.submit()).toBe('changed')
    expect(settings).toMatchObject({ state: { currentRank: '3d', rankVersion: 5 }, selectedRank: undefined })
    expect(sent.map(({ operationName }) => operationName)).toEqual(['rankSetupState', 'confirmSelfSelectedRank'])
  })

  it('may go back to a rank that was chosen before', async () => {
    const { settings, inputs } = await start()
    for (const rank of ['3d', '4d', '3d']) {
      settings.select(rank)
      await settings.submit()
    }
    expect(new Set(inputs().map(({ idempotencyKey }) => idempotencyKey)).size).toBe(3)
  })

  it('loads what holds after a refusal, and sends the same key again', async () => {
    const { settings, fails, inputs } = await start()
    fails.mockReturnValueOnce(lost)
    settings.select('3d')
    expect(await settings.submit()).toBe('failed')
    await expect.poll(() => settings.state).toBeDefined()
    expect(settings.selectedRank).toBe('3d')
    expect(await settings.submit()).toBe('changed')
    const [first, again] = inputs()
    expect(again).toEqual(first)
  })

  it('says nothing to somebody who has left', async () => {
    const { settings, leave } = await start()
    settings.select('3d')
    const change = settings.submit()
    leave()
    expect(await change).toBeUndefined()
  })
})
