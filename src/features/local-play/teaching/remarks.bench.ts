import type { Figures } from '../../../../tools/figure.ts'
import { draw, gamesOf } from '../../../../tools/speech/board.ts'
import { listen } from '../../../../tools/speech/listen.ts'
import { speakerNames } from '../../../../tools/speech/source.ts'
import { TruthTeller } from '../../../../tools/speech/truth.ts'

/** Games of players whom coaches meet. Another seed, and they are others: nobody shall write lines for these. */
const tables = [
  { rank: '25k', size: 9, games: 6 },
  { rank: '20k', size: 9, games: 8 },
  { rank: '16k', size: 9, games: 6 },
  { rank: '12k', size: 9, games: 6 },
  { rank: '18k', size: 13, games: 2 },
]

/** Of all that coaches say in games, the share that a much longer look contradicts. */
async function untrueRemarks() {
  const seed = Number(process.env.SEED ?? Date.now() % 100_000)
  const judge = await TruthTeller.load()
  let said = 0
  let untrue = 0
  for (const [index, { rank, size, games }] of tables.entries()) {
    const coach = speakerNames[index % speakerNames.length]!
    for await (const { game, remarks } of listen(gamesOf(rank, games, seed + index, size), rank, [coach])) {
      const [remark] = remarks
      if (!remark) continue
      said++
      const claims = await judge.findUntrue(game, remark)
      if (claims.length === 0) continue
      untrue++
      console.log(`  ${rank}, move ${game.moves.length}, ${remark.rule ?? remark.key}: ${remark.text} (no ${claims})`)
      if (process.env.DRAW) console.log(draw(game.board, game.moves, remark.stones))
    }
  }
  return { value: (100 * untrue) / said, unit: `% of ${said}` }
}

export const figures: Figures = { 'coach.untrue': untrueRemarks }
