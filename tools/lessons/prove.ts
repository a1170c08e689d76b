import { boardGroups } from '#core/go/board-groups.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import { BLACK, pointAt, WHITE } from '#engine/points.ts'
import { fightOf, type Puzzle, winsWith } from '#engine/solving/puzzle.ts'
import { Solver } from '#engine/solving/solver.ts'
import { judge } from '../problems/status.ts'
import type { Claim, Step } from './source.ts'

export const LIMIT = 100_000
export const solver = new Solver(18)
const cellOf = { black: BLACK, white: WHITE } as const
const atPoint = ({ column, row }: BoardPoint): number => pointAt(column, row)

const groupAt = (position: BoardPosition, point: BoardPoint) =>
  boardGroups(position).find(({ stones }) => stones.some((stone) => samePoint(stone, point)))

const libertiesAt = (position: BoardPosition, point: BoardPoint): number =>
  groupAt(position, point)?.liberties.length ?? 0

export function fight(
  step: Step,
  stones: readonly Move[],
  target: BoardPoint,
  chase: boolean,
  mover: StoneColor,
): Puzzle {
  const position = new BoardPosition(step.size, { stones })
  const group = groupAt(position, target)
  if (!group) throw new Error(`${step.where}: no stone to fight for`)
  const attacker = opponentOf(position.stoneAt(target.column, target.row)!)
  const points = group.stones.map(atPoint)
  return {
    size: step.size,
    stones: new Map(stones.map((stone) => [atPoint(stone), cellOf[stone.color]])),
    mover: cellOf[mover],
    attacker: cellOf[attacker],
    target: points,
    ...(!chase && { region: [...new Set([...step.region.map(atPoint), ...points])] }),
  }
}

function canJoin(
  step: Step,
  position: BoardPosition,
  player: StoneColor,
  toMove: StoneColor,
  ends: readonly BoardPoint[],
  depth: number,
): boolean {
  const [one, other] = ends as [BoardPoint, BoardPoint]
  if (position.stoneAt(one.column, one.row) !== player || position.stoneAt(other.column, other.row) !== player)
    return false
  if (groupAt(position, one)!.stones.some((stone) => samePoint(stone, other))) return true
  if (depth === 0) return false
  const tries = step.region.filter(({ column, row }) => !position.checkMoveLegality(column, row, toMove))
  const leads = ({ column, row }: BoardPoint): boolean => {
    const then = BoardPosition.copyBoardFrom(position)
    then.placeStoneCaptures(column, row, toMove)
    return canJoin(step, then, player, opponentOf(toMove), ends, depth - 1)
  }
  return toMove === player ? tries.some(leads) : tries.every(leads)
}

function legalMoves(position: BoardPosition, color: StoneColor): BoardPoint[] {
  const found: BoardPoint[] = []
  for (let row = 0; row < position.size; row++) {
    for (let column = 0; column < position.size; column++) {
      if (!position.checkMoveLegality(column, row, color)) found.push({ column, row })
    }
  }
  return found
}

/** Whether a move fulfils what the claims say of a right one; undefined when no claim speaks of moves. */
export function isRight(step: Step, stones: readonly Move[], move: Move): boolean | undefined {
  const answers = step.claims
    .map((claim) => fulfils(step, stones, move, claim))
    .filter((answer) => answer !== undefined)
  return answers.length === 0 ? undefined : answers.every(Boolean)
}

