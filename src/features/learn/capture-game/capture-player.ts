import { pause } from '#core/alarm.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { type CaptureBoard, type Group, placeOf } from './capture-board.ts'

/** What a level looks at. */
const look = {
  captures: 1,
  selfAtari: 2,
  rescue: 4,
  atari: 8,
  connect: 16,
  pressure: 32,
  doubleAtari: 64,
  defend: 128,
  catches: 256,
  danger: 512,
}

export interface CaptureLevel {
  readonly captureGoal: number
  readonly looksAt: number
  readonly noise: number
  /** How often it sees no tactics at all. */
  readonly blunders: number
}

export const captureLevels: readonly CaptureLevel[] = [
  { captureGoal: 1, looksAt: 3, noise: 400, blunders: 0.35 },
  { captureGoal: 2, looksAt: 15, noise: 300, blunders: 0.25 },
  { captureGoal: 3, looksAt: 63, noise: 200, blunders: 0.15 },
  { captureGoal: 3, looksAt: 255, noise: 120, blunders: 0.1 },
  { captureGoal: 5, looksAt: 1023, noise: 60, blunders: 0.05 },
  { captureGoal: 5, looksAt: 1023, noise: 20, blunders: 0 },
]

const deepest = 24
const mostPositions = 3000

/** Reads whether a group can be chased down, until it has seen enough. */
class Reading {
  private positions = 0

  /** The side against the group moves first. */
  canCapture(board: CaptureBoard, point: number, color: StoneColor, depth = deepest): boolean {
    const { liberties } = board.groupAt(point)
    if (liberties.length >= 3 || depth <= 0 || ++this.positions > mostPositions) return false
    return liberties.some((liberty) => {
      const next = board.copy(opponentOf(color))
      if (!next.play(liberty)) return false
      if (next.colorAt(point) !== color) return true
      return next.groupAt(point).liberties.length === 1 && !this.canEscape(next, point, color, depth - 1)
    })
  }

  /** The group's own side moves first. */
  canEscape(board: CaptureBoard, point: number, color: StoneColor, depth = deepest): boolean {
    if (depth <= 0 || ++this.positions > mostPositions) return true
    const group = board.groupAt(point)
    if (group.liberties.length >= 3) return true
    if (group.liberties.length === 2) return !this.canCapture(board, point, color, depth - 1)
    return escapesOf(board, group, color).some((move) => {
      const next = board.copy(color)
      if (!next.play(move) || next.colorAt(point) !== color) return false
      return next.groupAt(point).liberties.length >= 2 && !this.canCapture(next, point, color, depth - 1)
    })
  }
}

/** To run, or to take what holds the group. */
function escapesOf(board: CaptureBoard, { stones, liberties }: Group, color: StoneColor): readonly number[] {
  const around = stones.flatMap((stone) => board.neighboursOf(stone))
  const captures = around
    .filter((point) => board.colorAt(point) === opponentOf(color))
    .flatMap((point) => {
      const group = board.groupAt(point)
      return group.liberties.length === 1 ? group.liberties : []
    })
  return [...new Set([...liberties, ...captures])]
}

/** The groups of a colour that touch a point, each once. */
function groupsAround(board: CaptureBoard, point: number, color: StoneColor): readonly Group[] {
  const seen = new Set<number>()
  return board.neighboursOf(point).flatMap((next) => {
    if (board.colorAt(next) !== color || seen.has(next)) return []
    const group = board.groupAt(next)
    for (const stone of group.stones) seen.add(stone)
    return group
  })
}

export function worthOf(board: CaptureBoard, move: number, looksAt: number, isBlunder = false): number {
  const sees = (what: number) => (looksAt & what) !== 0
  const mover = board.toMove
  const own = groupsAround(board, move, mover)
  const theirs = groupsAround(board, move, opponentOf(mover))
  const after = board.copy()
  const captured = after.play(move)?.length ?? 0
  const liberties = after.groupAt(move).liberties.length

  const { column, row } = placeOf(move)
  const line = Math.min(column, row, 8 - column, 8 - row)
  let value = line === 0 ? -40 : line === 1 ? 0 : 20
  if (captured > 0 && sees(look.captures)) value += 2000 + 100 * captured
  if (!isBlunder) value += Math.max(0, ...tactics())
  if (captured === 0) {
    if (liberties === 1 && sees(look.selfAtari)) value -= 1500
    else if (liberties === 2 && sees(look.danger) && new Reading().canCapture(after, move, mover)) value -= 600
  }
  return value

  function tactics(): number[] {
    const values: number[] = []
    const isSafe = () => liberties >= 2 && !new Reading().canCapture(after, move, mover)
    const isHelped = ({ liberties: before }: Group) =>
      before.length === 1 ? sees(look.rescue) : before.length === 2 && sees(look.defend)
    const helped = own.filter(isHelped)
    if (helped.length > 0 && isSafe()) {
      for (const { stones, liberties: before } of helped) {
        if (before.length === 1) values.push(1000 + 50 * stones.length)
        else if (new Reading().canCapture(board, stones[0]!, mover)) values.push(400)
      }
    }
    const left = theirs.flatMap(({ stones }) => {
      const stone = stones[0]!
      return after.colorAt(stone) === opponentOf(mover) ? { stone, count: after.groupAt(stone).liberties.length } : []
    })
    const short = left.filter(({ count }) => count <= 2)
    const inAtari = left.filter(({ count }) => count === 1)
    const isCaught = ({ stone }: { stone: number }) => !new Reading().canEscape(after, stone, opponentOf(mover))
    if (sees(look.catches) && short.some(isCaught)) values.push(700)
    if (sees(look.doubleAtari) && inAtari.length >= 2) values.push(800)
    if (sees(look.atari) && inAtari.length >= 1) values.push(300)
    const most = Math.max(0, ...own.map((group) => group.liberties.length))
    if (sees(look.connect) && own.length >= 2 && liberties > most) values.push(150)
    if (sees(look.pressure) && theirs.length >= 2 && short.length >= 1) values.push(90)
    return values
  }
}

/** Two lines around a stone, but for the corners of that square. */
function isNearStones(board: CaptureBoard, move: number): boolean {
  const at = placeOf(move)
  return board.stones.some(({ column, row }) => {
    const [across, down] = [Math.abs(column - at.column), Math.abs(row - at.row)]
    return across <= 2 && down <= 2 && across + down < 4
  })
}

/** So long it may think in one go: a tap must be heard meanwhile. */
const slice = 8

/** The move of this level, or nothing where there is none. */
export async function chooseMove(
  board: CaptureBoard,
  { looksAt, noise, blunders }: CaptureLevel,
  random: () => number,
): Promise<number | undefined> {
  const legal = board.legalMoves()
  const near = legal.filter((move) => isNearStones(board, move))
  const isBlunder = random() < blunders
  let best: { readonly move: number; readonly value: number } | undefined
  let since = performance.now()
  for (const move of near.length > 0 ? near : legal) {
    if (performance.now() - since > slice) {
      await pause(0)
      since = performance.now()
    }
    const value = worthOf(board, move, looksAt, isBlunder) + Math.floor(random() * noise)
    if (!best || value > best.value) best = { move, value }
  }
  return best?.move
}
