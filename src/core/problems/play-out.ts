import { type BoardGroup, boardGroups, groupFrom, groupsBeside, neighbourPoints } from '../go/board-groups.ts'
import { BoardPosition } from '../go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '../go/stone.ts'

interface Reach {
  /** Who has so many liberties has run away. */
  readonly free: number
  /** How many positions are looked at before a chase counts as not decided. */
  readonly mostPositions: number
}

const closeChase: Reach = { free: 3, mostPositions: 1000 }
/** Some stones are let out a little and cannot get away all the same. There are many ways to run. */
const wideNet: Reach = { free: 4, mostPositions: 200 }

/** Nobody wants to watch a longer run. */
const mostMoves = 30

/**
 * How the stones come off that `hunter`, who has just moved, has caught: the longest run, up to the stone that takes them.
 * Nothing when no chain is caught on the open board, or when its end lies too far away.
 */
export function playOut(position: BoardPosition, hunter: StoneColor): readonly Move[] {
  const caught = boardGroups(position)
    .filter(({ color, liberties }) => color !== hunter && liberties.length < closeChase.free)
    .sort((a, b) => a.liberties.length - b.liberties.length || b.stones.length - a.stones.length)
  const chases = caught.map(({ stones }) => new Chase(hunter, stones[0]!, closeChase))
  if (caught[0]) chases.push(new Chase(hunter, caught[0].stones[0]!, wideNet))
  for (const chase of chases) {
    const moves = chase.run(position)
    if (moves && moves.length <= mostMoves) return moves
  }
  return []
}

class Chase {
  private positions = 0

  constructor(
    private readonly hunter: StoneColor,
    /** One of the hunted stones. */
    private readonly hunted: BoardPoint,
    private readonly reach: Reach,
  ) {}

  /** The hunted side moves: its longest way to run, or undefined when one of its moves helps. */
  run(position: BoardPosition): readonly Move[] | undefined {
    const group = this.groupIn(position)
    let longest: readonly Move[] | undefined
    const listed = [...group.liberties, ...this.lastLibertiesAround(position, group)]
    for (const [index, point] of listed.entries()) {
      const move = { ...point, color: group.color }
      const next = this.play(position, move)
      if (!next) continue
      const rest = this.hunt(next)
      if (!rest) return undefined
      const isRun = index < group.liberties.length
      if (!longest || (isRun && rest.length >= longest.length)) longest = [move, ...rest]
    }
    if (this.positions > this.reach.mostPositions) return undefined
    return longest ?? this.hunt(position)
  }

  /** The hunter moves, and takes the stones if that is possible at once. */
  private hunt(position: BoardPosition): readonly Move[] | undefined {
    const { liberties } = this.groupIn(position)
    if (liberties.length >= this.reach.free) return undefined
    // Mostly the way into the open has to be closed.
    const openness = (point: BoardPoint) =>
      neighbourPoints(position.size, point).filter(({ column, row }) => !position.stoneAt(column, row)).length
    for (const point of liberties.toSorted((a, b) => openness(b) - openness(a))) {
      const move = { ...point, color: this.hunter }
      const next = this.play(position, move)
      if (!next) continue
      if (liberties.length === 1) return [move]
      const rest = this.run(next)
      if (rest) return [move, ...rest]
    }
    return undefined
  }

  private groupIn(position: BoardPosition): BoardGroup {
    return groupFrom(position, this.hunted, opponentOf(this.hunter))
  }

  /** Where the hunted side takes stones that stand around its own. */
  private lastLibertiesAround(position: BoardPosition, { stones, liberties }: BoardGroup): BoardPoint[] {
    return stones
      .flatMap((stone) => groupsBeside(position, stone))
      .filter(({ color, liberties: left }) => color === this.hunter && left.length === 1)
      .map(({ liberties: [last] }) => last!)
      .filter(({ column, row }) => !liberties.some((liberty) => liberty.column === column && liberty.row === row))
  }

  private play(position: BoardPosition, { column, row, color }: Move): BoardPosition | undefined {
    if (++this.positions > this.reach.mostPositions) return undefined
    const next = BoardPosition.copyBoardFrom(position)
    return next.placeStoneCaptures(column, row, color) && next
  }
}
