import { clamp } from '#core/clamp.ts'
import { type Context, known, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'
import type { ProblemBody } from './body.ts'
import { gradeOfRank, problemsFor } from './choosing.ts'
import { plainProblem, playerMoves } from './document.ts'
import { languageOf, problemNamed } from './problems.ts'
import { findStage, gradesOfStage, problemsOfStage, type Stage, stages, stageTitle } from './stages.ts'

/** A row of `challenge_bests`. */
interface Best {
  readonly challenge: string
  readonly score: number
  readonly highest_difficulty: string | null
  readonly stars: number
  readonly passed: boolean
  readonly tries: number
}

interface Result {
  readonly score: number
  readonly highestDifficulty?: string
  readonly stars?: number
  readonly passed?: boolean
}

/** In a run nobody has time for a long line, as far as a grade has enough short ones. */
const mostMovesInRun = 3
const enough = 30
const mostPoints = 10_000

async function bestOf(context: Context, challenge: string): Promise<Best | undefined> {
  const [best] = await context.region.database.query<Best>(
    'select * from challenge_bests where player_id = $1 and challenge = $2',
    [known(context).id, challenge],
  )
  return best
}

/** Keeps the better of the old and the new result. */
async function keepResult(context: Context, challenge: string, result: Result) {
  const { score, highestDifficulty = null, stars = 0, passed = false } = result
  const before = await bestOf(context, challenge)
  const [best] = await context.region.database.query<Best>(
    `insert into challenge_bests as known (player_id, challenge, score, highest_difficulty, stars, passed)
     values ($1, $2, $3, $4, $5, $6)
     on conflict (player_id, challenge) do update set
       tries = known.tries + 1,
       reached_at = case when excluded.score > known.score then now() else known.reached_at end,
       highest_difficulty = case when excluded.score > known.score then excluded.highest_difficulty
                                 else known.highest_difficulty end,
       score = greatest(known.score, excluded.score),
       stars = greatest(known.stars, excluded.stars),
       passed = known.passed or excluded.passed
     returning *`,
    [known(context).id, challenge, score, highestDifficulty, stars, passed],
  )
  return { best: best!, isNewRecord: score > (before?.score ?? 0) }
}

/** A problem of this rank that did not come up for longest. */
async function problemForRun(context: Context, difficulty: string): Promise<ProblemBody> {
  const { region } = context
  const ofRank = problemsFor({ difficulty: gradeOfRank(difficulty) ?? 'none' })
  const short = ofRank.filter(({ tree }) => playerMoves(tree) <= mostMovesInRun)
  const fitting = short.length >= enough ? short : ofRank
  if (fitting.length === 0) throw new Refusal('NO_PROBLEM_LEFT', 'There are no more problems', { httpStatus: 404 })
  const rows = await region.database.query<{ problem_id: string; seen_at: Date }>(
    'select problem_id, seen_at from challenge_seen where player_id = $1 and problem_id = any($2::text[])',
    [known(context).id, fitting.map(({ id }) => id)],
  )
  const seen = new Map(rows.map((row) => [row.problem_id, row.seen_at.getTime()]))
  const since = ({ id }: ProblemBody) => seen.get(id) ?? 0
  const longest = Math.min(...fitting.map(since))
  const fresh = fitting.filter((problem) => since(problem) === longest)
  return fresh[Math.floor(Math.random() * fresh.length)]!
}

async function noteSeen(context: Context, problemId: string): Promise<void> {
  await context.region.database.query(
    `insert into challenge_seen (player_id, problem_id) values ($1, $2)
     on conflict (player_id, problem_id) do update set seen_at = now()`,
    [known(context).id, problemId],
  )
}

function pointsIn(value: unknown): number {
  if (Number.isInteger(value) && (value as number) >= 0 && (value as number) <= mostPoints) return value as number
  throw new Refusal('VALIDATION_FAILED', 'This is no score')
}

function stageNumbered(id: number): Stage {
  const stage = findStage(id)
  if (!stage) throw new Refusal('CHALLENGE_STAGE_NOT_FOUND', 'There is no such stage', { httpStatus: 404 })
  return stage
}

const challengeOf = ({ id }: Pick<Stage, 'id'>) => `STAGE ${id}`

export const queries = {
  async blitzBest(_: unknown, context: Context) {
    const best = await bestOf(context, 'BLITZ')
    return { bestScore: best?.score ?? 0, highestDifficulty: best?.highest_difficulty ?? null }
  },

  async blitzProblem({ difficulty }: { difficulty: string }, context: Context) {
    return plainProblem(await problemForRun(context, difficulty), languageOf(context))
  },

  async endlessBest(_: unknown, context: Context) {
    const best = await bestOf(context, 'ENDLESS')
    return {
      bestScore: best?.score ?? 0,
      bestDifficulty: best?.highest_difficulty ?? null,
      attempts: best?.tries ?? 0,
    }
  },

  async endlessProblem({ difficulty }: { difficulty: string }, context: Context) {
    const problem = await problemForRun(context, difficulty)
    // The app tells which problems it has shown in a run against the clock only.
    await noteSeen(context, problem.id)
    return plainProblem(problem, languageOf(context))
  },

  async challengeStages(_: unknown, context: Context) {
    const rows = context.caller
      ? await context.region.database.query<Best>(
          `select * from challenge_bests where player_id = $1 and challenge like 'STAGE %'`,
          [context.caller.id],
        )
      : []
    const bests = new Map(rows.map((row) => [row.challenge, row]))
    const locale = languageOf(context)
    return stages.map((stage) => {
      const best = bests.get(challengeOf(stage))
      return {
        id: stage.id,
        title: stageTitle(stage, locale),
        problemCount: stage.problemCount,
        maxLives: stage.maxLives,
        difficultyFilter: gradesOfStage(stage),
        bestStars: best?.stars ?? 0,
        passed: best?.passed ?? false,
        worldKey: null,
        timeLimitSeconds: null,
        beanReward: null,
      }
    })
  },

  async challengeStageProblems({ stageId }: { stageId: number }, context: Context) {
    const locale = languageOf(context)
    return problemsOfStage(stageNumbered(stageId)).map((problem, index) => plainProblem(problem, locale, index))
  },
}

interface StageAttempt {
  readonly stageId: number
  readonly score: number
  readonly stars: number
  readonly passed: boolean
}

export const mutations = {
  async markBlitzProblemSeen({ problem }: { problem: string }, context: Context) {
    await noteSeen(context, problemNamed(problem).id)
    return { ok: true }
  },

  async submitBlitzResult({ input }: { input: unknown }, context: Context) {
    const { score, highestDifficulty } = (input ?? {}) as Record<string, unknown>
    const result = { score: pointsIn(score), highestDifficulty: gradeOfRank(String(highestDifficulty)) }
    const { best, isNewRecord } = await keepResult(context, 'BLITZ', result)
    return { id: best.tries, personalBest: best.score, isNewRecord }
  },

  async submitEndlessResult(input: { score: number; highestDifficulty: string }, context: Context) {
    const result = { score: pointsIn(input.score), highestDifficulty: gradeOfRank(input.highestDifficulty) }
    const { best, isNewRecord } = await keepResult(context, 'ENDLESS', result)
    return { bestScore: best.score, isNewRecord }
  },

  async submitChallengeStage({ input }: { input: StageAttempt }, context: Context) {
    signedIn(context)
    const stage = stageNumbered(input.stageId)
    const score = Math.min(pointsIn(input.score), stage.problemCount)
    const passed = input.passed && score === stage.problemCount
    const stars = passed ? clamp(input.stars, 1, 3) : 0
    const { best } = await keepResult(context, challengeOf(stage), { score, stars, passed })
    return { id: best.tries, beanReward: 0, passed, stars }
  },
}
