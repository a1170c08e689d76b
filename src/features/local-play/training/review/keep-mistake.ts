import type { Get } from '#core/container.ts'
import { bestPointOf, type JudgedMove, knownAnswers } from '#core/engine/judged-move.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { type MistakeItem, mergeMistakeItems, newMistakeItem } from '../data/mistake-book.ts'
import { trainingStoresProvider } from '../data/training-store.ts'

/** A mistake as it is practised; nothing where there is no better stone to find. */
export function mistakeItemOf(
  { size, rules, komi, firstStones, moves }: GameRecord,
  move: JudgedMove,
): MistakeItem | undefined {
  const { moveNumber, color, point, candidates, before, winrateLoss } = move
  const best = bestPointOf(move)
  if (!point || !best) return undefined
  return newMistakeItem({
    ...{ size, rules, komi, color },
    handicap: firstStones.length,
    ...(firstStones.length > 0 && { handicapStones: firstStones.map(({ column, row }) => ({ column, row })) }),
    number: moveNumber,
    moves: moves.slice(0, moveNumber - 1).map(({ point }) => point),
    actual: point,
    best,
    bestLine: candidates[0]!.points,
    candidates: knownAnswers(candidates),
    beforeWinRateBlack: before.winrateBlack ?? 0.5,
    beforeLeadBlack: before.scoreLeadBlack,
    actualLoss: winrateLoss,
    createdMs: Date.now(),
  })
}

/** Puts a mistake into the player's book, to be met again. */
export async function keepMistake(get: Get, userId: string, record: GameRecord, move: JudgedMove) {
  const item = mistakeItemOf(record, move)
  if (item)
    await get(trainingStoresProvider)
      .of(userId)
      .changeMistakes((book) => mergeMistakeItems(book, [item]))
}
