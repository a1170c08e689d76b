import { ulid } from '#core/ids.ts'
import { type Context, known } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { complete } from './completions.ts'
import { type AppLocale, contentLocaleFor, courseIn, type Exam, examsIn, type Segment } from './content.ts'
import { judgeMoves, type Moves } from './judging.ts'

/** A row of the table `exam_sessions`. */
interface Session {
  readonly id: string
  readonly exam: string
  readonly answers: Readonly<Record<string, { readonly isCorrect: boolean }>>
  readonly score: number | null
  readonly finished_at: Date | null
}

const examNamed = (slug: string, locale: AppLocale) =>
  examsIn(contentLocaleFor(locale)).find((exam) => exam.slug === slug)

const correctCount = ({ answers }: Session) => Object.values(answers).filter(({ isCorrect }) => isCorrect).length

/** A question as it is asked: everything that would tell the answer stays here. */
function asked({ key, kind, title, body, board, question, media }: Segment & { kind?: string; title?: string }) {
  const { __typename, prompt, playerColor } = question!
  return { key, kind, title, body, board, question: { __typename, kind: 'POINT', prompt, playerColor }, media }
}

function told(session: Session, { slug, passScore, segments, media }: Exam, locale: AppLocale) {
  const { id, answers, score, finished_at: finishedAt } = session
  return {
    id,
    lessonSlug: slug,
    status: finishedAt ? 'FINISHED' : 'RUNNING',
    passScore,
    correctCount: correctCount(session),
    score,
    passed: score === null ? null : score >= passScore,
    resolvedContentLocale: courseIn(contentLocaleFor(locale)).resolvedContentLocale,
    items: segments.map((segment, index) => ({
      itemNo: index + 1,
      answered: answers[index + 1] !== undefined,
      correct: answers[index + 1]?.isCorrect,
      segment: asked(segment),
    })),
    media,
  }
}

const runningOf = ({ region }: Context, playerId: string, exam: string) =>
  region.database.query<Session>(
    'select * from exam_sessions where player_id = $1 and exam = $2 and finished_at is null',
    [playerId, exam],
  )

/** The caller's own session, kept for them until the transaction ends. */
async function lockSession(context: Context, id: string, locale: AppLocale) {
  const [session] = await context.region.database.query<Session>(
    'select * from exam_sessions where id = $1 and player_id = $2 for update',
    [id, known(context).id],
  )
  const exam = session && examNamed(session.exam, locale)
  if (!exam) throw new Refusal('EXAM_NOT_FOUND', 'There is no such exam', { httpStatus: 404 })
  return { session, exam }
}

interface Localised {
  readonly appLocale?: AppLocale
}

export const queries = {
  async lessonExam({ lessonSlug, appLocale = 'EN' }: Localised & { lessonSlug: string }, context: Context) {
    const exam = examNamed(lessonSlug, appLocale)
    if (!exam) return null
    const { id: playerId } = known(context)
    const [past] = await context.region.database.query<{ attempts: number; best: number | null }>(
      `select count(*)::int as attempts, max(score) as best from exam_sessions
       where player_id = $1 and exam = $2 and finished_at is not null`,
      [playerId, exam.slug],
    )
    const [running] = await runningOf(context, playerId, exam.slug)
    return {
      lessonSlug: exam.slug,
      itemCount: exam.segments.length,
      passScore: exam.passScore,
      attempts: past!.attempts,
      bestScore: past!.best,
      passed: (past!.best ?? 0) >= exam.passScore,
      activeSession: running && told(running, exam, appLocale),
    }
  },
}

export const mutations = {
  async startLessonExam({ lessonSlug, appLocale = 'EN' }: Localised & { lessonSlug: string }, context: Context) {
    const exam = examNamed(lessonSlug, appLocale)
    if (!exam) throw new Refusal('EXAM_NOT_FOUND', 'This lesson is no exam', { httpStatus: 404 })
    const { id: playerId } = known(context)
    await context.region.database.query(
      `insert into exam_sessions (id, player_id, exam) values ($1, $2, $3)
       on conflict (player_id, exam) where finished_at is null do nothing`,
      [ulid(), playerId, exam.slug],
    )
    const [session] = await runningOf(context, playerId, exam.slug)
    return told(session!, exam, appLocale)
  },

  async submitLessonExamAnswer(
    { input, appLocale = 'EN' }: Localised & { input: { sessionId: string; itemNo: number; moves: Moves } },
    context: Context,
  ) {
    const { database } = context.region
    return database.transaction(async () => {
      const { session, exam } = await lockSession(context, input.sessionId, appLocale)
      const segment = exam.segments[input.itemNo - 1]
      if (!segment) throw new Refusal('QUESTION_NOT_FOUND', 'There is no such question', { httpStatus: 404 })
      const { correct, isOver, feedback } = judgeMoves(segment, input.moves)
      const before = session.answers[input.itemNo]
      if (!before && session.finished_at) {
        throw new Refusal('EXAM_FINISHED', 'This exam was handed in', { httpStatus: 409 })
      }
      if (before || !isOver) {
        const verdict = before ? { ...feedback, correct: before.isCorrect } : feedback
        return { ...verdict, alreadyAnswered: before !== undefined, session: told(session, exam, appLocale) }
      }
      const answers = { ...session.answers, [input.itemNo]: { isCorrect: correct } }
      await database.query('update exam_sessions set answers = $2 where id = $1', [session.id, JSON.stringify(answers)])
      return { ...feedback, alreadyAnswered: false, session: told({ ...session, answers }, exam, appLocale) }
    })
  },

  async finishLessonExam({ sessionId, appLocale = 'EN' }: Localised & { sessionId: string }, context: Context) {
    const { database } = context.region
    return database.transaction(async () => {
      const { session, exam } = await lockSession(context, sessionId, appLocale)
      if (session.finished_at) return told(session, exam, appLocale)
      const score = correctCount(session)
      const [finished] = await database.query<Session>(
        'update exam_sessions set score = $2, finished_at = now() where id = $1 returning *',
        [session.id, score],
      )
      if (score >= exam.passScore) await complete(context, courseIn('en').slug, exam.slug, exam.segments.length - 1)
      return told(finished!, exam, appLocale)
    })
  },
}
