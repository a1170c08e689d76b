import { decidedGames } from '#core/go/fixtures/records.ts'
import { type ReplayedGame, readAndReplaySgf } from '#core/go/game-replay.ts'
import { opponentOf } from '#core/go/stone.ts'
import type { Figures } from '../../tools/figure.ts'
import { EnginePool } from '../engine/pool.ts'
import { setUp } from '../engine/position.ts'
import { type Look, reviewGame } from './review.ts'

/** Sixty moves of a game between players of some 20 kyu. */
const moves =
  `ee ff ef df eg fg fe ge dd gd dg eb fc gc fb gb ec fa cc fh eh dh ch db fi bb cb ca bc gh ba aa ac fd ea ei ga di
  dc gi ci cg fi hi ei di bg bf ag af cf be ce ha fa hb ab ad bd bi`.split(/\s+/)
const nodes = moves.map((point, index) => `;${index % 2 ? 'W' : 'B'}[${point}]`)
const game = readAndReplaySgf(`(;GM[1]FF[4]SZ[9]KM[7.5]RU[Chinese]${nodes.join('')})`)

/** Lets one engine review a game as a whole. */
async function review(engines: EnginePool, game: ReplayedGame) {
  const { size, rules, komi, moves: played } = game.record
  const look: Look = (count, visits, instead, moreKomi = 0) =>
    engines.run('analysis', async (engine) => {
      const last = played[count - 1]
      const moves = instead ? [...played.slice(0, count - 1), instead] : played.slice(0, count)
      await setUp(engine, { size, rules, komi: komi + moreKomi, moves })
      return engine.analyse(last ? opponentOf(last.color) : 'black', visits, { moves: 16 })
    })
  return reviewGame(game, look, async () => {})
}

export const figures: Figures = {
  /** A whole review of a game by one engine. */
  async 'review.full'() {
    const engines = new EnginePool(1)
    const start = performance.now()
    await review(engines, game)
    const seconds = (performance.now() - start) / 1000
    await engines.close()
    return { value: seconds, unit: 's' }
  },

  /** Of the moves that threw a game away, those that a review names together with a better one. */
  async 'review.deciding-server'() {
    const engines = new EnginePool(3)
    const isNamed = async ({ sgf, decidedBy }: (typeof decidedGames)[number]) => {
      const { keyMoves } = await review(engines, readAndReplaySgf(sgf))
      const move = keyMoves.find(({ moveNumber }) => moveNumber === decidedBy)
      const [best] = move?.candidates ?? []
      return (
        (move?.severity === 'MISTAKE' || move?.severity === 'BLUNDER') &&
        !(best?.row === move.row && best?.col === move.col)
      )
    }
    const named = (await Promise.all(decidedGames.map(isNamed))).filter(Boolean).length
    await engines.close()
    return { value: (100 * named) / decidedGames.length, unit: `% of ${decidedGames.length}` }
  },
}
