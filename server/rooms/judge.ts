import type { EngineClient } from '#core/engine/engine-client.ts'
import { findDeadStones } from '#core/engine/estimate/score.ts'
import { winRateFor } from '#core/engine/review-formulas.ts'
import type { Move, StoneColor } from '#core/go/stone.ts'
import type { EnginePosition } from '../engine/position.ts'
import { setUp } from '../engine/position.ts'
import type { Region } from '../region.ts'
import { roomsOf } from './all.ts'
import { initialStones, pointOf, type Room, toPlay } from './game/room.ts'

/** What is less sure than this may still change hands. */
const sure = 0.5

export interface Judgement {
  readonly deadStones: readonly Move[]
  /** Points that could still be anybody's, and those of them on which a stone stands. */
  readonly openPoints: number
  readonly openStones: number
  readonly winrateBlack: number
}

/**
 * Whoever leads by the count must also win more often than this when the game goes on. On a settled board a point or two
 * give three chances of four, and a lead that the next moves would turn gives about as many as the other side has.
 */
const likely = 2 / 3
export const isLikelyWinner = ({ winrateBlack }: Pick<Judgement, 'winrateBlack'>, color: StoneColor) =>
  winRateFor(color, winrateBlack) > likely

const positionOf = (room: Room): EnginePosition => ({
  size: room.size,
  rules: room.rules,
  komi: room.komi,
  stones: initialStones(room),
  moves: room.moves.map(({ color, vertex }) => ({ color, point: pointOf(room, vertex) })),
})

/**
 * Lends an engine that knows the room's position. There is nothing to think about when the game has gone on or ended
 * before an engine was free: games that are begun and left would keep all engines from the others.
 */
export function think<T>(
  region: Region,
  room: Room,
  work: (engine: EngineClient) => Promise<T>,
): Promise<T | undefined> {
  return region.engines.run('game', async (engine) => {
    const now = await roomsOf(region).find(room.id)
    if (now?.turn !== room.turn || now.status !== room.status) return undefined
    await setUp(engine, positionOf(room))
    return work(engine)
  })
}

const mostRemembered = 200
const judgements = new Map<string, Promise<Judgement | undefined>>()

/**
 * Lets an engine look at the board: which stones are dead, and how much is still open. Each turn is looked at once, and
 * one that is over not at all.
 */
export function judge(region: Region, room: Room): Promise<Judgement | undefined> {
  const key = `${region.id}:${room.id}:${room.turn}:${room.status}`
  const known = judgements.get(key)
  if (known) return known
  const judgement = think(region, room, async (engine) => {
    const { values, winrateBlack = 0.5 } = await engine.ownership(room.size, toPlay(room))
    const { position } = room.board
    const open = position.copyCells().filter((_, number) => Math.abs(values[number]!) < sure)
    return {
      deadStones: findDeadStones(position, values),
      openPoints: open.length,
      openStones: open.filter(Boolean).length,
      winrateBlack,
    }
  })
  judgements.set(key, judgement)
  judgement.catch(() => judgements.delete(key))
  const [oldest] = judgements.size > mostRemembered ? judgements.keys() : []
  if (oldest !== undefined) judgements.delete(oldest)
  return judgement
}
