import { readFileSync } from 'node:fs'
import { ulid } from '#core/ids.ts'
import { contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import { onceLately } from '../commands.ts'
import { type Context, known } from '../context.ts'
import { localeOf } from '../languages.ts'
import { Refusal } from '../refusal.ts'

type ContentText = Readonly<Record<'zh-CN' | 'en', string>>

interface Question {
  readonly id: string
  readonly slug: string
  readonly type: 'single' | 'multiple' | 'boolean'
  readonly category: ContentText
  readonly difficulty: ContentText
  readonly titleZh: ContentText
  readonly stemZh: ContentText
  readonly options: readonly { readonly id: string; readonly textZh: ContentText }[]
  /** 0: there is all the time in the world. */
  readonly timeLimitSeconds: number
  readonly correctOptionIds: readonly string[]
  readonly analysisZh: ContentText
}

const questions: readonly Question[] = JSON.parse(
  readFileSync(new URL('../../content/lessons/quiz.json', import.meta.url), 'utf8'),
)

/** What the device measured may be a little late. */
const grace = 1500
const mostShown = 1000

const languageOf = ({ client }: Context) => courseContentLocales[contentLocaleOf(localeOf(client.languages))].tag

/** The question by its name in any language, or by that under which its answers are kept. */
function questionNamed(name: string): Question {
  const question = questions.find((each) => [each.slug, nameIn(each, 'en'), nameIn(each, 'zh-CN')].includes(name))
  if (!question) throw new Refusal('QUIZ_NOT_FOUND', 'There is no such question', { httpStatus: 404 })
  return question
}

/** Players read it in their history, and the app puts questions in the order of their names. */
const nameIn = ({ slug, titleZh }: Question, language: keyof ContentText) =>
  `${slug.replace('quiz-', '')} · ${titleZh[language]}`

const summaryIn = (question: Question, language: keyof ContentText) => ({
  id: question.id,
  slug: nameIn(question, language),
  type: question.type,
  category: question.category[language],
  difficulty: question.difficulty[language],
  titleZh: question.titleZh[language],
})

interface Answer {
  readonly slug: string
  readonly selectedOptionIds: readonly string[]
  readonly durationMs: number
}

/** Options that the question has, each once. */
const chosenOf = ({ options }: Question, { selectedOptionIds }: Answer) =>
  options.map(({ id }) => id).filter((id) => selectedOptionIds.includes(id))

const durationOf = ({ durationMs }: Answer) => Math.max(0, durationMs)

interface Attempt {
  readonly id: string
  readonly question: string
  readonly chosen: readonly string[]
  readonly is_correct: boolean
  readonly duration_ms: number
  readonly attempted_at: Date
}

interface Filter {
  readonly category?: string | null
  readonly difficulty?: string | null
  readonly type?: string | null
}

export const queries = {
  quizQuestions({ filter }: { filter?: Filter }, context: Context) {
    const language = languageOf(context)
    const isWanted = (question: ReturnType<typeof summaryIn>) =>
      (['category', 'difficulty', 'type'] as const).every((by) => !filter?.[by] || question[by] === filter[by])
    return questions.map((question) => summaryIn(question, language)).filter(isWanted)
  },

  quizQuestion({ slug }: { slug: string }, context: Context) {
    const language = languageOf(context)
    const question = questionNamed(slug)
    return {
      ...summaryIn(question, language),
      stemZh: question.stemZh[language],
      options: question.options.map(({ id, textZh }) => ({ id, textZh: textZh[language] })),
      timeLimitSeconds: question.timeLimitSeconds,
    }
  },

  async quizDraft({ slug }: { slug: string }, context: Context) {
    const [draft] = await context.region.database.query<{ chosen: string[]; duration_ms: number; updated_at: Date }>(
      'select chosen, duration_ms, updated_at from quiz_drafts where player_id = $1 and question = $2',
      [known(context).id, questionNamed(slug).slug],
    )
    return draft && { selectedOptionIds: draft.chosen, durationMs: draft.duration_ms, updatedAt: draft.updated_at }
  },

  async quizAttempts(_: unknown, context: Context) {
    const attempts = await context.region.database.query<Attempt>(
      'select * from quiz_attempts where player_id = $1 order by id desc limit $2',
      [known(context).id, mostShown],
    )
    return attempts.flatMap((attempt) => {
      const question = questions.find(({ slug }) => slug === attempt.question)
      if (!question) return []
      return {
        id: attempt.id,
        questionSlug: nameIn(question, languageOf(context)),
        type: question.type,
        correct: attempt.is_correct,
        durationMs: attempt.duration_ms,
        attemptedAt: attempt.attempted_at,
        selectedOptionIds: attempt.chosen,
        correctOptionIds: question.correctOptionIds,
      }
    })
  },
}

export const mutations = {
  async saveQuizDraft(draft: Answer, context: Context) {
    const question = questionNamed(draft.slug)
    await context.region.database.query(
      `insert into quiz_drafts (player_id, question, chosen, duration_ms) values ($1, $2, $3, $4)
       on conflict (player_id, question) do update
       set chosen = excluded.chosen, duration_ms = excluded.duration_ms, updated_at = now()`,
      [known(context).id, question.slug, chosenOf(question, draft), durationOf(draft)],
    )
    return { ok: true }
  },

  async submitQuiz(answer: Answer, context: Context) {
    const { region } = context
    const { database } = region
    const { id: playerId } = known(context)
    const question = questionNamed(answer.slug)
    const { correctOptionIds, analysisZh, timeLimitSeconds } = question
    const chosen = chosenOf(question, answer)
    const durationMs = durationOf(answer)
    const isInTime = timeLimitSeconds === 0 || durationMs <= timeLimitSeconds * 1000 + grace
    const correct =
      isInTime && chosen.length === correctOptionIds.length && chosen.every((id) => correctOptionIds.includes(id))
    // Nobody takes as many milliseconds for two answers.
    await onceLately(region, playerId, ['submitQuiz', question.slug, chosen, durationMs], async () => {
      await database.query('delete from quiz_drafts where player_id = $1 and question = $2', [playerId, question.slug])
      await database.query(
        `insert into quiz_attempts (id, player_id, question, chosen, is_correct, duration_ms)
         values ($1, $2, $3, $4, $5, $6)`,
        [ulid(), playerId, question.slug, chosen, correct, durationMs],
      )
      return null
    })
    return { correct, correctOptionIds, analysisZh: analysisZh[languageOf(context)], durationMs }
  },
}
