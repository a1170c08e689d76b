import { EMPTY, STEPS } from '#engine/points.ts'
import type { Field } from '#engine/solving/field.ts'
import { fieldOf, type Puzzle } from '#engine/solving/puzzle.ts'
import type { Answer } from '#server/problems/body.ts'
import { pointOf } from '#server/problems/stored.ts'

/** What the main line of a problem teaches. */
export function tagsOf(puzzle: Puzzle, main: Answer): string[] {
  const { size, stones, mover, attacker, target } = puzzle
  const field = fieldOf(size, stones)
  const tags = new Set<string>()
  const enemy = 3 - mover
  const first = pointOf(main[0])
  const libertiesBefore = field.countLiberties(target[0]!, 9)
  const ownAround = chainsAround(field, first, mover)
  const enemiesAround = chainsAround(field, first, enemy)

  let line: Answer | undefined = main
  let ataris = 0
  let moves = 0
  let sacrificed = 0
  while (line) {
    const move = pointOf(line[0])
    field.play(move, mover)
    moves++
    const took = field.captured
    const inAtari = chainsAround(field, move, enemy).filter((stone) => field.countLiberties(stone, 2) === 1)
    if (moves === 1) {
      if (took > 0) tags.add('capture')
      if (inAtari.length > 1) tags.add('double-atari')
      if (mover === attacker && !puzzle.region && took === 0) {
        const liberties = field.countLiberties(target[0]!, 9)
        if (liberties >= 2 && liberties === libertiesBefore) tags.add('net')
        else if (inAtari.length === 1) tags.add('atari')
      }
      if (mover !== attacker && took === 0 && ownAround.length > 1) tags.add('connect')
      if (mover === attacker && took === 0 && enemiesAround.length > 1) tags.add('cut')
    }
    if (took > 0 && sacrificed > 0) tags.add(moves === 2 && sacrificed === 1 && took > 1 ? 'snapback' : 'sacrifice')
    if (field.cells[target[0]!] === 3 - attacker && field.countLiberties(target[0]!, 2) === 1) ataris++
    if (line[2] === undefined) break
    const reply = pointOf(line[2])
    const sizeBefore = field.cells[target[0]!] === EMPTY ? 0 : chainSize(field, target[0]!)
    field.play(reply, enemy)
    if (field.captured > 0 && field.cells[move] === EMPTY) {
      sacrificed = field.captured
      if (moves === 1 && sacrificed === 1) tags.add('throw-in')
    }
    if (mover === attacker && !puzzle.region && moves === 1 && chainSize(field, target[0]!) > sizeBefore + 1) {
      tags.add('connect-and-die')
    }
    line = line[3]?.[0]
  }
  if (!puzzle.region && mover === attacker && moves >= 4 && ataris >= 4) tags.add('ladder')
  if (tags.has('snapback')) tags.delete('throw-in')
  return [...tags]
}

function chainSize(field: Field, stone: number): number {
  field.countLiberties(stone, 1000)
  return field.chainSize
}

/** One stone of each chain of a colour that touches a point. */
function chainsAround(field: Field, point: number, colour: number): number[] {
  const found: number[] = []
  const seen = new Set<number>()
  for (let step = 0; step < 4; step++) {
    const next = point + STEPS[step]!
    if (field.cells[next] !== colour || seen.has(next)) continue
    field.countLiberties(next, 1000)
    for (const stone of field.chain.subarray(0, field.chainSize)) seen.add(stone)
    found.push(next)
  }
  return found
}
