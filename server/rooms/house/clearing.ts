import type { EngineClient } from '#core/engine/engine-client.ts'
import { boardGroups, groupFrom } from '#core/go/board-groups.ts'
import { type BoardPoint, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import type { Region } from '../../region.ts'
import { boardAfterMove, type Room } from '../game/room.ts'
import { leaderInVain } from '../game/scoring.ts'
import { judge, think } from '../judge.ts'

/** So many points are tried. */
const mostTried = 6
/** In points: a move that costs more does harm. */
const harm = 3

/**
 * Where every stone that stands counts, a lead is worth nothing while the other side's dead stones are on the board: the
 * next point on the way to take them. Nothing where the board as it stands says who has won.
 */
export async function clearingMove(region: Region, room: Room, color: StoneColor): Promise<BoardPoint | undefined> {
  const dead = (await judge(region, room))?.deadStones ?? []
  if (leaderInVain(room, dead) !== color) return undefined
  const points = pointsToClear(room, color, dead)
  return think(region, room, (engine) => firstHarmless(engine, room, color, points))
}

/** The liberties of dead groups, those first that take one soon and are themselves not soon taken. */
function pointsToClear(room: Room, color: StoneColor, dead: readonly BoardPoint[]): BoardPoint[] {
  const { board } = room
  const groups = boardGroups(board.position).filter(
    (group) => group.color !== color && dead.some((stone) => samePoint(stone, group.stones[0]!)),
  )
  return groups
    .flatMap(({ liberties }) => liberties.map((point) => ({ point, left: liberties.length - 1 })))
    .flatMap(({ point, left }) => {
      const after = boardAfterMove(board, color, point)
      if (after.rejection || !after.board.position.stoneAt(point.column, point.row)) return []
      const own = groupFrom(after.board.position, point, color).liberties.length
      return { point, order: left + (own < 2 ? 100 : 0) - own / 100 }
    })
    .sort((a, b) => a.order - b.order)
    .map(({ point }) => point)
}

async function firstHarmless(engine: EngineClient, { size }: Room, color: StoneColor, points: readonly BoardPoint[]) {
  const other = opponentOf(color)
  const leadAfter = async (point?: BoardPoint) => {
    await engine.play(color, point)
    const { scoreLeadBlack = 0 } = await engine.ownership(size, other)
    await engine.undo()
    return color === 'black' ? scoreLeadBlack : -scoreLeadBlack
  }
  const lead = await leadAfter()
  for (const point of points.slice(0, mostTried)) if ((await leadAfter(point)) > lead - harm) return point
  return undefined
}
