import type { Get } from '#core/container.ts'
import { bestPointOf, type JudgedMove, knownAnswers, missedPointOf } from '#core/engine/judged-move.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import type { MistakeKeeper } from '#features/review/save-problem.ts'
import { type MistakeItem, mergeMistakeItems, newMistakeItem } from '../data/mistake-book.ts'
import { trainingStoresProvider } from '../data/training-store.ts'
import { trainingTexts } from '../texts.ts'

/** There was a better stone to find than the one that was played. */
export const canBePractised = (move: JudgedMove): boolean =>
  move.point !== undefined && missedPointOf(move) !== undefined

/** A mistake as it is practised. */
export function mistakeItemOf({ size, rules, komi, firstStones, moves }: GameRecord, move: JudgedMove): MistakeItem {
  const { moveNumber, color, point, candidates, before, winrateLoss } = move
  return newMistakeItem({
    ...{ size, rules, komi, color },
    handicap: firstStones.length,
    ...(firstStones.length > 0 && { handicapStones: firstStones.map(({ column, row }) => ({ column, row })) }),
    number: moveNumber,
    moves: moves.slice(0, moveNumber - 1).map(({ point }) => point),
    actual: point!,
    best: bestPointOf(move)!,
    bestLine: candidates[0]!.points,
    candidates: knownAnswers(candidates),
    beforeWinRateBlack: before.winrateBlack ?? 0.5,
    beforeLeadBlack: before.scoreLeadBlack,
    actualLoss: winrateLoss,
    createdMs: Date.now(),
  })
}

/** The player's mistakes in games on this device. */
export const mistakePractice = (get: Get, userId: string): MistakeKeeper => ({
  takes: canBePractised,
  keep: ({ game, move }) => {
    const item = mistakeItemOf(game.record, move)
    return get(trainingStoresProvider)
      .of(userId)
      .changeMistakes((book) => mergeMistakeItems(book, [item]))
  },
  said: trainingTexts.keptForPractice,
  place: '/ai/training',
})
