/**
 * Learns the quick moves of playouts from what surrounds a point, and writes them to playout.json:
 * `node --import tsx tools/engine-weights/playout.ts`
 */
import { writeFileSync } from 'node:fs'
import type { Board } from '#engine/board.ts'
import { URGENT, UrgentMoves } from '#engine/playout.ts'
import { BLACK, PASS, STEPS } from '#engine/points.ts'
import { canonical, EYES, swapColours } from '#engine/surroundings.ts'
import { Choices } from './choices.ts'
import { readCollection, readRecords, replay } from './records.ts'

const NEAR = 1 << 16
const URGENT_TRAIT = 1 << 17

const sensibleMoves = (board: Board, colour: number): number[] =>
  Array.from(board.empty.subarray(0, board.emptyCount)).filter(
    (point) => !(EYES[board.around[point]!]! & colour) && board.isLegal(point, colour),
  )

const packIntegers = (numbers: readonly number[]): string =>
  Buffer.from(Int32Array.from(numbers).buffer).toString('base64')

const packHundredths = (numbers: readonly number[]): string =>
  Buffer.from(Int16Array.from(numbers, (number) => Math.round(number * 100)).buffer).toString('base64')

const choices = new Choices()
const urgent = new UrgentMoves()
const records = [
  ...readRecords('src/core/go/fixtures/records'),
  ...readCollection('tools/engine-weights/own-games.sgf'),
]
for (const record of records) {
  replay(record, ({ board, moves }, { colour, point }) => {
    const last = moves.at(-1)?.point ?? PASS
    urgent.look(board, colour, last, moves.at(-2)?.point ?? PASS)
    const near = last === PASS ? [] : Array.from(STEPS, (step) => last + step)
    const points = sensibleMoves(board, colour)
    const options = points.map((option) => {
      const around = board.around[option]!
      const shape = canonical(colour === BLACK ? around : swapColours(around))
      const at = urgent.points.subarray(0, urgent.count).indexOf(option)
      if (at >= 0) return [URGENT_TRAIT + urgent.kinds[at]!]
      return [near.includes(option) ? NEAR + shape : shape]
    })
    if (points.includes(point)) choices.add(options, points.indexOf(point))
  })
}
choices.learn(8, 0.2, 0.002)

const surroundings = [...new Set(choices.traits.filter((trait) => trait < URGENT_TRAIT).map((trait) => trait % NEAR))]
surroundings.sort((a, b) => a - b)
const playout = {
  surroundings: packIntegers(surroundings),
  far: packHundredths(surroundings.map((shape) => choices.weight(shape))),
  near: packHundredths(surroundings.map((shape) => choices.weight(NEAR + shape))),
  urgent: packHundredths(URGENT.map((_, kind) => choices.weight(URGENT_TRAIT + kind))),
}
writeFileSync('tools/engine-weights/playout.json', `${JSON.stringify(playout, null, 2)}\n`)
