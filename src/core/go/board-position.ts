import { type Grid, gridOf, randomBits } from './grid.ts'
import { PositionHashHistory } from './position-hash-history.ts'
import { defaultKoRuleFor, defaultSuicideAllowedFor, type GameKoRule, type GameRule } from './rules.ts'
import { type BoardPoint, type Move, numberedPoint, opponentOf, type StoneColor } from './stone.ts'

export type GoMoveRejectionReason = 'outOfBounds' | 'occupied' | 'suicide' | 'ko'

/** The captured stones of an accepted move (with its own point when the stone took itself), or why it was refused. */
export type PlayOutcome =
  | { readonly captured: readonly BoardPoint[]; readonly rejection?: undefined }
  | { readonly captured?: undefined; readonly rejection: GoMoveRejectionReason }

export interface PositionOptions {
  readonly toPlay?: StoneColor
  readonly stones?: readonly Move[]
  readonly rules?: GameRule
  readonly koRule?: GameKoRule
  readonly suicideAllowed?: boolean
}

const empty = 0
const cellOf = { black: 1, white: 2 } as const
const colorOfCell: readonly (StoneColor | undefined)[] = [undefined, 'black', 'white']
const beyondTheEdge = 3

const blackToMoveKey = randomBits()

// Working memory of the search for groups, for all positions together: nothing of it outlives a call.
let reached = new Int32Array(0)
let seen = new Float64Array(0) // The number of the last search that met a stone; 32 bits would overflow within days.
let search = 0

/** The stones on a board with all that decides which move is legal. Turns are the caller's business. */
export class BoardPosition {
  readonly rules: GameRule
  readonly koRule: GameKoRule
  readonly suicideAllowed: boolean
  private readonly grid: Grid
  private readonly cells: Uint8Array
  /** When the stone at a point was placed. What stands there for an empty point has no meaning. */
  private readonly placedAt: Int32Array
  private placed = 0
  private high = 0
  private low = 0
  private history = PositionHashHistory.empty()

  constructor(
    readonly size: number,
    { toPlay = 'black', stones = [], rules = 'chinese', koRule, suicideAllowed }: PositionOptions = {},
  ) {
    this.rules = rules
    this.koRule = koRule ?? defaultKoRuleFor(rules)
    this.suicideAllowed = suicideAllowed ?? defaultSuicideAllowedFor(rules)
    this.grid = gridOf(size)
    this.cells = new Uint8Array(size * size + 1)
    this.cells[size * size] = beyondTheEdge
    this.placedAt = new Int32Array(size * size)
    if (seen.length < size * size) {
      reached = new Int32Array(size * size)
      seen = new Float64Array(size * size)
    }
    for (const { column, row, color } of stones) {
      if (this.contains(column, row)) this.place(row * size + column, cellOf[color])
    }
    this.remember(toPlay)
  }

  /** An independent copy; the two share what they remember of the past. */
  static copyBoardFrom(source: BoardPosition): BoardPosition {
    const copy = new BoardPosition(source.size, source)
    copy.cells.set(source.cells)
    copy.placedAt.set(source.placedAt)
    copy.placed = source.placed
    copy.high = source.high
    copy.low = source.low
    copy.history = source.history.copy()
    return copy
  }

  contains(column: number, row: number): boolean {
    return column >= 0 && row >= 0 && column < this.size && row < this.size
  }

  stoneAt(column: number, row: number): StoneColor | undefined {
    return this.contains(column, row) ? colorOfCell[this.cells[row * this.size + column]!] : undefined
  }

  /** All stones, in the order in which they were placed. */
  listPlacedStones(): Move[] {
    const points: number[] = []
    for (let point = 0; point < this.placedAt.length; point++) if (this.cells[point] !== empty) points.push(point)
    points.sort((a, b) => this.placedAt[a]! - this.placedAt[b]!)
    return points.map((point) => ({ ...numberedPoint(point, this.size), color: colorOfCell[this.cells[point]!]! }))
  }

  /** Row by row from the top left corner: 0 empty, 1 black, 2 white. */
  copyCells(): Uint8Array {
    return this.cells.slice(0, -1)
  }

