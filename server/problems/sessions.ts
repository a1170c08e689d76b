import { clamp } from '#core/clamp.ts'
import { ulid } from '#core/ids.ts'
import { passDoor } from '../accounts/limits.ts'
import { playerOf } from '../accounts/players.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { judgeLadderMistake } from '../ladder/ladder.ts'
import { pageOf, pageSize } from '../paging.ts'
import { Refusal } from '../refusal.ts'
import { type Answered, judge, problemOfVariant } from './answers.ts'
import { findProblem, gradeOfId, type ProblemBody } from './body.ts'
import { byDifficulty, gradeOfRank, inOrderFor, problemsFor } from './choosing.ts'
import { judgeDailyMistake } from './daily.ts'
import { envelopeOf, problemIdOf, type Variant } from './document.ts'
import { countTags, languageOf } from './problems.ts'
import { noteShown, recordAttempt } from './progress.ts'
import { tagsOfProblem, titleOf } from './texts.ts'

/** A problem in its place of a session, with what came of it. */
interface Position extends Variant {
  readonly state: 'OPEN' | 'CORRECT' | 'WRONG'
}

interface Session {
  readonly id: string
  readonly kind: 'PRACTICE' | 'REVIEW'
  readonly problems: readonly Position[]
  readonly started_at: Date
  readonly expires_at: Date
}

interface Start {
  readonly idempotencyKey: string
  readonly count?: number | null
  readonly problemId?: string | null
  readonly knowledgeTag?: string | null
  readonly difficulty?: string | null
}

const usualCount = 20
const mostInSession = 50
const daysOpen = 7

async function startSession(
  context: Context,
  kind: Session['kind'],
  input: Start,
  choose: (count: number) => Promise<readonly ProblemBody[]>,
) {
  const { region } = context
  const { id: playerId } = signedIn(context)
  await passDoor(region, 'begin', playerId)
  const { answer } = await once(
    region,
    { playerId, key: input.idempotencyKey, input: { kind, ...input } },
    async () => {
      const chosen = await choose(clamp(input.count ?? usualCount, 1, mostInSession))
      const problems = chosen.map(
        ({ id }): Position => ({ problemId: id, ordinal: Math.floor(Math.random() * 8), state: 'OPEN' }),
      )
      const [session] = await region.database.query<Session>(
        `insert into practice_sessions (id, player_id, kind, problems, expires_at)
       values ($1, $2, $3, $4, now() + make_interval(days => $5)) returning *`,
        [ulid(), playerId, kind, JSON.stringify(problems), daysOpen],
      )
      return {
        sessionId: session!.id,
        sessionKind: kind,
        problemCount: problems.length,
        expiresAtEpochMs: session!.expires_at.getTime(),
      }
    },
  )
  return answer
}

async function choosePractice(context: Context, input: Start, count: number): Promise<ProblemBody[]> {
  const { region } = context
  const player = await playerOf(context)
  const first = input.problemId ? findProblem(problemIdOf(input.problemId)) : undefined
  if (input.problemId && !first) return []
  // After a problem that the player chose come others like it.
  const difficulty = input.difficulty || (first && !input.knowledgeTag ? gradeOfId(first.id) : undefined)
  const found = problemsFor({ difficulty, knowledgeTag: input.knowledgeTag }, player.go_rank)
  const others = await inOrderFor(
    region,
    player.id,
    found.filter(({ id }) => id !== first?.id),
  )
  const rest = others.slice(0, count - (first ? 1 : 0)).sort(byDifficulty)
  return first ? [first, ...rest] : rest
}

interface Mistake {
  readonly problem_id: string
  readonly wrong_count: number
  readonly last_wrong_at: Date
}

/** What the filter calls problems that belong to no idea. */
const untagged = '_untagged'

/** The player's mistakes, the newest first. */
async function mistakesOf(context: Context, { knowledgeTag, difficulty }: Partial<Start> = {}) {
  const rows = await context.region.database.query<Mistake>(
    'select * from problem_progress where player_id = $1 and in_review order by last_wrong_at desc, problem_id',
    [signedIn(context).id],
  )
  return rows.flatMap((row) => {
    const problem = findProblem(row.problem_id)
    if (!problem || (difficulty && gradeOfId(problem.id) !== gradeOfRank(difficulty))) return []
    const tags: readonly string[] = tagsOfProblem(problem)
    const fits = !knowledgeTag || (knowledgeTag === untagged ? tags.length === 0 : tags.includes(knowledgeTag))
    return fits ? [{ problem, ...row }] : []
  })
}

async function getSession(context: Context, id: string, lock = ''): Promise<Session> {
  const [session] = await context.region.database.query<Session>(
    `select * from practice_sessions where id = $1 and player_id = $2 and expires_at > now() ${lock}`,
    [id, signedIn(context).id],
  )
  if (session) return session
  throw new Refusal('PRACTICE_SESSION_NOT_FOUND', 'This practice has ended. Begin a new one.', { httpStatus: 404 })
}

function positionIn({ problems }: Session, positionNo: number): Position {
  const position = problems[positionNo]
  if (position) return position
  throw new Refusal('PRACTICE_POSITION_NOT_FOUND', 'This practice has no such problem', { httpStatus: 404 })
}

async function reviewStats(context: Context) {
  const mistakes = await mistakesOf(context)
  return {
    activeCount: mistakes.length,
    totalWrongCount: mistakes.reduce((sum, { wrong_count: count }) => sum + count, 0),
    byTag: countTags(mistakes.map(({ problem }) => problem)),
  }
}

