import { provider } from '#core/container.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import {
  FormatError,
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  optionalFlag,
  optionalInt,
  optionalTextForm,
} from '#core/json.ts'
import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { AnswerFeedback, AnswerPath } from '#core/problems/judge.ts'
import type { LessonContent, LessonSegment } from '../content/lesson.ts'
import { readLessonMedia, readLessonSegment } from '../content/lesson-reader.ts'
import { lessonMediaFields, segmentFragments } from '../data/operations.ts'

export interface LessonExamItem {
  readonly itemNo: number
  readonly answered: boolean
  readonly correct: boolean | undefined
  readonly segment: LessonSegment
}

/** An exam that somebody takes, or has handed in. */
export interface LessonExamSession {
  readonly id: string
  readonly finished: boolean
  readonly passScore: number
  readonly correctCount: number
  readonly score: number | undefined
  readonly passed: boolean | undefined
  readonly items: readonly LessonExamItem[]
  readonly media: LessonContent['media']
}

export interface LessonExam {
  readonly itemCount: number
  readonly passScore: number
  readonly bestScore: number | undefined
  readonly passed: boolean
  /** One was begun and not handed in. */
  readonly hasActiveSession: boolean
}

const sessionFields = `id lessonSlug status passScore correctCount score passed resolvedContentLocale
  items { itemNo answered correct segment { ...SegmentFields } } ${lessonMediaFields}`

const lessonExam = loudGql`query lessonExam($lessonSlug: String!, $appLocale: AppLocale) {
  lessonExam(lessonSlug: $lessonSlug, appLocale: $appLocale) {
    lessonSlug itemCount passScore attempts bestScore passed activeSession { id }
  }
}`
const startLessonExam = loudGql`mutation startLessonExam($lessonSlug: String!, $appLocale: AppLocale) {
  startLessonExam(lessonSlug: $lessonSlug, appLocale: $appLocale) { ${sessionFields} }
} ${segmentFragments}`
const submitLessonExamAnswer = loudGql`
  mutation submitLessonExamAnswer($input: SubmitLessonExamAnswerInput!, $appLocale: AppLocale) {
    submitLessonExamAnswer(input: $input, appLocale: $appLocale) {
      alreadyAnswered correct wrongReason autoReplies { kind color row col } session { ${sessionFields} }
    }
  } ${segmentFragments}`
const finishLessonExam = loudGql`mutation finishLessonExam($sessionId: ID!, $appLocale: AppLocale) {
  finishLessonExam(sessionId: $sessionId, appLocale: $appLocale) { ${sessionFields} }
} ${segmentFragments}`.changes('course')

function readSession(value: unknown): LessonExamSession {
  if (!isJsonMap(value)) throw new FormatError('Invalid exam session')
  return {
    id: optionalTextForm(value.id) ?? '',
    finished: value.status === 'FINISHED',
    passScore: optionalInt(value.passScore, 'passScore') ?? 0,
    correctCount: optionalInt(value.correctCount, 'correctCount') ?? 0,
    score: optionalInt(value.score, 'score'),
    passed: optionalFlag(value.passed, 'passed'),
    items: jsonMapsIn(value.items).map((item, index) => ({
      itemNo: optionalInt(item.itemNo, 'itemNo') ?? index + 1,
      answered: item.answered === true,
      correct: optionalFlag(item.correct, 'correct'),
      segment: readLessonSegment(jsonMapOrEmpty(item.segment)),
    })),
    media: readLessonMedia(value.media),
  }
}

/** What the server made of an answer: exams and exercises have it in the same form. */
export function readAnswerFeedback({ correct, wrongReason, autoReplies }: JsonMap): AnswerFeedback {
  return {
    correct: correct === true,
    wrongReason: optionalTextForm(wrongReason),
    autoReplies: jsonMapsIn(autoReplies).map(
      ({ color, row, col }): RecordMove => ({
        color: `${color}`.toLowerCase() === 'white' ? 'white' : 'black',
        ...(row != null && col != null && { point: { column: intForm(col), row: intForm(row) } }),
      }),
    ),
  }
}

export const answerMoves = (path: AnswerPath) =>
  path.map((point) => ({ row: point?.row ?? null, col: point?.column ?? null, pass: !point }))

const wireOf = (locale: AppUiLocale) => appUiLocales[locale].wireValue

/** Exams are judged by the server alone: the questions come without their answers. */
export class LessonExamService {
  constructor(private readonly api: ApiClient) {}

  exam(lessonSlug: string, locale: AppUiLocale): Promise<LessonExam> {
    return runGraphQlRequest(this.api, lessonExam, {
      variables: { lessonSlug, appLocale: wireOf(locale) },
      parse: (value) => {
        if (!isJsonMap(value)) throw new FormatError('This lesson is no exam')
        return {
          itemCount: optionalInt(value.itemCount, 'itemCount') ?? 0,
          passScore: optionalInt(value.passScore, 'passScore') ?? 0,
          bestScore: optionalInt(value.bestScore, 'bestScore'),
          passed: value.passed === true,
          hasActiveSession: isJsonMap(value.activeSession),
        }
      },
    })
  }

  /** The exam that runs, or a new one. */
  start(lessonSlug: string, locale: AppUiLocale): Promise<LessonExamSession> {
    const variables = { lessonSlug, appLocale: wireOf(locale) }
    return runGraphQlRequest(this.api, startLessonExam, { variables, parse: readSession })
  }

  submit(sessionId: string, itemNo: number, path: AnswerPath, locale: AppUiLocale) {
    const variables = { input: { sessionId, itemNo, moves: answerMoves(path) }, appLocale: wireOf(locale) }
    return runGraphQlRequest(this.api, submitLessonExamAnswer, {
      variables,
      parse: (value) => {
        if (!isJsonMap(value)) throw new FormatError('Invalid exam answer')
        return { feedback: readAnswerFeedback(value), session: readSession(value.session) }
      },
    })
  }

  handIn(sessionId: string, locale: AppUiLocale): Promise<LessonExamSession> {
    const variables = { sessionId, appLocale: wireOf(locale) }
    return runGraphQlRequest(this.api, finishLessonExam, { variables, parse: readSession })
  }
}

export const lessonExamServiceProvider = provider((get) => new LessonExamService(get(apiClientProvider)))