  /** Plays a stone, unless the rules refuse it; a dry run only answers. */
  tryPlayStone(column: number, row: number, color: StoneColor, dryRun = false): PlayOutcome {
    if (!this.contains(column, row)) return { rejection: 'outOfBounds' }
    const { cells, high, low } = this
    const point = row * this.size + column
    if (cells[point] !== empty) return { rejection: 'occupied' }

    const own = cellOf[color]
    const opponent = 3 - own
    this.place(point, own)
    let capturedCell = opponent
    let captured = 0
    for (let side = point * 4; side < point * 4 + 4; side++) {
      const neighbour = this.grid.neighbours[side]!
      if (cells[neighbour] === opponent) captured = this.removeWithoutLiberty(neighbour, captured)
    }
    if (captured === 0) {
      capturedCell = own
      captured = this.removeWithoutLiberty(point, 0)
    }

    const suicide = capturedCell === own && captured > 0 && !this.suicideAllowed
    const refused = suicide || this.repeats(opponentOf(color))
    if (refused || dryRun) {
      for (let index = 0; index < captured; index++) cells[reached[index]!] = capturedCell
      cells[point] = empty
      this.high = high
      this.low = low
      if (refused) return { rejection: suicide ? 'suicide' : 'ko' }
    } else this.remember(opponentOf(color))
    const points: BoardPoint[] = []
    for (let index = 0; index < captured; index++) points.push(numberedPoint(reached[index]!, this.size))
    return { captured: points }
  }

  /** Why the rules refuse a stone, or undefined when it may be played. */
  checkMoveLegality(column: number, row: number, color: StoneColor): GoMoveRejectionReason | undefined {
    return this.tryPlayStone(column, row, color, true).rejection
  }

  /** Plays a stone and gives the captured ones, or undefined when the rules refuse it. */
  placeStoneCaptures(column: number, row: number, color: StoneColor): readonly BoardPoint[] | undefined {
    return this.tryPlayStone(column, row, color).captured
  }

  recordPass(color: StoneColor): void {
    this.remember(opponentOf(color))
  }

  /** A stone that only changes its colour keeps its place in the order. */
  private place(point: number, cell: number): void {
    if (this.cells[point] === empty) this.placedAt[point] = this.placed++
    this.toggleHash(point)
    this.cells[point] = cell
    this.toggleHash(point)
  }

  private toggleHash(point: number): void {
    const key = point * 3 + this.cells[point]!
    this.high ^= this.grid.highKeys[key]!
    this.low ^= this.grid.lowKeys[key]!
  }

  /** Removes the group at a point when it has no liberty, adding it to `reached`; gives the new end of that list. */
  private removeWithoutLiberty(start: number, from: number): number {
    const { cells } = this
    const { neighbours } = this.grid
    const cell = cells[start]
    search++
    seen[start] = search
    reached[from] = start
    let end = from + 1
    for (let index = from; index < end; index++) {
      const side = reached[index]! * 4
      for (let next = side; next < side + 4; next++) {
        const neighbour = neighbours[next]!
        if (cells[neighbour] === empty) return from
        if (cells[neighbour] !== cell || seen[neighbour] === search) continue
        seen[neighbour] = search
        reached[end++] = neighbour
      }
    }
    for (let index = from; index < end; index++) {
      this.toggleHash(reached[index]!)
      cells[reached[index]!] = empty
    }
    return end
  }

  private remember(toPlay: StoneColor): void {
    this.history.append(this.high ^ this.turnKey(toPlay), this.low)
  }

  private repeats(toPlay: StoneColor): boolean {
    const high = this.high ^ this.turnKey(toPlay)
    return this.koRule === 'simple' ? this.history.isLastButOne(high, this.low) : this.history.has(high, this.low)
  }

  /** Only situational superko tells positions with the same stones apart by the side to move. */
  private turnKey(toPlay: StoneColor): number {
    return this.koRule === 'situationalSuperko' && toPlay === 'black' ? blackToMoveKey : 0
  }
}