export const queries = {
  async practiceSessionProblemV2(
    { sessionId, positionNo }: { sessionId: string; positionNo: number },
    context: Context,
  ) {
    const session = await getSession(context, sessionId)
    const position = positionIn(session, positionNo)
    const problem = problemOfVariant(position)
    await noteShown(context.region, signedIn(context).id, problem.id)
    return {
      sessionId,
      positionNo,
      state: position.state,
      // Another session begins with other stories.
      problem: envelopeOf(
        problem,
        position.ordinal,
        languageOf(context),
        (session.started_at.getTime() % mostInSession) + positionNo,
      ),
    }
  },

  async reviewProblemsV2(
    { filter, after, first }: { filter?: Partial<Start> | null; after?: string | null; first?: number | null },
    context: Context,
  ) {
    const size = pageSize(first)
    const mistakes = await mistakesOf(context, filter ?? {})
    const cursorOf = (row: Mistake) => `${row.last_wrong_at.getTime()}:${row.problem_id}`
    // A mistake made meanwhile stands before the cursor, and one solved meanwhile may be the cursor itself.
    const [time = 0, problemId = ''] = after ? [Number(after.split(':')[0]), after.split(':')[1]] : []
    const rows = mistakes.filter((row) => {
      const at = row.last_wrong_at.getTime()
      return !after || at < time || (at === time && row.problem_id > problemId)
    })
    const locale = languageOf(context)
    return pageOf(
      rows.slice(0, size + 1).map((row) => ({
        ...row,
        title: titleOf(row.problem, locale),
        boardSize: row.problem.size,
        difficulty: gradeOfId(row.problem.id),
        problemType: row.problem.kind,
        lastWrongAtEpochMs: row.last_wrong_at.getTime(),
      })),
      size,
      cursorOf,
    )
  },

  reviewProblemStatsV2: (_: unknown, context: Context) => reviewStats(context),

  async reviewProblemStats(_: unknown, context: Context) {
    const { activeCount: total, byTag } = await reviewStats(context)
    return { total, byTag }
  },
}

interface SessionAnswer extends Answered {
  readonly sessionId: string
  readonly positionNo: number
  readonly idempotencyKey: string
  readonly durationMs: number
}

interface SourceMistake extends Answered {
  readonly source: 'DAILY' | 'LADDER'
  readonly referenceId: string
  readonly slotNo: number
  readonly idempotencyKey: string
  readonly durationMs: number
}

async function dismiss(context: Context, problem: string): Promise<boolean> {
  const rows = await context.region.database.query(
    'update problem_progress set in_review = false where player_id = $1 and problem_id = $2 and in_review returning 1',
    [signedIn(context).id, problemIdOf(problem)],
  )
  return rows.length > 0
}

export const mutations = {
  startPracticeSessionV2: ({ input }: { input: Start }, context: Context) =>
    startSession(context, 'PRACTICE', input, (count) => choosePractice(context, input, count)),

  startReviewSessionV2: ({ input }: { input: Start }, context: Context) =>
    startSession(context, 'REVIEW', input, async (count) => {
      const mistakes = await mistakesOf(context, input)
      // The oldest mistakes have waited longest.
      return mistakes
        .reverse()
        .slice(0, count)
        .map(({ problem }) => problem)
    }),

  async submitProblemAttemptV2({ input }: { input: SessionAnswer }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { durationMs, idempotencyKey: key, ...answered } = input
    const { answer } = await once(region, { playerId, key, input: answered }, async () => {
      const session = await getSession(context, input.sessionId, 'for update')
      const position = positionIn(session, input.positionNo)
      const outcome = judge(position, input)
      if (outcome === 'continuePlay') {
        return { outcome: 'WRONG', wrongReason: 'INCOMPLETE_PATH', reviewRemoved: false }
      }
      const isRight = outcome === 'solved'
      const { reviewRemoved } = await recordAttempt(region, {
        playerId,
        problemId: position.problemId,
        result: isRight ? 'solved' : 'failed',
        source: session.kind,
        moveCount: input.answerPath.length,
        durationMs,
        metAt: session.started_at,
      })
      const state = isRight ? 'CORRECT' : 'WRONG'
      await region.database.query('update practice_sessions set problems = $2 where id = $1', [
        session.id,
        JSON.stringify(session.problems.map((other) => (other === position ? { ...other, state } : other))),
      ])
      return { outcome: state, wrongReason: isRight ? null : 'WRONG_MOVE', reviewRemoved }
    })
    return answer
  },

  async submitSourceWrongProblem({ input }: { input: SourceMistake }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { durationMs, idempotencyKey: key, ...answered } = input
    const { answer, replayed } = await once(region, { playerId, key, input: answered }, async () => {
      const judgeMistake = input.source === 'DAILY' ? judgeDailyMistake : judgeLadderMistake
      const { problemId, outcome } = await judgeMistake(context, input)
      if (outcome !== 'failed') return { outcome: outcome === 'solved' ? 'CORRECT' : 'INCOMPLETE_PATH' }
      const { source, answerPath } = input
      const moveCount = answerPath.length
      await recordAttempt(region, {
        playerId,
        problemId,
        result: 'failed',
        source,
        moveCount,
        durationMs,
        metAt: new Date(),
      })
      return { outcome: 'WRONG' }
    })
    return { ...answer, alreadyProcessed: replayed }
  },

  async dismissReviewProblemV2({ input }: { input: { problemId: string } }, context: Context) {
    return { removed: await dismiss(context, input.problemId) }
  },

  async dismissReviewProblem({ problem }: { problem: string }, context: Context) {
    await dismiss(context, problem)
    return { ok: true }
  },
}
