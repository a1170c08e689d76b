import type { Game } from './game.ts'
import type { Network } from './network/network.ts'
import { PASS, POINTS } from './points.ts'
import type { Random } from './random.ts'
import { EYES } from './surroundings.ts'

/** How a player without reading chooses among the moves that come to his mind. */
export interface Taste {
  /** 1: as often as they suggest themselves; more: rather the likeliest. */
  readonly clarity: number
  /** Moves that are less likely than this share of the likeliest do not come to his mind. */
  readonly floor: number
}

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
    const points = Array.from(board.empty.subarray(0, board.emptyCount))
    const isSensible = (point: number) => !(EYES[board.around[point]!]! & colour) && !game.refusal(point, colour)
    const moves = [...points.filter(isSensible), PASS]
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
