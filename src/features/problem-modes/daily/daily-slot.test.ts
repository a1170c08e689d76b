import { describe, expect, it, vi } from 'vitest'
import { ApiRequestError } from '#core/net/failure.ts'
import type { Settled } from '#core/outbox.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import type { Problem } from '#core/problems/problem.ts'
import {
  applyGuestProgress,
  applySolves,
  DailyGuestProgress,
  type DailySolve,
  dailyFailureOf,
  nextSlotAfter,
  parseDailyProblemSet,
} from './daily-problems.ts'
import { DailySlot } from './daily-slot.ts'

const editionOf = (solved: readonly number[] = []) => {
  const slots = Array.from({ length: 8 }, (_, slotNo) => ({ slotNo, solved: solved.includes(slotNo) }))
  const solvedMask = solved.reduce((mask, slot) => mask | (1 << slot), 0)
  return parseDailyProblemSet({ editionId: 'E', slots, progress: { solvedMask, solvedCount: solved.length } })
}

const refusal = (code: string) =>
  new ApiRequestError('badResponse', '', { headers: {} } as never, { status: 409, headers: {}, body: { code } })

async function open(slotNo: number, { isGuest = false, solved = [] as number[] } = {}) {
  const repository = {
    fetchDailyProblemSlot: vi.fn(async () => ({ id: 'p', revision: 2 }) as Problem),
  }
  const guests = new DailyGuestProgress(memoryPreferences())
  const services = {
    repository: repository as never,
    guests,
    solves: {
      add: vi.fn(async (input: DailySolve): Promise<Settled<DailySolve, void> | undefined> => ({ key: '', input })),
    },
    mistakes: { add: vi.fn(async () => undefined) },
    session: { viewer: isGuest ? undefined : ({ id: '1' } as never) },
    currentEdition: vi.fn(async () => editionOf(solved)),
    outdateEdition: vi.fn(async () => {}),
  }
  const slot = new DailySlot(slotNo, services)
  slot.start()
  await expect.poll(() => slot.loading.isRunning).toBe(false)
  return { slot, repository, guests, services }
}

const path = [{ row: 1, column: 1 }]

describe('a daily problem', () => {
  it('is told of once', async () => {
    const { slot, services } = await open(3)
    slot.solved(path, { usedHelp: false })
    slot.solved(path, { usedHelp: false })
    await expect.poll(() => slot.completing.isRunning).toBe(false)
    expect(services.solves.add.mock.calls).toEqual([
      [
        expect.objectContaining({ editionId: 'E', slotNo: 3, answerPath: path }),
        expect.stringMatching(/^daily_\d{16}_3$/),
      ],
    ])
  })

  it('that was solved before is not sent again', async () => {
    const { slot, services } = await open(2, { solved: [2] })
    expect([slot.wasSolved, slot.isSolved]).toEqual([true, true])
    slot.solved(path, { usedHelp: false })
    expect(services.solves.add).not.toHaveBeenCalled()
  })

  it('of a guest stays on the device', async () => {
    const { slot, guests, services } = await open(3, { isGuest: true })
    slot.failed(path)
    slot.solved(path, { usedHelp: false })
    await expect.poll(() => services.outdateEdition).toHaveBeenCalled()
    expect(await guests.solvedMask('E')).toBe(8)
    expect(services.solves.add).not.toHaveBeenCalled()
    expect(services.mistakes.add).not.toHaveBeenCalled()
    await expect(guests.markSolved('E', 8)).rejects.toThrow('Invalid daily problem progress key')
  })

  it('leads on to the next one, also without a network', async () => {
    const { slot, services } = await open(3, { solved: [3, 4] })
    services.currentEdition.mockRejectedValue(new Error('no connection'))
    expect(await slot.nextAddress()).toBe('/problems/daily/5')
  })

  it('of an edition that has changed is loaded anew, edition and all', async () => {
    const { slot, services } = await open(3)
    services.solves.add.mockImplementationOnce(async (input) => ({
      key: '',
      input,
      refusal: refusal('DAILY_PROBLEM_EDITION_CHANGED'),
    }))
    slot.solved(path, { usedHelp: false })
    await expect.poll(() => slot.completionFailure).toBe('todaysProblemsWereUpdatedPleaseReload')
    await slot.complete()
    expect(services.outdateEdition).toHaveBeenCalledTimes(1)
    expect([slot.isSolved, slot.completionFailure]).toEqual([false, undefined])
  })
})

it.each([
  [6, [0, 2, 4, 5, 7], 1],
  [2, [0, 4, 5, 6, 7], 3],
  [4, [0, 1, 2, 3, 5, 6, 7], undefined],
])('after slot %i with %j solved comes %s', (slotNo, solved, next) => {
  expect(nextSlotAfter(editionOf(solved), slotNo)).toBe(next)
})

it('shows a guest what this device knows, whatever the server says', () => {
  const { slots, progress } = applyGuestProgress(editionOf([7]), 5)
  expect(slots.filter((slot) => slot.solved).map((slot) => slot.slotNo)).toEqual([0, 2])
  expect(progress).toEqual({ solvedMask: 5, solvedCount: 2, completed: false })
  expect(applyGuestProgress(editionOf(), 511).progress.completed).toBe(true)
})

it('shows what the server has not heard of yet', () => {
  const solves = [
    { editionId: 'E', slotNo: 3 },
    { editionId: 'D', slotNo: 5 },
  ] as unknown as readonly DailySolve[]
  expect(applySolves(editionOf([0]), solves).progress).toEqual({ solvedMask: 9, solvedCount: 2, completed: false })
})

it('refuses an edition without eight slots', () => {
  const slots = Array.from({ length: 8 }, () => ({ slotNo: 8 }))
  expect(() => parseDailyProblemSet({ slots, progress: {} })).toThrow('Daily edition must contain eight valid slots')
})

it.each([
  ['DAILY_PROBLEM_SLOT_NOT_FOUND', 'invalidEdition'],
  ['DAILY_PROBLEM_REVISION_MISMATCH', 'changedEdition'],
  ['SOMETHING_ELSE', 'other'],
])('%s counts as %s', (code, failure) => expect(dailyFailureOf(refusal(code))).toBe(failure))
