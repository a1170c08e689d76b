import { newIdempotencyKey } from '#core/ids.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  type AiHelp,
  aiAnswerFields,
  aiStatusFields,
  parseAiHelpAnswer,
  parseAiHelpStatus,
} from '#features/problems/ai-solve/ai-help.ts'
import { answerPathInput } from '#features/problems/player/wrong-problem.ts'
import type { LessonContent, LessonSegment } from '../content/lesson.ts'

const lessonPuzzleAiSolveStatus = gql`
  query lessonPuzzleAiSolveStatus(
    $lessonSlug: String!, $lessonRevision: Int!, $segmentKey: String!, $appLocale: AppLocale!
  ) {
    lessonPuzzleAiSolveStatus(
      lessonSlug: $lessonSlug, lessonRevision: $lessonRevision, segmentKey: $segmentKey, appLocale: $appLocale
    ) { ${aiStatusFields} }
  }`
const analyzeLessonPuzzleWithAi = loudGql`
  mutation analyzeLessonPuzzleWithAi($input: AnalyzeLessonPuzzleWithAiInput!) {
    analyzeLessonPuzzleWithAi(input: $input) { ${aiAnswerFields} }
  }`

/** The server's engine looks at puzzles that are answered with moves. */
export function lessonAiHelp(api: ApiClient, lesson: LessonContent, step: LessonSegment): AiHelp | undefined {
  const { slug, revision, resolvedContentLocale } = lesson
  const isPuzzle = step.board && step.question && step.question.choices.length === 0
  if (!isPuzzle || revision < 1 || !resolvedContentLocale) return undefined
  const puzzle = {
    lessonSlug: slug,
    lessonRevision: revision,
    segmentKey: step.id,
    appLocale: resolvedContentLocale,
  }
  return {
    status: () => runGraphQlRequest(api, lessonPuzzleAiSolveStatus, { variables: puzzle, parse: parseAiHelpStatus }),
    analyze: (moves, confirmUnlock) => {
      const input = { ...puzzle, requestId: newIdempotencyKey(), moves: answerPathInput(moves), confirmUnlock }
      return runGraphQlRequest(api, analyzeLessonPuzzleWithAi, { variables: { input }, parse: parseAiHelpAnswer })
    },
  }
}
