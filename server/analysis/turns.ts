import type { EngineAnalysis } from '#core/engine/analysis.ts'

interface Look {
  readonly analysis: EngineAnalysis
}

const firstLooks = 24
/** A win rate that moves by so much between two looks hides a mistake. */
const smallestSwing = 0.08

/**
 * Looks at some positions all over a game, then at more and more of them where it turned, until the very move is found or
 * `most` were looked at. A short game is looked at move by move. `evaluate` puts what it finds into `found`.
 */
export async function lookForTurns(
  found: readonly Look[],
  moveCount: number,
  most: number,
  evaluate: (position: number) => Promise<void>,
): Promise<void> {
  let looks = 0
  const look = async (position: number) => {
    if (found[position]) return
    await evaluate(position)
    looks++
  }
  const first = moveCount < most ? moveCount + 1 : firstLooks
  for (let place = 0; place < first; place++) await look(Math.round((place * moveCount) / Math.max(first - 1, 1)))
  while (looks < most) {
    const [widest] = listTurns(found).sort((a, b) => Math.abs(b.winrateSwingBlack) - Math.abs(a.winrateSwingBlack))
    if (!widest) break
    await look(Math.floor((widest.fromMoveNumber + widest.toMoveNumber) / 2))
  }
}

/** Where the game turned between two looks with moves in between. */
export function listTurns(found: readonly Look[]) {
  const looked = Object.keys(found).map(Number)
  const at = (position: number): EngineAnalysis => found[position]!.analysis
  return looked.flatMap((to, index) => {
    const from = looked[index - 1]
    if (from === undefined || to - from < 2) return []
    const winrate = (at(to).winrateBlack ?? 0) - (at(from).winrateBlack ?? 0)
    const score = (at(to).scoreLeadBlack ?? 0) - (at(from).scoreLeadBlack ?? 0)
    return Math.abs(winrate) >= smallestSwing
      ? [{ fromMoveNumber: from, toMoveNumber: to, winrateSwingBlack: winrate, scoreLeadSwingBlack: score }]
      : []
  })
}
