import { clamp } from '#core/clamp.ts'
import type { BranchOutcome } from '#core/problems/solution.ts'
import { dayOf } from '../business-day/business-day.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { getPlayer } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { type Answered, type Helped, judge, problemOfVariant } from './answers.ts'
import { gradeOfId, grades, type ProblemBody, problemsOf } from './body.ts'
import { gradeOfRank } from './choosing.ts'
import { envelopeOf, plainProblem, type Variant } from './document.ts'
import { languageOf } from './problems.ts'
import { recordAttempt } from './progress.ts'

/** A row of `daily_editions`. */
interface Edition {
  readonly id: string
  readonly date: string
  readonly personalized: boolean
  readonly problems: readonly Variant[]
}

interface Progress {
  readonly edition_id: string
  readonly solved_mask: number
  readonly version: number
}

const slots = 8
const allSolved = 2 ** slots - 1
const hour = 3_600_000

/** The grades of the eight problems, from the player's own: easy ones to warm up, the last two to grow on. */
const steps = [-8, -6, -4, -3, -2, -1, 0, 2]
/** For everybody whose rank nobody knows. */
const usualGrades = ['30k', '28k', '26k', '23k', '20k', '17k', '14k', '11k']

export function gradesFor(rank: string | null | undefined): readonly string[] {
  const own = grades.indexOf(gradeOfRank(rank) ?? '')
  if (own < 0) return usualGrades
  return steps.map((step) => grades[clamp(own + step, 0, grades.length - 1)]!)
}

/** The easiest grades share their problems: none has enough for whoever gets nearly all of a day from it. */
const firstSteps = grades.slice(0, 4)
/** A problem comes back after a month at the earliest, as long as there are enough. */
const pause = 31

/** A day's own problems of a grade, at least as many as are wanted. Prime steps lead through the whole list. */
function problemsOfDay(day: string, grade: string, wanted: readonly string[]): readonly ProblemBody[] {
  const shared = firstSteps.includes(grade) ? firstSteps : [grade]
  const problems = shared.flatMap((each) => [...problemsOf(each).values()])
  const count = Math.max(wanted.filter((each) => shared.includes(each)).length, Math.floor(problems.length / pause))
  const step = [61, 67, 71, 73].find((prime) => problems.length % prime !== 0)!
  const first = dayNumber(day) * count
  return Array.from({ length: count }, (_, index) => problems[((first + index) * step) % problems.length]!)
}

/**
 * Each day has problems of its own in every grade, so that none comes back within a month. Of these, look-alikes and kinds
 * that the day has already let others go first.
 */
export function chooseVariants(day: string, wanted: readonly string[]): Variant[] {
  const chosen: ProblemBody[] = []
  const gradeOf = ({ id }: ProblemBody) => grades.indexOf(gradeOfId(id))
  for (const grade of wanted) {
    const left = problemsOfDay(day, grade, wanted).filter((problem) => !chosen.includes(problem))
    const drawback = (problem: ProblemBody): number => {
      const { family, kind } = problem
      const isAlike = family !== undefined && chosen.some((other) => other.family === family)
      const alike = chosen.filter((other) => other.kind === kind).length
      return (isAlike ? 100 : 0) + 10 * alike + Math.abs(gradeOf(problem) - grades.indexOf(grade))
    }
    chosen.push(left.reduce((best, problem) => (drawback(problem) < drawback(best) ? problem : best)))
  }
  return chosen
    .sort((one, other) => gradeOf(one) - gradeOf(other))
    .map(({ id }, slot) => ({ problemId: id, ordinal: (dayNumber(day) + slot * 5) % 8 }))
}

const dayNumber = (day: string) => Math.floor(Date.parse(day) / 86_400_000)

/** The place of a daily problem among those of all days. */
const turnOf = (day: string, slot: number) => dayNumber(day) * slots + slot

/** Whoever has moved goes on with the problems that they were given in the other region. */
async function findEdition(region: Region, id: string): Promise<Edition | undefined> {
  for (const { database } of new Set([region, ...region.all])) {
    const [edition] = await database.query<Edition>(
      `select id, to_char(day, 'YYYY-MM-DD') as date, personalized, problems from daily_editions where id = $1`,
      [id],
    )
    if (edition) return edition
  }
  return undefined
}

