import { opponentOf, type StoneColor } from '#core/go/stone.ts'

const size = 9
const pointCount = size * size

/** Points are numbered along the rows: row × 9 + column. */
const neighbours: readonly (readonly number[])[] = Array.from({ length: pointCount }, (_, point) => {
  const [column, row] = [point % size, Math.floor(point / size)]
  return [
    ...(column > 0 ? [point - 1] : []),
    ...(column < size - 1 ? [point + 1] : []),
    ...(row > 0 ? [point - size] : []),
    ...(row < size - 1 ? [point + size] : []),
  ]
})

export interface Group {
  readonly stones: readonly number[]
  readonly liberties: readonly number[]
}

/**
 * A board of 9 lines that is quick to copy: its player reads thousands of positions for a move. The rules are those of
 * every board, with a ko that is forbidden for one move.
 */
export class CaptureBoard {
  private constructor(
    private readonly cells: (StoneColor | undefined)[],
    toMove: StoneColor,
    private koPoint: number | undefined,
  ) {
    this.toMove = toMove
  }

  toMove: StoneColor

  static atStart(): CaptureBoard {
    const cells = Array<StoneColor | undefined>(pointCount).fill(undefined)
    cells[4 * size + 3] = cells[5 * size + 4] = 'black'
    cells[5 * size + 3] = cells[4 * size + 4] = 'white'
    return new CaptureBoard(cells, 'black', undefined)
  }

  copy(toMove = this.toMove): CaptureBoard {
    return new CaptureBoard([...this.cells], toMove, this.koPoint)
  }

  colorAt(point: number): StoneColor | undefined {
    return this.cells[point]
  }

  neighboursOf(point: number): readonly number[] {
    return neighbours[point]!
  }

  groupAt(point: number): Group {
    const color = this.cells[point]
    const stones: number[] = []
    const liberties: number[] = []
    if (!color) return { stones, liberties }
    const seen = new Set([point])
    const open = [point]
    for (let stone = open.pop(); stone !== undefined; stone = open.pop()) {
      stones.push(stone)
      for (const next of neighbours[stone]!) {
        if (seen.has(next)) continue
        const found = this.cells[next]
        if (found === color) open.push(next)
        else if (found) continue
        else liberties.push(next)
        seen.add(next)
      }
    }
    return { stones, liberties }
  }

  /** Why the side to move may not play there. */
  refusalAt(point: number): 'occupied' | 'ko' | 'noLiberty' | undefined {
    if (this.cells[point]) return 'occupied'
    if (point === this.koPoint) return 'ko'
    const isOpen = neighbours[point]!.some((next) => {
      const color = this.cells[next]
      if (!color) return true
      const { length } = this.groupAt(next).liberties
      return color === this.toMove ? length > 1 : length === 1
    })
    return isOpen ? undefined : 'noLiberty'
  }

  /** Gives the stones that were taken; undefined where the rules refuse the move. */
  play(point: number): readonly number[] | undefined {
    if (this.refusalAt(point)) return undefined
    const mover = this.toMove
    this.cells[point] = mover
    const captured: number[] = []
    for (const next of neighbours[point]!) {
      if (this.cells[next] !== opponentOf(mover)) continue
      const { stones, liberties } = this.groupAt(next)
      if (liberties.length > 0) continue
      for (const stone of stones) this.cells[stone] = undefined
      captured.push(...stones)
    }
    const { stones, liberties } = this.groupAt(point)
    const isKo = captured.length === 1 && stones.length === 1 && liberties.length === 1
    this.koPoint = isKo ? captured[0] : undefined
    this.toMove = opponentOf(mover)
    return captured
  }

  legalMoves(): readonly number[] {
    return this.cells.flatMap((_, point) => (this.refusalAt(point) ? [] : point))
  }

  get stones() {
    return this.cells.flatMap((color, point) => (color ? { color, ...placeOf(point) } : []))
  }
}

export const placeOf = (point: number) => ({ column: point % size, row: Math.floor(point / size) })
export const pointAt = (column: number, row: number) => row * size + column

const mostMoves = 81

/** Whoever has taken so many stones first wins. */
export class CaptureGame {
  readonly board = CaptureBoard.atStart()
  readonly captures = { black: 0, white: 0 }
  moveCount = 0
  lastMove: number | undefined
  isOver = false
  /** Missing for a draw. */
  winner: StoneColor | undefined

  constructor(readonly captureGoal: number) {}

  get reachedGoal(): boolean {
    return this.winner !== undefined && this.captures[this.winner] >= this.captureGoal
  }

  /** Answers what speaks against the move. */
  play(point: number): ReturnType<CaptureBoard['refusalAt']> | 'over' {
    const { board, captures } = this
    const refusal = this.isOver ? 'over' : board.refusalAt(point)
    if (refusal) return refusal
    const mover = board.toMove
    captures[mover] += board.play(point)!.length
    this.moveCount++
    this.lastMove = point
    const hasWon = captures[mover] >= this.captureGoal
    this.isOver = hasWon || this.moveCount >= mostMoves || board.legalMoves().length === 0
    if (!this.isOver) return undefined
    const lead = captures.black - captures.white
    this.winner = hasWon ? mover : lead === 0 ? undefined : lead > 0 ? 'black' : 'white'
    return undefined
  }
}
