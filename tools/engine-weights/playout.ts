import { URGENT, UrgentMoves } from '#engine/playout.ts'
import { BLACK, PASS, STEPS } from '#engine/points.ts'
import { canonical, swapColours } from '#engine/surroundings.ts'
import { Choices } from './choices.ts'
import { packHundredths, packIntegers } from './pack.ts'
import { sensibleMoves } from './prior.ts'
import { type GameRecord, replay } from './records.ts'

const NEAR = 1 << 16
const URGENT_TRAIT = 1 << 17

/** Learns quick moves from what surrounds a point. Gives the part `playout` of a weights file. */
export function learnPlayout(records: readonly GameRecord[]) {
  const choices = new Choices()
  const urgent = new UrgentMoves()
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
  return {
    surroundings: packIntegers(surroundings),
    far: packHundredths(surroundings.map((shape) => choices.weight(shape))),
    near: packHundredths(surroundings.map((shape) => choices.weight(NEAR + shape))),
    urgent: packHundredths(URGENT.map((_, kind) => choices.weight(URGENT_TRAIT + kind))),
  }
}
