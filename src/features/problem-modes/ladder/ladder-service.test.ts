import { expect, test } from 'vitest'
import { testEnvelope } from '#core/problems/test-problem.ts'
import {
  parseLadderGroupSession,
  parseLadderHintQuota,
  parseLadderOverview,
  parseLadderPlayPreferences,
} from './ladder-service.ts'

const session = (slots: readonly (number | undefined)[], requiredMask: number) => ({
  sessionId: 's',
  group: { requiredMask, progress: {}, slots: slots.map((slotNo) => ({ slotNo, problem: testEnvelope() })) },
})

test.each([
  [[0, 1, 2], 0b1111, 'Ladder requiredMask does not match slots'],
  [[0, 0], 0b1, 'Ladder requiredMask does not match slots'],
  [[0, 1, 2], 0b1011, 'Ladder slot is missing from requiredMask'],
  [[undefined], 1, 'Ladder slot number is invalid'],
  [[31], 1, 'Ladder slot number is invalid'],
])('a group whose slots %o do not fit the mask %i is refused', (slots, mask, message) => {
  expect(() => parseLadderGroupSession(session(slots, mask))).toThrow(message)
})

test('what a server leaves out takes its usual value', () => {
  expect(parseLadderGroupSession(session([0, 1, 30], 0b11 | (1 << 30)))).toMatchObject({
    preferences: { advanceMode: 'autoCountdown', countdownSeconds: 3 },
    hintQuota: { mode: 'NONE', used: 0 },
    group: { progress: { solvedMask: 0, passed: false } },
  })
  expect(parseLadderOverview({ totalGroups: 5000 })).toMatchObject({ totalGroups: 1000, currentGroup: 1 })
  const confirm = { advanceMode: 'CONFIRM', countdownSeconds: 0 }
  expect(parseLadderPlayPreferences(confirm)).toEqual({ advanceMode: 'confirm', countdownSeconds: 1 })
})

test('a quota is understood in its older spelling too', () => {
  const older = { dailyLimit: 5, remainingToday: 2, usedToday: 3, resetAtEpochMs: 1000 }
  expect(parseLadderHintQuota(older)).toEqual({
    mode: 'LIMITED',
    limit: 5,
    used: 3,
    remaining: 2,
    resetsAt: new Date(1000),
  })
})
