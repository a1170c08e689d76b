import { appendFileSync, readFileSync } from 'node:fs'
import { FirstSight } from '#engine/first-sight.ts'
import { Game } from '#engine/game.ts'
import { Network } from '#engine/network/network.ts'
import { BLACK, PASS, WHITE } from '#engine/points.ts'
import { Random } from '#engine/random.ts'
import { RULES } from '#engine/rules.ts'
import { readWeights } from '#engine/weights.ts'
import { nameOf } from './tree.ts'

// Plays games on 19 lines between players who know shapes but do not read: they are full of fights that somebody should
// have seen. One game on each line: own-games.ts OUTPUT COUNT SEED
const [output, count, seed] = process.argv.slice(2) as string[]
const LONGEST = 260
const folder = new URL('../../content/engine/', import.meta.url)
const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8'))
const { networks } = await readWeights(readFileSync(new URL(grades.at(-1).file, folder)))
const network = await Network.create(networks.at(-1)!)
const player = new FirstSight(network, network, 1, { clarity: 1, floor: 0.1 }, new Random(Number(seed)))

for (let number = 0; number < Number(count); number++) {
  const game = new Game(19, 7.5, RULES.chinese!)
  for (let turn = 0; turn < LONGEST; turn++) {
    const colour = turn % 2 === 0 ? BLACK : WHITE
    const point = player.choose(game, colour)
    if (point === PASS && game.lastMove?.point === PASS) break
    game.play(point, colour)
  }
  const moves = game.moves.map(({ colour, point }) => `;${'.BW'[colour]}[${point === PASS ? '' : nameOf(point)}]`)
  appendFileSync(output!, `(;GM[1]SZ[19]${moves.join('')})\n`)
}
