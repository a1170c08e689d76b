import { expect, test } from 'vitest'
import { ulid } from '#core/ids.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

test('a game that a coach has led through counts once, and the first time is told apart', async () => {
  const player = await newPlayer(server.home)
  const complete = (clientSessionId: string, changes = {}) =>
    ask(
      server.home,
      `mutation completeCoachReviewSession($input: CompleteCoachReviewSessionInput!) {
        completeCoachReviewSession(input: $input) { sessionId firstCompletion } }`,
      {
        input: {
          clientSessionId,
          gameRecordId: 'game',
          specKey: 'offline-review-v1',
          stopCount: 3,
          visitedStopCount: 3,
          challengePassedCount: 1,
          provenance: 'OFFLINE_REVIEW',
          coachSlug: 'atlas',
          locale: 'EN',
          ...changes,
        },
      },
      player,
    )
  const [first, second] = [ulid(), ulid()]
  expect((await complete(first)).data).toEqual({ sessionId: first, firstCompletion: true })
  expect((await complete(second)).data).toEqual({ sessionId: second, firstCompletion: false })
  expect((await complete(first)).data.firstCompletion).toBe(true)
  expect((await complete(ulid(), { challengePassedCount: 4 })).code).toBe('INVALID_REVIEW')
  expect((await complete(ulid(), { coachSlug: 'nobody' })).code).toBe('COACH_NOT_FOUND')
})
