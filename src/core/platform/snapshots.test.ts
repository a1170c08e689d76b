import { expect, it, vi } from 'vitest'
import { memoryPreferences, type Preferences } from './preferences.ts'
import { Snapshots } from './snapshots.ts'

const key = 'rank.snapshot.mei'
const snapshotsIn = (preferences: Preferences) =>
  new Snapshots<string>(preferences, {
    name: 'Rank',
    prefix: 'rank.snapshot.',
    toJson: (rank) => ({ rank }),
    fromJson: (json) => (json as { rank?: string }).rank,
  })

it('is there in the next run, and gone after signing out', async () => {
  const preferences = memoryPreferences({ other: 1 })
  await snapshotsIn(preferences).write('mei', '5k')
  const next = snapshotsIn(preferences)
  expect([next.cached('mei'), await next.read('mei'), next.cached('mei')]).toEqual([undefined, '5k', '5k'])
  await next.clear()
  expect([next.cached('mei'), await next.read('mei'), await preferences.keys()]).toEqual([
    undefined,
    undefined,
    ['other'],
  ])
})

it('is never older than what was written meanwhile, nor there for who has signed out meanwhile', async () => {
  const snapshots = snapshotsIn(memoryPreferences({ [key]: '{"rank":"6k"}' }))
  const reading = snapshots.read('mei')
  void snapshots.write('mei', '5k')
  expect(await reading).toBe('5k')

  const others = snapshotsIn(memoryPreferences({ [key]: '{"rank":"6k"}' }))
  void others.read('mei')
  await others.clear()
  expect(others.cached('mei')).toBeUndefined()
})

it('counts as nothing when it cannot be read', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(await snapshotsIn(memoryPreferences({ [key]: 'no JSON' })).read('mei')).toBeUndefined()
  expect(warn.mock.lastCall?.[0]).toContain('Rank snapshot read failed: SyntaxError')
  warn.mockRestore()
})
