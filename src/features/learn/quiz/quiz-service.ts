import { provider } from '#core/container.ts'
import { intForm, jsonMapsIn, optionalFlag, optionalTextForm, readMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { QuizAttempt } from './quiz-history-view.tsx'
import type { QuizQuestion, QuizQuestionType, QuizResult } from './quiz-question-view.tsx'

export interface QuizQuestionSummary {
  readonly slug: string
  readonly difficulty: string
  readonly category: string
}

export interface TimedQuestion extends QuizQuestion {
  /** 0: there is all the time in the world. */
  readonly timeLimitSeconds: number
}

/** An answer that was begun. */
export interface QuizDraft {
  readonly selectedOptionIds: readonly string[]
  readonly durationMs: number
}

export interface QuizAnswer extends QuizDraft {
  readonly slug: string
}

const quizQuestions = loudGql`query quizQuestions($filter: QuizFilterInput) { quizQuestions(filter: $filter) }`
const quizQuestion = loudGql`query quizQuestion($slug: String!) { quizQuestion(slug: $slug) }`
const quizDraft = gql`query quizDraft($slug: String!) { quizDraft(slug: $slug) }`
const quizAttempts = loudGql`query quizAttempts { quizAttempts }`
const saveQuizDraft = gql`
  mutation saveQuizDraft($slug: String!, $selectedOptionIds: [ID!]!, $durationMs: Int!) {
    saveQuizDraft(slug: $slug, selectedOptionIds: $selectedOptionIds, durationMs: $durationMs) { ok }
  }`
const submitQuiz = loudGql`
  mutation submitQuiz($slug: String!, $selectedOptionIds: [ID!]!, $durationMs: Int!) {
    submitQuiz(slug: $slug, selectedOptionIds: $selectedOptionIds, durationMs: $durationMs)
  }`.changes('quiz-attempts')

const text = (value: unknown) => optionalTextForm(value) ?? ''
const textsIn = (value: unknown) => (Array.isArray(value) ? value.map(text) : [])

export const parseQuizQuestionType = (value: unknown): QuizQuestionType =>
  value === 'multiple' || value === 'boolean' ? value : 'single'

function parseQuestion(value: unknown): TimedQuestion {
  const json = readMap(value, 'question')
  return {
    slug: text(json.slug),
    type: parseQuizQuestionType(json.type),
    difficulty: text(json.difficulty),
    category: text(json.category),
    title: text(json.titleZh),
    stem: text(json.stemZh),
    options: jsonMapsIn(json.options).map(({ id, textZh }) => ({ id: text(id), text: text(textZh) })),
    timeLimitSeconds: intForm(json.timeLimitSeconds),
  }
}

function parseResult(value: unknown): QuizResult {
  const json = readMap(value, 'result')
  return {
    correct: optionalFlag(json.correct, 'correct') ?? false,
    correctOptionIds: textsIn(json.correctOptionIds),
    analysis: optionalTextForm(json.analysisZh),
    durationMs: intForm(json.durationMs),
  }
}

/** Short questions that the server judges. Their texts come in the language of the app. */
export class QuizService {
  constructor(private readonly api: ApiClient) {}

  questions(filter: {
    category?: string
    difficulty?: string
    type?: string
  }): Promise<readonly QuizQuestionSummary[]> {
    return runGraphQlRequest(this.api, quizQuestions, {
      variables: { filter },
      parse: (value) =>
        jsonMapsIn(value).map(({ slug, difficulty, category }) => ({
          slug: text(slug),
          difficulty: text(difficulty),
          category: text(category),
        })),
    })
  }

  question(slug: string): Promise<TimedQuestion> {
    return runGraphQlRequest(this.api, quizQuestion, { variables: { slug }, parse: parseQuestion })
  }

  draft(slug: string): Promise<QuizDraft | undefined> {
    return runGraphQlRequest(this.api, quizDraft, {
      variables: { slug },
      parse: (value) => {
        const [json] = jsonMapsIn([value])
        return json && { selectedOptionIds: textsIn(json.selectedOptionIds), durationMs: intForm(json.durationMs) }
      },
    })
  }

  saveDraft(answer: QuizAnswer): Promise<void> {
    return runGraphQlRequest(this.api, saveQuizDraft, { variables: { ...answer }, parse: () => {} })
  }

  submit(answer: QuizAnswer): Promise<QuizResult> {
    return runGraphQlRequest(this.api, submitQuiz, { variables: { ...answer }, parse: parseResult })
  }

  attempts(): Promise<readonly QuizAttempt[]> {
    return runGraphQlRequest(this.api, quizAttempts, {
      parse: (value) =>
        jsonMapsIn(value).map(({ id, questionSlug, type, correct, durationMs, attemptedAt }) => ({
          id: text(id),
          questionSlug: text(questionSlug),
          type: parseQuizQuestionType(type),
          correct: correct === true,
          durationMs: intForm(durationMs),
          attemptedAt: optionalTextForm(attemptedAt),
        })),
    })
  }
}

export const quizServiceProvider = provider((get) => new QuizService(get(apiClientProvider)))
