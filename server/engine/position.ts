import type { EngineClient } from '#core/engine/engine-client.ts'
import type { GameRule } from '#core/go/rules.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'

/** A game as an engine has to know it. */
export interface EnginePosition {
  readonly size: number
  readonly rules: GameRule
  readonly komi: number
  /** Stones that stood there before the first move. */
  readonly stones?: readonly Move[]
  readonly moves: readonly EngineMove[]
}

export interface EngineMove {
  readonly color: StoneColor
  /** Missing for a pass. */
  readonly point?: BoardPoint
}

/** Puts the position up. The engine takes requests in their order, so nobody waits for each single move. */
export async function setUp(engine: EngineClient, { size, rules, komi, stones = [], moves }: EnginePosition) {
  await Promise.all([
    engine.reset(size, rules, komi),
    ...stones.map((stone) => engine.play(stone.color, stone)),
    ...moves.map(({ color, point }) => engine.play(color, point)),
  ])
}
