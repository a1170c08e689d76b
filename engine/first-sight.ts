import type { Game } from './game.ts'
import type { Network } from './network/network.ts'
import { columnOf, EMPTY, PASS, POINTS, pointAt, rowOf, STEPS } from './points.ts'
import type { Random } from './random.ts'
import { EYES } from './surroundings.ts'

/** How a player without reading chooses among the moves that come to his mind. */
export interface Taste {
  /** 1: as often as they suggest themselves; more: rather the likeliest. */
  readonly clarity: number
  /** Moves that are less likely than this share of the likeliest do not come to his mind. */
  readonly floor: number
  /** Who has seen few games answers every move, and tires of it. */
  readonly isBeginner?: boolean
}

/** On boards larger than this people begin in the corners, and play so many moves as they have seen others do. */
const SMALL_BOARD = 9
const OPENING_MOVES = 12
/** On a small one nobody begins on the edge. */
const FIRST_STONES = 2

export function isOpening({ board, size, moves }: Game): boolean {
  if (size <= SMALL_BOARD) return moves.length < FIRST_STONES
  if (moves.length < OPENING_MOVES) return true
  const side = Math.floor(size / 3)
  const isNearEdge = (line: number) => line < side || line >= size - side
  const corners = new Set<string>()
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const isTaken = isNearEdge(x) && isNearEdge(y) && board.stones[pointAt(x, y)] !== EMPTY
      if (isTaken) corners.add(`${x < side},${y < side}`)
    }
  }
  return corners.size < 4
}

/** Who has played so many stones in a row along a line looks elsewhere more and more. */
const LONGEST_PUSH = 3
const WEARINESS = 1.2

/** After so many moves in one place a player looks up, unless a stone is in atari, and sees the rest of a large board. */
const LONGEST_FIGHT = 4
const FIGHT_SIZE = 4
const RESTLESSNESS = 0.4
const MOST_RESTLESS = 3

/**
 * Plays at first sight. How well depends on the network: one that has seen few games plays like somebody who has. Between
 * two networks there are players who know more than the one and less than the other.
 */
export class FirstSight {
  private readonly appeal = new Float32Array(POINTS)

  constructor(
    private readonly lower: Network,
    private readonly upper: Network,
    /** How far on the way from the lower to the upper one. */
    private readonly share: number,
    private readonly taste: Taste,
    private readonly random: Random,
  ) {}

  choose(game: Game, colour: number): number {
    const { taste, random, appeal } = this
    const { board } = game
    this.look(game, colour)
    this.tireOfPushing(game, colour)
    if (taste.isBeginner) this.tireOfFighting(game, colour)
    const points = Array.from(board.empty.subarray(0, board.emptyCount))
    const isSensible = (point: number) => !(EYES[board.around[point]!]! & colour) && !game.refusal(point, colour)
    const moves = points.filter(isSensible)
    const most = Math.max(...moves.map((move) => appeal[move]!))
    const chances = moves.map((move) => {
      const chance = Math.exp(appeal[move]! - most)
      return chance < taste.floor ? 0 : chance ** taste.clarity
    })
    const sum = chances.reduce((total, chance) => total + chance, 0)
    let left = (sum * random.below(2 ** 30)) / 2 ** 30
    for (const [index, chance] of chances.entries()) {
      left -= chance
      if (left < 0) return moves[index]!
    }
    return PASS
  }

  /** Weak players answer every push with another one; people notice that the rest of the board is empty. */
  private tireOfPushing(game: Game, colour: number): void {
    const own = game.moves.filter((move) => move.colour === colour).map(({ point }) => point)
    const [last = PASS, before = PASS] = own.toReversed()
    const step = last - before
    if (last === PASS || before === PASS || !STEPS.subarray(0, 4).includes(step)) return
    let stones = 1
    while (own.at(-stones)! - own.at(-stones - 1)! === step) stones++
    this.appeal[last + step]! -= WEARINESS * Math.max(0, stones - LONGEST_PUSH)
  }

  /** Where one answer calls for the next, weak players never get to the other side of the board. */
  private tireOfFighting({ board, size, moves }: Game, colour: number): void {
    const last = moves.at(-1)?.point ?? PASS
    if (size <= SMALL_BOARD || last === PASS) return
    const isNear = (a: number, b: number) =>
      Math.max(Math.abs(columnOf(a) - columnOf(b)), Math.abs(rowOf(a) - rowOf(b))) <= FIGHT_SIZE
    const away = moves.findLastIndex(({ point }) => point === PASS || !isNear(point, last))
    const length = moves.length - 1 - away
    const isUrgent = STEPS.subarray(0, 4).some((step) => {
      const stone = board.stones[last + step]!
      return (stone === colour || stone === 3 - colour) && board.countLiberties(last + step, 2) < 2
    })
    if (length <= LONGEST_FIGHT || isUrgent || board.countLiberties(last, 2) < 2) return
    const restless = Math.min(MOST_RESTLESS, RESTLESSNESS * (length - LONGEST_FIGHT))
    for (const point of board.empty.subarray(0, board.emptyCount)) {
      if (isNear(point, last)) this.appeal[point]! -= restless
    }
  }

  private look(game: Game, colour: number): void {
    const { lower, upper, share, appeal } = this
    appeal.fill(0)
    for (const [network, part] of [
      [lower, 1 - share],
      [upper, share],
    ] as const) {
      if (part === 0) continue
      network.look(game.board, colour, game.lastPoints(3))
      for (let point = 0; point < POINTS; point++) appeal[point]! += part * network.appeal[point]!
    }
  }
}