/** Today's edition for the caller. It is made when somebody first asks for it, and stays as it is from then on. */
async function currentEdition({ region, client, caller }: Context): Promise<{ edition: Edition; progress?: Progress }> {
  const { database } = region
  const { date } = dayOf(client)
  const player = caller?.kind === 'player' ? await getPlayer(region, caller.id) : undefined
  const [progress] = player
    ? await database.query<Progress>('select * from daily_progress where player_id = $1 and day = $2', [
        player.id,
        date,
      ])
    : []
  // A rank that changes during the day does not take the problems away.
  const grade = gradeOfRank(player?.go_rank)
  const id = progress?.edition_id ?? (grade ? `${date}.${grade}` : date)
  const made = await findEdition(region, id)
  if (made) return { edition: made, progress }
  await database.query(
    'insert into daily_editions (id, day, personalized, problems) values ($1, $2, $3, $4) on conflict do nothing',
    [id, date, grade !== undefined, JSON.stringify(chooseVariants(date, gradesFor(grade)))],
  )
  const edition = await findEdition(region, id)
  return { edition: edition!, progress }
}

/** An edition that somebody has played. Without a network their answer may come days later. */
async function playedEdition({ region }: Context, id: string): Promise<Edition> {
  const edition = await findEdition(region, id)
  if (edition) return edition
  throw new Refusal('DAILY_PROBLEM_EDITION_INVALID', 'There is no such edition', { httpStatus: 404 })
}

/** An edition that is still handed out: today's, and for an hour yesterday's, for whoever is in the middle of it. */
async function openEdition(context: Context, id: string): Promise<Edition> {
  const edition = await playedEdition(context, id)
  const days = [new Date(), new Date(Date.now() - hour)].map((now) => dayOf(context.client, now).date)
  if (days.includes(edition.date)) return edition
  throw new Refusal('DAILY_PROBLEM_EDITION_CHANGED', 'A new day has begun, with new problems', { httpStatus: 409 })
}

/** Notes that somebody gets problems of a day while it lasts. Guests keep what they did when they register. */
async function noteGiven({ region, client, caller }: Context, day: string): Promise<void> {
  const now = new Date()
  if (!caller || dayOf(client, now).date !== day) return
  await region.database.query(
    `insert into daily_handed (player_id, day, handed_at) values ($1, $2, $3)
     on conflict (player_id, day) do update set handed_at = excluded.handed_at`,
    [caller.id, day, now],
  )
}

/**
 * Solved without a network, a problem may be told of days later: it counts for its own day for who was given it then. Who
 * left it open overnight has learned on the day that it was solved.
 */
async function givenEarlier(
  { region, client }: Context,
  playerId: string,
  { date }: Edition,
  { durationMs }: Pick<Completion, 'durationMs'>,
) {
  if (date === dayOf(client).date) return undefined
  const [handed] = await region.database.query<{ at: Date }>(
    'select handed_at as at from daily_handed where player_id = $1 and day = $2',
    [playerId, date],
  )
  if (!handed) return undefined
  // Neither midnight nor a flight takes the day from anybody who is in the middle of it.
  const late = durationMs - hour
  const isOvernight = late > 0 && dayOf(client, new Date(handed.at.getTime() + late)).date > date
  return isOvernight ? undefined : { date, at: handed.at }
}

function variantIn({ problems }: Edition, slotNo: number): Variant {
  const variant = problems[slotNo]
  if (variant) return variant
  throw new Refusal('DAILY_PROBLEM_SLOT_NOT_FOUND', 'A day has eight problems', { httpStatus: 404 })
}

const solvedIn = (mask: number) => [...Array(slots).keys()].filter((slot) => mask & (1 << slot)).length

const progressAnswer = (editionId: string, progress?: Progress) => {
  const mask = progress?.solved_mask ?? 0
  const solvedCount = solvedIn(mask)
  return { editionId, solvedMask: mask, solvedCount, completed: mask === allSolved, version: progress?.version ?? 0 }
}

/** Judges a failed answer to a daily problem. */
export async function judgeDailyMistake(
  context: Context,
  input: Answered & { readonly referenceId: string; readonly slotNo: number },
): Promise<{ problemId: string; outcome: BranchOutcome }> {
  const variant = variantIn(await playedEdition(context, input.referenceId), input.slotNo)
  return { problemId: variant.problemId, outcome: judge(variant, input, 'DAILY_PROBLEM_REVISION_MISMATCH') }
}

