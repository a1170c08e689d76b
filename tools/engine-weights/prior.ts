import type { Board } from '#engine/board.ts'
import { PASS } from '#engine/points.ts'
import { distanceBetween, NOWHERE } from '#engine/prior.ts'
import { Shapes } from '#engine/shapes.ts'
import { EYES } from '#engine/surroundings.ts'
import { TACTICS, Tactics } from '#engine/tactics.ts'
import { Choices } from './choices.ts'
import { packHundredths, packIntegers } from './pack.ts'
import { type GameRecord, replay } from './records.ts'

/** Shapes that good players chose at least so often are worth a weight, and small ones that they keep leaving alone. */
const CHOSEN = 2
const SEEN = 60

/** Traits that are no shapes get numbers outside of those of the shapes' keys. */
const OTHER = 2 ** 32
const tacticTrait = (tactic: number) => OTHER + tactic
const nearTrait = (distance: number) => OTHER + 100 + distance
const nearBeforeTrait = (distance: number) => OTHER + 200 + distance

/** Learns which moves good players choose. Gives the part `prior` of a weights file. */
export function learnPrior(records: readonly GameRecord[]) {
  const seen = new Map<number, number>()
  const chosen = new Map<number, number>()
  const count = (counts: Map<number, number>, key: number) => counts.set(key, (counts.get(key) ?? 0) + 1)
  eachChoice(records, (options, choice) => {
    options.forEach((traits, index) => {
      for (const trait of traits) {
        count(seen, trait)
        if (index === choice) count(chosen, trait)
      }
    })
  })
  const knows = (trait: number) =>
    trait >= OTHER || (chosen.get(trait) ?? 0) >= CHOSEN || (seen.get(trait) ?? 0) >= SEEN

  const choices = new Choices()
  eachChoice(records, (options, choice) => choices.add(options, choice, knows))
  choices.learn(20, 0.2, 0.0005)

  const keys = choices.traits.filter((trait) => trait < OTHER).sort((a, b) => a - b)
  const weights = (length: number, trait: (index: number) => number) =>
    packHundredths(Array.from({ length }, (_, index) => choices.weight(trait(index))))
  return {
    shapeKeys: packIntegers(keys),
    shapeValues: packHundredths(keys.map((key) => choices.weight(key))),
    tactics: weights(TACTICS.length, tacticTrait),
    near: weights(NOWHERE + 1, nearTrait),
    nearBefore: weights(NOWHERE + 1, nearBeforeTrait),
  }
}

function eachChoice(records: readonly GameRecord[], show: (options: number[][], chosen: number) => void): void {
  const shapes = new Shapes()
  const tactics = new Tactics()
  for (const record of records) {
    replay(record, ({ board, moves }, { colour, point }) => {
      shapes.look(board, colour)
      tactics.look(board, colour)
      const last = moves.at(-1)?.point ?? PASS
      const before = moves.at(-2)?.point ?? PASS
      const points = sensibleMoves(board, colour)
      const options = points.map((option) => {
        const traits = [nearTrait(distanceBetween(option, last)), nearBeforeTrait(distanceBetween(option, before))]
        TACTICS.forEach((_, index) => {
          if ((tactics.flags[option]! >> index) & 1) traits.push(tacticTrait(index))
        })
        shapes.visit(option, (key) => traits.push(key) > 0)
        return traits
      })
      if (points.includes(point)) show(options, points.indexOf(point))
    })
  }
}

export const sensibleMoves = (board: Board, colour: number): number[] =>
  Array.from(board.empty.subarray(0, board.emptyCount)).filter(
    (point) => !(EYES[board.around[point]!]! & colour) && board.isLegal(point, colour),
  )
