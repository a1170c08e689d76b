import { findDeadStones } from '#core/engine/estimate/score.ts'
import type { Move } from '#core/go/stone.ts'
import type { EnginePosition } from '../engine/position.ts'
import { setUp } from '../engine/position.ts'
import type { Region } from '../region.ts'
import { initialStones, pointOf, type Room, toPlay } from './game/room.ts'

/** What is less sure than this may still change hands. */
const sure = 0.5

export interface Judgement {
  readonly deadStones: readonly Move[]
  /** Points that could still be anybody's. */
  readonly openPoints: number
}

export const positionOf = (room: Room): EnginePosition => ({
  size: room.size,
  rules: room.rules,
  komi: room.komi,
  stones: initialStones(room),
  moves: room.moves.map(({ color, vertex }) => ({ color, point: pointOf(room, vertex) })),
})

const mostRemembered = 200
const judgements = new Map<string, Promise<Judgement>>()

/** Lets an engine look at the board: which stones are dead, and how much is still open. Each turn is looked at once. */
export function judge(region: Region, room: Room): Promise<Judgement> {
  const key = `${region.id}:${room.id}:${room.turn}`
  const known = judgements.get(key)
  if (known) return known
  const judgement = region.engines.run('game', async (engine) => {
    await setUp(engine, positionOf(room))
    const { values } = await engine.ownership(room.size, toPlay(room))
    return {
      deadStones: findDeadStones(room.board.position, values),
      openPoints: values.filter((value) => Math.abs(value) < sure).length,
    }
  })
  judgements.set(key, judgement)
  judgement.catch(() => judgements.delete(key))
  const [oldest] = judgements.size > mostRemembered ? judgements.keys() : []
  if (oldest !== undefined) judgements.delete(oldest)
  return judgement
}
