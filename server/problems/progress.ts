import { clamp } from '#core/clamp.ts'
import { ulid } from '#core/ids.ts'
import { type Day, dayOf } from '../business-day/business-day.ts'
import type { Client, Context } from '../context.ts'
import { earn } from '../gold/rewards.ts'
import { noteLearning, noteLearningOf } from '../gold/streak.ts'
import type { Region } from '../region.ts'
import { problemsOf } from './body.ts'

export interface Attempt {
  readonly playerId: string
  readonly problemId: string
  readonly result: 'solved' | 'completed_with_mistakes' | 'failed'
  readonly source: 'PRACTICE' | 'REVIEW' | 'SINGLE' | 'DAILY' | 'LADDER'
  readonly moveCount: number
  readonly durationMs: number
  /** With a hint or the solution: it counts, but a mistake is not mended by it. */
  readonly usedHelp?: boolean | null | undefined
  /** When the player got the problem, where that was on another day: it counts for that one. */
  readonly given?: { readonly date: string; readonly at: Date } | undefined
}

const aDay = 86_400_000

/** After so many days a mistake that was solved comes back, once for each. */
const comebacks = [3, 7]

/** A solved problem is paid once, one of the day each day. */
async function reward(context: Context, { playerId, problemId, source, given }: Attempt, today: Day): Promise<void> {
  const { region } = context
  if (given) await noteLearning(region, playerId, { date: given.date, startsAt: given.at }, given.at)
  else await noteLearningOf(context, playerId)
  if (source === 'DAILY') await earn(region, playerId, 'daily-problem', `${(given ?? today).date}.${problemId}`)
  else await earn(region, playerId, source === 'LADDER' ? 'ladder-problem' : 'problem', problemId)
}

interface Mistake {
  readonly in_review: boolean
  readonly last_wrong_at: Date | null
  readonly review_step: number
  readonly review_at: Date | null
}

/**
 * What becomes of a mistake. Solved on the day it was made it has not been learnt yet: who reviews it then has done so for
 * today. Solved alone on a later one it rests, until it has come back as often as it should.
 */
export function reviewAfter(
  before: Mistake | undefined,
  { result, source, usedHelp }: Pick<Attempt, 'result' | 'source' | 'usedHelp'>,
  now: Date,
  client: Pick<Client, 'timeZone'>,
) {
  if (result === 'failed') return { inReview: true, step: 0, at: null }
  const { in_review: inReview = false, review_step: step = 0, review_at: at = null } = before ?? {}
  const today = dayOf(client, now)
  const isFresh = before?.last_wrong_at && dayOf(client, before.last_wrong_at).date === today.date
  const isAlone = result === 'solved' && !usedHelp
  if (!inReview || !isAlone || (at && at > now)) return { inReview, step, at }
  if (isFresh) return { inReview, step, at: source === 'REVIEW' ? today.nextResetAt : at }
  const days = comebacks[step]
  const comeback = days === undefined ? null : new Date(today.nextResetAt.getTime() + (days - 1) * aDay)
  return { inReview: comeback !== null, step: step + 1, at: comeback }
}

/** Keeps an attempt, and puts the problem among the player's mistakes or takes it off them. */
export async function recordAttempt(context: Context, attempt: Attempt): Promise<{ reviewRemoved: boolean }> {
  const { region, client } = context
  const { database } = region
  const { playerId, problemId, result, source, moveCount, durationMs } = attempt
  const isRight = result !== 'failed'
  const now = new Date()
  return database.transaction(async () => {
    await database.query(
      `insert into problem_attempts (id, player_id, problem_id, result, source, move_count, duration_ms)
       values ($1, $2, $3, $4, $5, $6, $7)`,
      [ulid(), playerId, problemId, result, source, Math.max(0, moveCount), clamp(durationMs, 0, aDay)],
    )
    const [before] = await database.query<Mistake>(
      'select * from problem_progress where player_id = $1 and problem_id = $2 for update',
      [playerId, problemId],
    )
    const { inReview, step, at } = reviewAfter(before, attempt, now, client)
    await database.query(
      `insert into problem_progress as known (player_id, problem_id, solved_at, last_was_right, wrong_count,
         last_wrong_at, in_review, review_step, review_at)
       values ($1, $2, case when $3 then $4::timestamptz end, $3, case when $3 then 0 else 1 end,
               case when not $3 then $4::timestamptz end, $5, $6, $7)
       on conflict (player_id, problem_id) do update set
         shown_at = $4::timestamptz,
         solved_at = coalesce(excluded.solved_at, known.solved_at),
         last_was_right = excluded.last_was_right,
         wrong_count = known.wrong_count + excluded.wrong_count,
         last_wrong_at = coalesce(excluded.last_wrong_at, known.last_wrong_at),
         in_review = excluded.in_review,
         review_step = excluded.review_step,
         review_at = excluded.review_at`,
      [playerId, problemId, isRight, now, inReview, step, at],
    )
    if (isRight) await reward(context, attempt, dayOf(client, now))
    const isWaiting = inReview && (!at || at <= now)
    return { reviewRemoved: before?.in_review === true && isRight && step > before.review_step && !isWaiting }
  })
}

/** Notes that a player has seen a problem: others come first next time. Tells how many they have seen. */
export async function noteShown({ database }: Region, playerId: string, problemId: string): Promise<number> {
  await database.query(
    `insert into problem_progress (player_id, problem_id) values ($1, $2)
     on conflict (player_id, problem_id) do update set shown_at = now()`,
    [playerId, problemId],
  )
  const [seen] = await database.query<{ count: number }>(
    'select count(*)::int as count from problem_progress where player_id = $1',
    [playerId],
  )
  return seen!.count
}

interface Solved {
  /** Of those that players get. */
  readonly current: number
  readonly withdrawn: number
}

/** How many problems of each grade a player has solved. */
export async function solvedByGrade({ database }: Region, playerId: string): Promise<(grade: string) => Solved> {
  const rows = await database.query<{ grade: string; ids: readonly string[] }>(
    `select regexp_replace(problem_id, '-[0-9]+$', '') as grade, array_agg(problem_id) as ids
     from problem_progress where player_id = $1 and solved_at is not null group by 1`,
    [playerId],
  )
  const solved = new Map(rows.map(({ grade, ids }) => [grade, ids]))
  return (grade) => {
    const ids = solved.get(grade) ?? []
    const current = ids.filter((id) => problemsOf(grade).has(id)).length
    return { current, withdrawn: ids.length - current }
  }
}