function fulfils(step: Step, stones: readonly Move[], move: Move, { word, args }: Claim): boolean | undefined {
  const at = (name: string): BoardPoint => {
    const point = step.names.get(name)
    if (!point) throw new Error(`${step.where}: no point ${name}`)
    return point
  }
  const before = new BoardPosition(step.size, { stones })
  const after = new BoardPosition(step.size, { stones })
  const captured = after.placeStoneCaptures(move.column, move.row, move.color)
  if (!captured) return false
  const own = groupAt(after, move)
  switch (word) {
    case 'takes':
      return (
        captured.length >= Number(args[0] ?? 1) &&
        (!args[1] || captured.some((point) => samePoint(point, at(args[1]!))))
      )
    case 'atari': {
      const groups = new Set(
        boardGroups(after).filter(
          ({ stones: [first], liberties }) =>
            after.stoneAt(first!.column, first!.row) !== move.color && liberties.length === 1,
        ),
      )
      const touched = [...groups].filter(({ liberties, stones: members }) => {
        const earlier = groupAt(before, members[0]!)
        return liberties.length === 1 && earlier!.liberties.length > 1
      })
      if (args[0] === 'two') return touched.length >= 2
      return args.length === 0
        ? touched.length > 0
        : args.every((name) => touched.some(({ stones: s }) => s.some((p) => samePoint(p, at(name)))))
    }
    case 'joins':
      return args.every((name) => own!.stones.some((stone) => samePoint(stone, at(name))))
    case 'cuts': {
      if (groupAt(before, at(args[0]!))!.stones.some((stone) => samePoint(stone, at(args[1]!)))) return false
      const blocked = new BoardPosition(step.size, { stones })
      if (!blocked.placeStoneCaptures(move.column, move.row, opponentOf(move.color))) return false
      const joined = groupAt(blocked, move)!
      return args.every((name) => joined.stones.some((stone) => samePoint(stone, at(name))))
    }
    case 'liberties': // the group of a stone has so many liberties after the move
      return libertiesAt(after, at(args[0]!)) >= Number(args[1])
    case 'corner':
      return [move.column, move.row].every((place) => place === 0 || place === step.size - 1)
    case 'touches': // takes a liberty of a group
      return groupAt(before, at(args[0]!))!.liberties.some((liberty) => samePoint(liberty, move))
    case 'lines': {
      // so far from both edges, in a quarter of the board where no stone stands
      const { size } = step
      const far = (place: number) => Math.min(place, size - 1 - place) + 1
      const half = (place: number) => place > (size - 1) / 2
      const free = !stones.some(({ column, row }) => half(column) === half(move.column) && half(row) === half(move.row))
      return free && [far(move.column), far(move.row)].every((place) => args.includes(String(place)))
    }
    case 'fills':
      return args.some((name) => samePoint(at(name), move))
    case 'mouth': {
      // an opponent's stone at that point would have one liberty at most
      const inside = at(args[0]!)
      if (after.stoneAt(inside.column, inside.row)) return false
      const then = BoardPosition.copyBoardFrom(after)
      const taken = then.placeStoneCaptures(inside.column, inside.row, opponentOf(move.color))
      return !taken || (taken.length === 0 && libertiesAt(then, inside) <= 1)
    }
    case 'linked': // whatever the opponent answers, the two groups can be joined
      return canJoin(step, after, move.color, opponentOf(move.color), [at(args[0]!), at(args[1]!)], 6)
    case 'squeeze': // however the opponent answers, the group gets no more liberties than that
      return [...legalMoves(after, opponentOf(move.color))].every((answer) => {
        const then = BoardPosition.copyBoardFrom(after)
        then.placeStoneCaptures(answer.column, answer.row, opponentOf(move.color))
        return libertiesAt(then, at(args[0]!)) <= Number(args[1])
      })
    case 'sure': // whatever the opponent answers, something can be captured next
      return legalMoves(after, opponentOf(move.color)).every((answer) => {
        const then = BoardPosition.copyBoardFrom(after)
        then.placeStoneCaptures(answer.column, answer.row, opponentOf(move.color))
        return legalMoves(then, move.color).some(
          ({ column, row }) => then.tryPlayStone(column, row, move.color, true).captured!.length > 0,
        )
      })
    case 'closes': // no empty area lies between the colours any more
      return countFor(after, 'black').area + countFor(after, 'white').area === step.size ** 2
    case 'catch':
    case 'save':
    case 'kill':
    case 'live': {
      const target = at(args[0]!)
      if (!before.stoneAt(target.column, target.row)) return undefined
      const puzzle = fight(step, stones, target, word === 'catch' || word === 'save', move.color)
      const opened = fightOf(puzzle)
      solver.open(opened, 3 - puzzle.mover)
      const won = winsWith(solver, opened, puzzle.mover, atPoint(move), LIMIT)
      if (won === undefined) throw new Error(`${step.where}: the solver gives up`)
      return won
    }
    default:
      return undefined
  }
}

/** Whether a group still stands after so many moves of a battle, and lives when it is fought for within a region. */
export function survives(step: Step, stones: readonly Move[], target: BoardPoint, moves: number): boolean {
  if (!stones.some((stone) => samePoint(stone, target))) return false
  if (!step.claims.some(({ word }) => word === 'live')) return true
  const player = step.question!.color
  const next = moves % 2 === 0 ? player : opponentOf(player)
  const opened = fightOf(fight(step, stones, target, false, next))
  return (judge(solver, opened, cellOf[next], LIMIT) === 'win') === (next === player)
}

