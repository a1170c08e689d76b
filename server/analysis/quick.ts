import type { ReplayedGame } from '#core/go/game-replay.ts'
import { type Evaluation, judgeMove, type Look, lossBetween, outlineOf } from './review.ts'
import { listTurns, lookForTurns } from './turns.ts'

/** Its revision tells the numbers below: positions, first looks, closer looks, visits, swing, mistakes, lines. */
const quickSpec = {
  key: 'quick-v2',
  revision: 'quick-v2-r1-p64-c24-f40-v80-s080-e050-100-200-k12-c3-pv8-t180',
  schemaVersion: 2,
} as const

const mostPositions = 64
const visits = 80
const mostKeyMoves = 12

/** Finds the worst moves of a game with a few looks. */
export async function reviewQuickly(game: ReplayedGame, look: Look, onProgress: (share: number) => Promise<void>) {
  const { moves, size } = game.record
  const evaluations: Evaluation[] = []
  const count = Math.min(moves.length + 1, mostPositions)
  let looks = 0
  await lookForTurns(evaluations, moves.length, count, async (position) => {
    evaluations[position] = { analysis: await look(position, visits), visits }
    await onProgress(++looks / count)
  })
  const keyMoves = moves
    .flatMap((move, index) => {
      const [before, after] = [evaluations[index], evaluations[index + 1]]
      const loss = before && after && lossBetween(move.color, before, after)
      return loss?.severity ? [{ moveNumber: index + 1, move, loss }] : []
    })
    .sort((a, b) => (b.loss.winrate ?? 0) - (a.loss.winrate ?? 0))
    .slice(0, mostKeyMoves)
    .sort((a, b) => a.moveNumber - b.moveNumber)
    .map(({ moveNumber, move, loss }) => judgeMove(moveNumber, move, loss, size, game.positions, evaluations))
  return {
    ...outlineOf(game.record, evaluations, keyMoves, quickSpec),
    intervalSwings: listTurns(evaluations),
    warnings: [],
    moveAssessments: [],
  }
}
