import { Board } from './board.ts'
import { BLACK, columnOf, EDGE, EMPTY, PASS, POINTS, rowOf } from './points.ts'
import { Random } from './random.ts'
import type { Rules } from './rules.ts'

export interface Move {
  readonly colour: number
  readonly point: number
}

const random = new Random(24301)

/** The generator only shifts and exclusive-ors, as fingerprints do: without the products keys would cancel each other. */
function keyPart(): number {
  let bits = random.below(2 ** 32)
  bits = Math.imul(bits ^ (bits >>> 16), 0x7feb352d)
  bits = Math.imul(bits ^ (bits >>> 15), 0x846ca68b)
  return (bits ^ (bits >>> 16)) >>> 6
}

/** A key of 52 bits in two halves for each stone on each point. */
const HIGH = Int32Array.from({ length: 3 * POINTS }, keyPart)
const LOW = Int32Array.from({ length: 3 * POINTS }, keyPart)

/** A number that tells positions apart. */
function fingerprint(board: Board): number {
  let high = 0
  let low = 0
  for (let point = 0; point < POINTS; point++) {
    const stone = board.stones[point]!
    if (stone === EMPTY || stone === EDGE) continue
    high ^= HIGH[stone * POINTS + point]!
    low ^= LOW[stone * POINTS + point]!
  }
  return high * 2 ** 26 + low
}

/** A game as it was played, with everything that the rules want to know of its past. */
export class Game {
  readonly board: Board
  readonly moves: Move[] = []
  /** The position after each move, the first one before any. */
  private positions: number[] = []
  private readonly trial: Board

  constructor(
    readonly size: number,
    readonly komi: number,
    readonly rules: Rules,
  ) {
    this.board = new Board(size)
    this.trial = new Board(size)
    this.positions.push(fingerprint(this.board))
  }

  get lastMove(): Move | undefined {
    return this.moves.at(-1)
  }

  /** Where the last moves were played, the latest first. */
  lastPoints(count: number): number[] {
    return this.moves
      .slice(-count)
      .reverse()
      .map(({ point }) => point)
  }

  /** Why a colour may not play on a point, or nothing when it may. */
  refusal(point: number, colour: number): 'occupied' | 'suicide' | 'ko' | undefined {
    if (point === PASS) return undefined
    if (this.board.stones[point] !== EMPTY) return 'occupied'
    this.trial.copyFrom(this.board)
    this.trial.play(point, colour)
    if (this.trial.stones[point] === EMPTY && !this.rules.suicide) return 'suicide'
    if (this.repeats(fingerprint(this.trial), 3 - colour)) return 'ko'
    return undefined
  }

  play(point: number, colour: number): void {
    if (point === PASS) this.board.pass()
    else this.board.play(point, colour)
    this.moves.push({ colour, point })
    this.positions.push(fingerprint(this.board))
  }

  undo(): boolean {
    if (this.moves.length === 0) return false
    const moves = this.moves.splice(0).slice(0, -1)
    this.board.clear(this.size)
    this.positions.length = 1
    for (const move of moves) this.play(move.point, move.colour)
    return true
  }

  /** How many more stones black has played than white. */
  get extraBlackStones(): number {
    let extra = 0
    for (const { colour, point } of this.moves) if (point !== PASS) extra += colour === BLACK ? 1 : -1
    return extra
  }

  /**
   * How many more stones the player to move has played to some purpose than the other one. Given stones count; a position
   * that was set up in both colours is taken for one of a game in which nobody has wasted a move.
   */
  stonesAhead(toMove: number): number {
    const { moves } = this
    const begin = moves.findLastIndex((move, index) => move.colour === moves[index - 1]?.colour) + 1
    const isGiven = moves.slice(0, begin).every((move) => move.colour === BLACK)
    const blackBegins = isGiven || (moves[begin]?.colour ?? toMove) === BLACK
    let ahead = blackBegins ? 0 : 1
    for (let index = isGiven ? 0 : begin; index < moves.length; index++) {
      if (!this.isWasted(index)) ahead += moves[index]!.colour === BLACK ? 1 : -1
    }
    return toMove === BLACK ? ahead : -ahead
  }

  /** Whether a move was a pass, or on the edge where nothing was near. */
  private isWasted(index: number): boolean {
    const { point } = this.moves[index]!
    if (point === PASS) return true
    const [column, row] = [columnOf(point), rowOf(point)]
    const last = this.size - 1
    if (column > 0 && column < last && row > 0 && row < last) return false
    const isNear = ({ point: other }: Move) =>
      other !== PASS && Math.abs(columnOf(other) - column) < 3 && Math.abs(rowOf(other) - row) < 3
    return !this.moves.slice(0, index).some(isNear)
  }

  private repeats(position: number, toMove: number): boolean {
    const { positions, moves } = this
    if (this.rules.ko === 'simple') return positions[positions.length - 2] === position
    if (this.rules.ko === 'positional') return positions.includes(position)
    return positions.some((past, index) => {
      const next = index === 0 ? BLACK : 3 - moves[index - 1]!.colour
      return past === position && next === toMove
    })
  }
}
