import type { Get } from '#core/container.ts'
import { writeMistakeProblemSgf } from '#core/go/sgf-writer.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import { jsonMapOrEmpty, readText } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { ReviewKeyMove } from './analysis.ts'
import type { ReviewedGame } from './reviewed-game.ts'

/** A mistake that the player wants to meet again. */
interface KeptMistake {
  readonly game: ReviewedGame
  readonly move: ReviewKeyMove
  /** The server's name for the analysis that found it. */
  readonly analysisId: string | undefined
  readonly texts: AppLocalizations
}

/** Takes mistakes, for the player to meet them again. */
export interface MistakeKeeper {
  /** Whether there is something to find in the position. */
  readonly takes: (move: ReviewKeyMove) => boolean
  readonly keep: (mistake: KeptMistake) => Promise<unknown>
  /** Names the place where they wait. */
  readonly said: Sayable
  /** Its address. */
  readonly place: string
}

const save = loudGql`mutation saveGameReviewProblem($input: SaveGameReviewProblemInput!) {
  saveGameReviewProblem(input: $input) { problemId alreadyProcessed reviewGeneration }
}`.changes('review-problems', 'review-stats')

/** The problems that the player has got wrong. */
export const problemReview = (get: Get): MistakeKeeper => ({
  // A problem is solved with a stone.
  takes: ({ candidates }) => candidates.some(({ points: [point] }) => point),
  keep: (mistake) => saveAsProblem(get, mistake),
  said: 'savedToProblemReview',
  place: '/review/queue',
})

/** Has the server make a problem of the position before a mistake. */
function saveAsProblem(get: Get, { game, move, analysisId, texts }: KeptMistake): Promise<string> {
  const { id, record, positions } = game
  const { moveNumber } = move
  const title = texts.gameReviewProblemAtMoveX(moveNumber)
  const { sgf, focusRegion } = writeMistakeProblemSgf({
    stones: positions[moveNumber - 1]!.stones,
    size: record.size,
    rules: record.rules,
    mistake: move,
    comments: { root: title, firstLine: texts.aiLine, badMove: texts.gameMistake },
  })
  const { top, left, bottom, right } = focusRegion
  const input = {
    idempotencyKey: newIdempotencyKey(),
    gameRecordId: id,
    moveNumber,
    sourceHash: record.sourceDigest,
    ...(analysisId !== undefined && { analysisId }),
    problemSgf: sgf,
    title,
    prompt: texts.playTheBestVariationRecommendedBy,
    focusRegion: { top, left, bottom, right },
  }
  return runGraphQlRequest(get(apiClientProvider), save, {
    variables: { input },
    parse: (value) => readText(jsonMapOrEmpty(value).problemId, 'problemId'),
  })
}
