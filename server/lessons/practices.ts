import { type Context, known } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { complete } from './completions.ts'
import { courseIn, lessonIn, practiceNamed } from './content.ts'
import { judgeMoves, type Moves } from './judging.ts'

/** A row of the table `practice_answers`. */
interface Answer {
  readonly step: string
  readonly is_correct: boolean
  readonly attempts: number
}

const groupSize = 5

async function practiceOf({ region }: Context, playerId: string, slug: string) {
  const practice = practiceNamed(slug)
  const lesson = practice && lessonIn(slug, 'en')
  if (!lesson) return null
  const rows = await region.database.query<Answer>(
    'select step, is_correct, attempts from practice_answers where player_id = $1 and lesson = $2',
    [playerId, slug],
  )
  const answers = new Map(rows.map((row) => [row.step, row]))
  const keys = lesson.sections.flatMap(({ segments }) => segments.map(({ key }) => key))
  const items = keys.map((segmentKey, index) => {
    const answer = answers.get(segmentKey)
    return {
      segmentKey,
      groupNo: 1 + Math.floor(index / groupSize),
      answered: answer !== undefined,
      correct: answer?.is_correct ?? false,
      attempts: answer?.attempts ?? 0,
    }
  })
  const answeredCount = items.filter(({ answered }) => answered).length
  return {
    lessonSlug: slug,
    parentSlug: practice.parentSlug,
    groupSize,
    groupCount: Math.ceil(items.length / groupSize),
    answeredCount,
    correctCount: items.filter(({ correct }) => correct).length,
    completed: answeredCount === items.length,
    nextSegmentKey: items.find(({ answered }) => !answered)?.segmentKey,
    items,
  }
}

export const queries = {
  lessonPractice: ({ lessonSlug }: { lessonSlug: string }, context: Context) =>
    practiceOf(context, known(context).id, lessonSlug),
}

export const mutations = {
  async submitLessonPracticeAnswer(
    { input }: { input: { lessonSlug: string; segmentKey: string; moves: Moves } },
    context: Context,
  ) {
    const { id: playerId } = known(context)
    const { lessonSlug: slug, segmentKey, moves } = input
    const steps = practiceNamed(slug) ? lessonIn(slug, 'en')?.sections.flatMap(({ segments }) => segments) : undefined
    const step = steps?.find(({ key }) => key === segmentKey)
    if (!step) throw new Refusal('QUESTION_NOT_FOUND', 'There is no such exercise', { httpStatus: 404 })
    const { correct, isOver, feedback } = judgeMoves(step, moves)
    if (isOver) {
      await context.region.database.query(
        `insert into practice_answers (player_id, lesson, step, is_correct) values ($1, $2, $3, $4)
         on conflict (player_id, lesson, step) do update
         set is_correct = excluded.is_correct, attempts = practice_answers.attempts + 1`,
        [playerId, slug, segmentKey, correct],
      )
    }
    const practice = await practiceOf(context, playerId, slug)
    if (isOver && practice!.completed) await complete(context, courseIn('en').slug, slug, practice!.items.length - 1)
    return { ...feedback, practice }
  },
}