/** What is wrong with the claims about a position, as it stands when the last text of a step is read. */
export function wrongFacts(step: Step): string[] {
  const stones = step.frames.at(-1)!.stones
  const position = new BoardPosition(step.size, { stones })
  const chosen = step.question?.choices.find(({ correct }) => correct)?.text
  const wrongs: string[] = []
  const expect = (fact: boolean, text: string) => {
    if (!fact) wrongs.push(text)
  }
  const says = (number: number, text: string) => {
    const wanted = new RegExp(`(^|\\D)${number}(\\D|$)`)
    const texts = chosen ?? step.frames.at(-1)!.text
    expect(wanted.test(texts.en) && wanted.test(texts.zh), `${text} is ${number}, the text says something else`)
  }
  for (const { word, args } of step.claims) {
    const named = (index: number): BoardPoint => {
      const point = step.names.get(args[index]!.at(-1)!)
      if (!point) throw new Error(`${step.where}: no point ${args[index]}`)
      return point
    }
    if (word === 'has') {
      const liberties = libertiesAt(position, named(0))
      if (args[1]) expect(liberties === Number(args[1]), `${args[0]} has ${liberties} liberties`)
      else says(liberties, 'the number of liberties')
    } else if (word === 'legal' || word === 'illegal') {
      const { column, row } = named(0)
      const refusal = position.checkMoveLegality(column, row, args[0]![0] === 'O' ? 'white' : 'black')
      expect((refusal === undefined) === (word === 'legal'), `${args[0]} is ${refusal ?? 'legal'}`)
    } else if (word === 'territory' || word === 'area') {
      const { territory, area } = countFor(position, args[0] === 'O' ? 'white' : 'black')
      const number = word === 'area' ? area : territory
      if (args[1]) expect(number === Number(args[1]), `${word} of ${args[0]} is ${number}`)
      else says(number, `the ${word} of ${args[0]}`)
    } else if (word === 'alive' || word === 'dead' || word === 'unsettled') {
      const target = named(0)
      // A group that has been captured by the last frame is judged as it stood in the first.
      const judged = position.stoneAt(target.column, target.row) ? stones : step.start
      const attacker = opponentOf(judged.find((stone) => samePoint(stone, target))!.color)
      const opened = fightOf(fight(step, judged, target, args[1] === 'chase', attacker))
      const first = judge(solver, opened, cellOf[attacker], 20 * LIMIT)
      const second = judge(solver, opened, 3 - cellOf[attacker], 20 * LIMIT)
      const status =
        first === 'win'
          ? second === 'loss'
            ? 'dead'
            : second === 'ko'
              ? 'ko'
              : 'unsettled'
          : first === 'ko'
            ? 'ko'
            : 'alive'
      expect(status === word, `${args[0]} is ${status} (attacker first: ${first}, defender first: ${second})`)
    } else if (word === 'leads') {
      const lead = countFor(position, 'black').area - countFor(position, 'white').area
      expect(lead * (args[0] === 'O' ? -1 : 1) > Number(args[1] ?? 0), `Black leads by ${lead}`)
    } else if (word === 'held') {
      const color = position.stoneAt(named(0).column, named(0).row)!
      expect(canJoin(step, position, color, opponentOf(color), [named(0), named(1)], 6), `${args} can be cut`)
    } else if (word === 'swing') {
      // Black's lead after the first line of moves less that after the second, with all borders closed.
      const [number, ...moves] = args
      const leadAfter = (words: readonly string[]): number => {
        const then = new BoardPosition(step.size, { stones })
        for (const name of words) {
          const { column, row } = step.names.get(name[1]!)!
          if (!then.placeStoneCaptures(column, row, name[0] === 'O' ? 'white' : 'black'))
            wrongs.push(`${name} is no legal move`)
        }
        const [black, white] = [countFor(then, 'black').area, countFor(then, 'white').area]
        if (black + white !== step.size ** 2) wrongs.push(`after ${words.join(' ')} the borders are open`)
        return black - white
      }
      const half = moves.indexOf('/')
      const swing = leadAfter(moves.slice(0, half)) - leadAfter(moves.slice(half + 1))
      expect(swing === Number(number), `the swing is ${swing}`)
    } else if (word === 'groups') {
      const number = boardGroups(position).filter(
        ({ stones: [first] }) => position.stoneAt(first!.column, first!.row) === (args[0] === 'O' ? 'white' : 'black'),
      ).length
      says(number, 'the number of groups')
    }
  }
  return wrongs
}

/** Empty areas that touch one colour only are its territory; the area counts its stones as well. */
export function countFor(position: BoardPosition, color: StoneColor): { territory: number; area: number } {
  const { size } = position
  const cells = position.copyCells()
  const own = cellOf[color] === BLACK ? 1 : 2
  const seen = new Set<number>()
  let territory = 0
  for (let start = 0; start < cells.length; start++) {
    if (cells[start] !== 0 || seen.has(start)) continue
    const area = [start]
    const around = new Set<number>()
    seen.add(start)
    for (const point of area) {
      const column = point % size
      for (const next of [
        point - size,
        point + size,
        column > 0 ? point - 1 : -1,
        column < size - 1 ? point + 1 : -1,
      ]) {
        if (next < 0 || next >= cells.length) continue
        if (cells[next] !== 0) around.add(cells[next]!)
        else if (!seen.has(next)) {
          seen.add(next)
          area.push(next)
        }
      }
    }
    if (around.size === 1 && around.has(own)) territory += area.length
  }
  return { territory, area: territory + cells.filter((cell) => cell === own).length }
}
