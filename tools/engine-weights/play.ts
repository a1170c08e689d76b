/**
 * Lets the engine play against itself, for boards of which there are no records:
 * `node --import tsx tools/engine-weights/play.ts SIZE GAMES PLAYOUTS SEED`
 */
import { appendFileSync, readFileSync } from 'node:fs'
import { Game } from '#engine/game.ts'
import { BLACK, columnOf, PASS, rowOf, WHITE } from '#engine/points.ts'
import { Random } from '#engine/random.ts'
import { RULES } from '#engine/rules.ts'
import { Search } from '#engine/search.ts'
import { readWeights } from '#engine/weights.ts'

const [size, games, playouts, seed] = process.argv.slice(2).map(Number) as [number, number, number, number]
const search = new Search(await readWeights(readFileSync('content/engine/ELO7741.txt.gz')))
const random = new Random(seed)
const letter = (index: number) => String.fromCharCode(97 + index)

for (let count = 0; count < games; count++) {
  const game = new Game(size, 7, RULES.chinese!)
  const varied = random.below(size)
  let text = `(;GM[1]SZ[${size}]KM[7]`
  for (let colour = BLACK; game.moves.length < 2 * size * size; colour = BLACK + WHITE - colour) {
    search.start(game, colour, random.below(2 ** 31))
    while (search.playouts < playouts) search.playOnce()
    if (game.moves.length > 3 * size && search.isSettled()) break
    // The first moves are drawn by their visits, so that games differ.
    const { tree } = search
    const ranked = tree.ranked(0)
    const drawn = game.moves.length < varied ? random.below(playouts - 1) : 0
    let passed = 0
    const chosen = ranked.find((node) => {
      passed += tree.visits[node]!
      return passed > drawn
    })
    const point = tree.move[chosen ?? ranked[0]!]!
    if (point === PASS) break
    game.play(point, colour)
    text += `;${colour === BLACK ? 'B' : 'W'}[${letter(columnOf(point))}${letter(rowOf(point))}]`
  }
  appendFileSync('tools/engine-weights/own-games.sgf', `${text})\n`)
}
