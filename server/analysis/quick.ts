import type { EngineAnalysis } from '#core/engine/analysis.ts'
import type { ReplayedGame } from '#core/go/game-replay.ts'
import { type Evaluation, judgeMove, type Look, lossBetween, outlineOf } from './review.ts'

/** Its revision tells the numbers below: positions, first looks, closer looks, visits, swing, mistakes, lines. */
const quickSpec = {
  key: 'quick-v2',
  revision: 'quick-v2-r1-p64-c24-f40-v80-s080-e050-100-200-k12-c3-pv8-t180',
  schemaVersion: 2,
} as const

const mostPositions = 64
const firstLooks = 24
const visits = 80
/** A win rate that moves by so much between two looks hides a mistake. */
const smallestSwing = 0.08
const mostKeyMoves = 12

/**
 * Finds the worst moves of a game with a few looks: some all over the game, then more and more of them where it turned,
 * until the very move is found. A short game is looked at move by move.
 */
export async function reviewQuickly(game: ReplayedGame, look: Look, onProgress: (share: number) => Promise<void>) {
  const { moves, size } = game.record
  const total = moves.length
  const evaluations: Evaluation[] = []
  const count = Math.min(total + 1, mostPositions)
  let looks = 0
  const evaluate = async (position: number) => {
    if (evaluations[position]) return
    evaluations[position] = { analysis: await look(position, visits), visits }
    await onProgress(++looks / count)
  }
  const first = total < mostPositions ? total + 1 : firstLooks
  for (let place = 0; place < first; place++) await evaluate(Math.round((place * total) / Math.max(first - 1, 1)))
  while (looks < count) {
    const [widest] = gapsIn(evaluations).sort((a, b) => Math.abs(b.winrate) - Math.abs(a.winrate))
    if (!widest) break
    await evaluate(Math.floor((widest.from + widest.to) / 2))
  }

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
    intervalSwings: gapsIn(evaluations).map(({ from, to, winrate, score }) => ({
      fromMoveNumber: from,
      toMoveNumber: to,
      winrateSwingBlack: winrate,
      scoreLeadSwingBlack: score,
    })),
    warnings: [],
    moveAssessments: [],
  }
}

/** Where the game turned between two looks with moves in between. */
function gapsIn(evaluations: readonly Evaluation[]) {
  const looked = Object.keys(evaluations).map(Number)
  const at = (position: number): EngineAnalysis => evaluations[position]!.analysis
  return looked.flatMap((to, index) => {
    const from = looked[index - 1]
    if (from === undefined || to - from < 2) return []
    const winrate = (at(to).winrateBlack ?? 0) - (at(from).winrateBlack ?? 0)
    const score = (at(to).scoreLeadBlack ?? 0) - (at(from).scoreLeadBlack ?? 0)
    return Math.abs(winrate) >= smallestSwing ? [{ from, to, winrate, score }] : []
  })
}