export const queries = {
  async dailyProblemSetV2(_: unknown, context: Context) {
    const { edition, progress } = await currentEdition(context)
    const mask = progress?.solved_mask ?? 0
    return {
      editionId: edition.id,
      editionDate: edition.date,
      problemCount: slots,
      requiredMask: allSolved,
      personalized: edition.personalized,
      slots: edition.problems.map((variant, slotNo) => {
        const problem = problemOfVariant(variant)
        return {
          slotNo,
          difficultyCode: gradeOfId(problem.id),
          solved: (mask & (1 << slotNo)) !== 0,
          preview: previewOf(variant),
        }
      }),
      progress: progressAnswer(edition.id, progress),
    }
  },

  async dailyProblemSlotV2({ editionId, slotNo }: { editionId: string; slotNo: number }, context: Context) {
    const edition = await openEdition(context, editionId)
    const variant = variantIn(edition, slotNo)
    await noteGiven(context, edition.date)
    const [progress] = context.caller
      ? await context.region.database.query<Progress>(
          'select * from daily_progress where player_id = $1 and edition_id = $2',
          [context.caller.id, editionId],
        )
      : []
    return {
      editionId,
      editionDate: edition.date,
      slotNo,
      solved: ((progress?.solved_mask ?? 0) & (1 << slotNo)) !== 0,
      problem: envelopeOf(
        problemOfVariant(variant),
        variant.ordinal,
        languageOf(context),
        turnOf(edition.date, slotNo),
      ),
    }
  },

  async dailyProblem(_: unknown, context: Context) {
    const { edition } = await currentEdition(context)
    return plainProblem(problemOfVariant(edition.problems[0]!), languageOf(context))
  },
}

/** The position as the player will meet it. */
function previewOf(variant: Variant) {
  const { content } = envelopeOf(problemOfVariant(variant), variant.ordinal)
  return {
    size: content.board.size,
    stones: content.board.initialState.stones,
    focusRegion: content.presentation.focusRegion,
  }
}

interface Completion extends Answered, Helped {
  readonly editionId: string
  readonly slotNo: number
  readonly idempotencyKey: string
  readonly durationMs: number
}

export const mutations = {
  async completeDailyProblemSlot({ input }: { input: Completion }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { durationMs, idempotencyKey: key, ...answered } = input
    const { answer } = await once(region, { playerId, key, input: answered }, async () => {
      const edition = await playedEdition(context, input.editionId)
      const variant = variantIn(edition, input.slotNo)
      if (judge(variant, input, 'DAILY_PROBLEM_REVISION_MISMATCH') !== 'solved') {
        throw new Refusal('DAILY_PROBLEM_NOT_SOLVED', 'This answer does not solve the problem')
      }
      const bit = 1 << input.slotNo
      await region.database.query(
        'insert into daily_progress (player_id, day, edition_id) values ($1, $2, $3) on conflict do nothing',
        [playerId, edition.date, edition.id],
      )
      const [progress] = await region.database.query<Progress>(
        'select * from daily_progress where player_id = $1 and day = $2 for update',
        [playerId, edition.date],
      )
      if (progress!.edition_id !== edition.id) {
        throw new Refusal('DAILY_PROBLEM_EDITION_CHANGED', 'Today you play other problems', { httpStatus: 409 })
      }
      if (progress!.solved_mask & bit) {
        return { alreadyCompleted: true, progress: progressAnswer(edition.id, progress) }
      }
      const [after] = await region.database.query<Progress>(
        `update daily_progress set solved_mask = solved_mask | $3::int, version = version + 1
         where player_id = $1 and day = $2 returning *`,
        [playerId, edition.date, bit],
      )
      await recordAttempt(context, {
        playerId,
        problemId: variant.problemId,
        result: 'solved',
        source: 'DAILY',
        moveCount: input.answerPath.length,
        durationMs,
        usedHelp: input.usedHelp,
        given: await givenEarlier(context, playerId, edition, input),
      })
      return { alreadyCompleted: false, progress: progressAnswer(edition.id, after) }
    })
    return answer
  },
}
