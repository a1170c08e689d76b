import { FormatError, isJsonMap, jsonMapOrEmpty, jsonMapsIn, textForm } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { AnswerPath } from '#core/problems/judge.ts'
import { outbox } from '#features/account/outbox.ts'
import { answerMoves } from './exam-service.ts'

/** What somebody has answered to an exercise of a lesson; without moves the answer was shown to them. */
export interface PracticeAnswer {
  readonly lessonSlug: string
  readonly segmentKey: string
  readonly path: AnswerPath
}

/** Whether the last answer to each exercise was right, by its key; what has no answer is not there. */
export type PracticeVerdicts = ReadonlyMap<string, boolean>

const practiceFields = `lessonSlug parentSlug groupSize groupCount answeredCount correctCount completed nextSegmentKey
  items { segmentKey groupNo answered correct attempts }`

const lessonPractice = loudGql`
  query lessonPractice($lessonSlug: String!) { lessonPractice(lessonSlug: $lessonSlug) { ${practiceFields} } }`
const submitLessonPracticeAnswer = gql`
  mutation submitLessonPracticeAnswer($input: SubmitLessonPracticeAnswerInput!) {
    submitLessonPracticeAnswer(input: $input) {
      correct wrongReason autoReplies { kind color row col } practice { ${practiceFields} }
    }
  }`.changes('course')

function readVerdicts(value: unknown): PracticeVerdicts {
  if (!isJsonMap(value)) throw new FormatError('This lesson has no exercises')
  const answered = jsonMapsIn(value.items).filter((item) => item.answered === true)
  return new Map(answered.map(({ segmentKey, correct }) => [textForm(segmentKey), correct === true]))
}

/** What the server has heard, from whichever device. */
export const askVerdicts = (api: ApiClient, lessonSlug: string): Promise<PracticeVerdicts> =>
  runGraphQlRequest(api, lessonPractice, { variables: { lessonSlug }, parse: readVerdicts })

/** The server judges each answer again: a lesson's exercises are done when all of them have one there. */
export const practiceAnswersProvider = outbox<PracticeAnswer, PracticeVerdicts>('lesson-practice', {
  operation: submitLessonPracticeAnswer,
  variables: ({ path, ...input }) => ({ input: { ...input, moves: answerMoves(path) } }),
  parse: (value) => readVerdicts(jsonMapOrEmpty(value).practice),
})
