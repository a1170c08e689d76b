import { dayOf } from '../business-day/business-day.ts'
import { type Context, signedIn } from '../context.ts'
import { type Question, solveWithEngine, statusOf } from '../problems/ai-solve.ts'
import { findProblem, type ProblemBody } from '../problems/body.ts'
import { quotaOf, type Resource, takeFromQuota } from '../quotas/quotas.ts'
import { Refusal } from '../refusal.ts'
import { type AppLocale, contentLocaleFor, lessonIn, type Segment } from './content.ts'
import { solutionOf } from './judging.ts'

interface Step {
  readonly lessonSlug: string
  readonly segmentKey: string
}

function segmentNamed({ lessonSlug, segmentKey }: Step, appLocale: AppLocale = 'EN'): Segment {
  const lesson = lessonIn(lessonSlug, contentLocaleFor(appLocale))
  const steps = lesson?.sections.flatMap(({ segments }) => segments) ?? []
  const found = steps.flatMap((step) => [step, ...(step.variations ?? [])]).find(({ key }) => key === segmentKey)
  if (!found) throw new Refusal('LESSON_SEGMENT_NOT_FOUND', 'There is no such step in a lesson', { httpStatus: 404 })
  return found
}

/** Help with the same step counts once a day. */
async function help(context: Context, resource: Resource, step: Step) {
  const { key } = segmentNamed(step)
  const use = `${dayOf(context.client).date} ${step.lessonSlug}/${key}`
  const granted = await takeFromQuota(context, resource, use)
  return {
    outcome: granted ? 'GRANTED' : 'QUOTA_EXHAUSTED',
    quota: await quotaOf(context, resource),
  }
}

const letters = ({ x, y }: { readonly x: number; readonly y: number }) => String.fromCharCode(97 + x, 97 + y)

/** A question of a lesson as the engine takes problems; undefined where it is not asked for a move. */
function problemOf(step: Step, appLocale: AppLocale): ProblemBody | undefined {
  const { key, board, question } = segmentNamed(step, appLocale)
  if (question?.__typename !== 'LessonPointQuestion') return undefined
  const stones = (color: string) =>
    board.stones
      .filter((stone) => stone.color === color)
      .map(({ point }) => letters(point))
      .join('')
  return (
    findProblem(key) ?? {
      id: `${step.lessonSlug}/${key}`,
      size: board.size,
      black: stones('black'),
      white: stones('white'),
      toPlay: question.playerColor === 'white' ? 'w' : 'b',
      kind: 'capture',
      target: '',
      region: '',
      techniques: [],
      tree: (question.correctPoints ?? []).map((point) => [letters(point), '!']),
    }
  )
}

export const queries = {
  lessonHintQuota: (_: unknown, context: Context) => quotaOf(context, 'LESSON_HINT'),
  lessonExplanationQuota: (_: unknown, context: Context) => quotaOf(context, 'LESSON_EXPLANATION'),

  async lessonPuzzleAiSolveStatus({ appLocale, ...step }: Step & { appLocale: AppLocale }, context: Context) {
    signedIn(context)
    const problem = problemOf(step, appLocale)
    if (problem) return { supported: true, ...(await statusOf(context, problem)) }
    const quota = await quotaOf(context, 'PROBLEM_AI_SOLVE')
    return { supported: false, unlockedToday: false, analysesLeft: 0, quota }
  },
}

export const mutations = {
  useLessonHint: ({ input }: { input: Step }, context: Context) => help(context, 'LESSON_HINT', input),
  useLessonExplanation: ({ input }: { input: Step }, context: Context) => help(context, 'LESSON_EXPLANATION', input),

  analyzeLessonPuzzleWithAi({ input }: { input: Step & Question & { appLocale: AppLocale } }, context: Context) {
    signedIn(context)
    const problem = problemOf(input, input.appLocale)
    if (!problem) throw new Refusal('VALIDATION_FAILED', 'This step asks for no move')
    return solveWithEngine(context, problem, solutionOf(segmentNamed(input, input.appLocale)), input)
  },
}
