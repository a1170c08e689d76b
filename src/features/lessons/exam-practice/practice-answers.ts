import { jsonMapOrEmpty } from '#core/json.ts'
import { gql } from '#core/net/document.ts'
import type { AnswerPath } from '#core/problems/judge.ts'
import { outbox } from '#features/account/outbox.ts'
import { answerMoves } from './exam-service.ts'

/** What somebody has answered to an exercise of a lesson; without moves the answer was shown to them. */
export interface PracticeAnswer {
  readonly lessonSlug: string
  readonly segmentKey: string
  readonly path: AnswerPath
}

const submitLessonPracticeAnswer = gql`
  mutation submitLessonPracticeAnswer($input: SubmitLessonPracticeAnswerInput!) {
    submitLessonPracticeAnswer(input: $input) {
      correct wrongReason autoReplies { kind color row col }
      practice {
        lessonSlug parentSlug groupSize groupCount answeredCount correctCount completed nextSegmentKey
        items { segmentKey groupNo answered correct attempts }
      }
    }
  }`.changes('course')

/** The server judges each answer again: a lesson's exercises are done when all of them have one there. */
export const practiceAnswersProvider = outbox<PracticeAnswer, boolean>('lesson-practice', {
  operation: submitLessonPracticeAnswer,
  variables: ({ path, ...input }) => ({ input: { ...input, moves: answerMoves(path) } }),
  parse: (value) => jsonMapOrEmpty(jsonMapOrEmpty(value).practice).completed === true,
})
