import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { nameOfCoach } from './coaches.ts'

interface Completion {
  readonly clientSessionId: string
  readonly gameRecordId: string
  readonly specKey: string
  readonly stopCount: number
  readonly visitedStopCount: number
  readonly challengePassedCount: number
  readonly provenance: string
  readonly coachSlug: string
}

const sessionId = /^[0-9A-HJKMNP-TV-Z]{26}$/
const mostStops = 64

function isSound(input: Completion): boolean {
  const { clientSessionId, gameRecordId, specKey, stopCount, visitedStopCount, challengePassedCount } = input
  const counts = [challengePassedCount, visitedStopCount, stopCount, mostStops]
  return (
    sessionId.test(clientSessionId) &&
    [gameRecordId, specKey].every((name) => name.length > 0 && name.length <= 128) &&
    challengePassedCount >= 0 &&
    counts.every((count, index) => index === 0 || counts[index - 1]! <= count)
  )
}

export const mutations = {
  async completeCoachReviewSession({ input }: { input: Completion }, context: Context) {
    const { id: playerId } = signedIn(context)
    if (!isSound(input)) throw new Refusal('INVALID_REVIEW', 'This is no finished review', { httpStatus: 422 })
    if (!nameOfCoach(input.coachSlug)) {
      throw new Refusal('COACH_NOT_FOUND', 'Nobody of that name teaches', { httpStatus: 404 })
    }
    const { database } = context.region
    await database.query(
      `insert into coach_reviews (player_id, id, game_record_id, spec_key, provenance, coach_slug, stops, visited_stops,
         solved_stops) values ($1, $2, $3, $4, $5, $6, $7, $8, $9) on conflict do nothing`,
      [
        playerId,
        input.clientSessionId,
        input.gameRecordId,
        input.specKey,
        input.provenance,
        input.coachSlug,
        input.stopCount,
        input.visitedStopCount,
        input.challengePassedCount,
      ],
    )
    const [first] = await database.query<{ id: string }>(
      'select id from coach_reviews where player_id = $1 and game_record_id = $2 order by completed_at, id limit 1',
      [playerId, input.gameRecordId],
    )
    return { sessionId: input.clientSessionId, firstCompletion: first!.id === input.clientSessionId }
  },
}
