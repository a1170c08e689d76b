import { draw, gamesOf } from './board.ts'
import { listen } from './listen.ts'
import { speakerNames } from './source.ts'

// Plays games of a player against the coach, and prints what each of the four would say: hear.ts RANK COUNT SEED SIZE
const [rank = '20k', count = '3', seed = '1', size = '9'] = process.argv.slice(2)

let said = 0
for await (const { game, remarks } of listen(
  gamesOf(rank, Number(count), Number(seed), Number(size)),
  rank,
  speakerNames,
)) {
  const first = remarks.find((remark) => remark)
  if (!first) continue
  console.log(`\n${++said}. Move ${game.moves.length}`)
  console.log(draw(game.board, game.moves, first.stones))
  for (const [index, coach] of speakerNames.entries()) console.log(`${coach.padEnd(6)} ${remarks[index]?.text ?? '–'}`)
}
process.exit(0)
