import { readFileSync } from 'node:fs'
import { Board } from '#engine/board.ts'
import { Network } from '#engine/network/network.ts'
import type { Puzzle } from '#engine/solving/puzzle.ts'
import { readWeights } from '#engine/weights.ts'

const folder = new URL('../../content/engine/', import.meta.url)
const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8'))
const { networks } = await readWeights(readFileSync(new URL(grades.at(-1).file, folder)))
const network = await Network.create(networks.at(-1)!)

/** The moves that come to a good player's mind at first sight, with their chances, the likeliest first. */
export function firstThoughts({ size, stones, mover }: Puzzle): { move: number; chance: number }[] {
  const board = new Board(size)
  for (const [point, colour] of stones) board.play(point, colour)
  board.pass()
  network.look(board, mover, [])
  const moves = Array.from(board.empty.subarray(0, board.emptyCount))
  const weights = moves.map((move) => Math.exp(network.appeal[move]!))
  const sum = weights.reduce((total, weight) => total + weight, 0)
  return moves.map((move, index) => ({ move, chance: weights[index]! / sum })).sort((a, b) => b.chance - a.chance)
}
