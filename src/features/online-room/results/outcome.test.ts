import { expect, it } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { en } from '#core/l10n/messages/en.ts'
import { sayIn } from '#core/l10n/say.ts'
import { testSession } from '../session/test-session.ts'
import { outcomeOf } from './outcome.ts'

const notBegun = (myReadyState: string, opponentReadyState: string): JsonMap => ({
  status: 'ABORTED',
  finishReason: 'WAITING_TIMEOUT',
  start: { phase: 'CANCELLED', revision: 1, myReadyState, opponentReadyState },
})

it.each<[string, JsonMap, string, string]>([
  ['a resignation', { winnerColor: 'BLACK', finishReason: 'RESIGN' }, 'win', 'Opponent resigned'],
  ['their own resignation', { winnerColor: 'WHITE', finishReason: 'RESIGN' }, 'loss', 'You resigned'],
  ['an empty clock', { winnerColor: 'WHITE', finishReason: 'CLOCK_TIMEOUT' }, 'loss', 'Time expired'],
  ['an agreement', { finishReason: 'DRAW_AGREED' }, 'draw', 'Both players agreed to a draw'],
  ['an even count', { finishReason: 'SCORE_CONFIRMED', result: '0' }, 'draw', 'Scored under the game rules'],
  ['a reason nobody knows yet', { finishReason: 'STARS' }, 'ended', 'Game ended'],
  ['too few moves', { status: 'ABORTED', finishReason: 'TOO_FEW_MOVES' }, 'invalid', 'Invalid game'],
  ['two players who left', { status: 'ABORTED', finishReason: 'MUTUAL_DISCONNECT' }, 'aborted', 'Both players'],
  ['an absent opponent', notBegun('AUTO_READY', 'NOT_JOINED'), 'aborted', 'Opponent did not join'],
  ['their own absence', notBegun('NOT_JOINED', 'AUTO_READY'), 'aborted', 'You were not ready'],
])('black sees how %s ends the game', (_, changes, outcome, reason) => {
  const seen = outcomeOf(testSession({ status: 'FINISHED', ...changes }), 'me')!
  expect(seen.outcome).toBe(outcome)
  expect(sayIn(en, 'en', seen.reason)).toContain(reason)
})

it('tells who watches that a player resigned', () => {
  const session = testSession({ status: 'FINISHED', winnerColor: 'BLACK', finishReason: 'RESIGN' })
  expect(outcomeOf(session, '')?.reason).toBe('aPlayerResigned')
})

it('has no outcome while the game goes on, and no rating from a game that was broken off', () => {
  expect(outcomeOf(testSession({ status: 'SCORING' }), 'me')).toBeUndefined()
  const rated = { ratingEligible: true, ratingSettlements: [{ userId: 'me', delta: 9.5 }], finishVersion: 'record' }
  expect(outcomeOf(testSession({ ...rated, status: 'ABORTED' }), 'me')).toMatchObject({
    isRated: false,
    settlement: undefined,
    recordId: undefined,
  })
  expect(outcomeOf(testSession({ ...rated, status: 'FINISHED' }), 'me')?.settlement?.delta).toBe(9.5)
})
