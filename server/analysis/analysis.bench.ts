import { readAndReplaySgf } from '#core/go/game-replay.ts'
import { opponentOf } from '#core/go/stone.ts'
import type { Figures } from '../../tools/figure.ts'
import { EnginePool } from '../engine/pool.ts'
import { setUp } from '../engine/position.ts'
import { reviewGame } from './review.ts'

/** Sixty moves of a game between players of some 20 kyu. */
const moves =
  `ee ff ef df eg fg fe ge dd gd dg eb fc gc fb gb ec fa cc fh eh dh ch db fi bb cb ca bc gh ba aa ac fd ea ei ga di
  dc gi ci cg fi hi ei di bg bf ag af cf be ce ha fa hb ab ad bd bi`.split(/\s+/)
const nodes = moves.map((point, index) => `;${index % 2 ? 'W' : 'B'}[${point}]`)
const game = readAndReplaySgf(`(;GM[1]FF[4]SZ[9]KM[7.5]RU[Chinese]${nodes.join('')})`)

export const figures: Figures = {
  /** A whole review of a game by one engine. */
  async 'review.full'() {
    const engines = new EnginePool(1)
    const { size, rules, komi, moves: played } = game.record
    const start = performance.now()
    await reviewGame(
      game,
      (count, visits) =>
        engines.run('analysis', async (engine) => {
          await setUp(engine, { size, rules, komi, moves: played.slice(0, count) })
          return engine.analyse(count ? opponentOf(played[count - 1]!.color) : 'black', visits, { moves: 8 })
        }),
      async () => {},
    )
    const seconds = (performance.now() - start) / 1000
    await engines.close()
    return { value: seconds, unit: 's' }
  },
}
