import { ownEngineTable } from '#core/engine/own-engine.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { GameAnalyses } from '#features/review/analysis-service.ts'
import type { Figure, Figures } from '../../../../tools/figure.ts'
import { usualTraining } from './data/config.ts'
import { TrainingGame } from './data/training-game.ts'
import { TrainingStore } from './data/training-store.ts'
import { evaluateTrainingMove, mistakeRule, watchingVisits } from './play/move-check.ts'
import { TrainingReviewController } from './review/training-review.ts'

/** A game that the engine plays against itself, as far as the given move. */
async function gameOf(boardSize: number, moves: number, table: EngineTable): Promise<TrainingGame> {
  const game = new TrainingGame({ ...usualTraining, boardSize, mistakeMode: 1 }, 'black')
  while (game.moves.length < moves && !game.isOver) {
    const move = await table.ask(game.record, (engine) => engine.chooseMove(game.toPlay, 40))
    if (move?.point) game.play(move.point)
    else game.pass()
  }
  return game
}

/** From the player's stone to the verdict: the middle one of several, for the engine's best move or one in the corner. */
async function checkTime(boardSize: number, isMistake: boolean): Promise<Figure> {
  const table = ownEngineTable()
  const times: number[] = []
  for (let opening = 6; times.length < 9; opening += 2) {
    const game = await gameOf(boardSize, opening, table)
    // As while the player thinks.
    const before = await table.ask(game.record, (engine) => engine.analyse(game.toPlay, watchingVisits(engine)))
    const [best] = before!.moves
    if (!game.play(isMistake ? { column: 0, row: 0 } : best!.points[0]!)) continue
    const start = performance.now()
    const report = await evaluateTrainingMove(table, game, {
      isMistake: mistakeRule(game)!,
      before,
      onDoubt: () => {},
    })
    if (Boolean(report) === isMistake) times.push((performance.now() - start) / 1000)
  }
  await table.close()
  return { value: times.sort((a, b) => a - b)[4]!, unit: 's' }
}

/** Seconds for the whole review of a game, its mistakes looked at twice. */
async function reviewTime(game: TrainingGame): Promise<number> {
  const store = new TrainingStore('bench', memoryFiles())
  const start = performance.now()
  const review = new TrainingReviewController(
    { input: game.reviewInput },
    { engine: ownEngineTable(), store, analyses: new GameAnalyses(testBackend(() => 500).api), upload: async () => '' },
  )
  const leave = review.start()
  while (review.isBusy) await new Promise((done) => setTimeout(done, 20))
  leave()
  if (review.phase !== 'ready') throw new Error('The review failed')
  return (performance.now() - start) / 1000
}

async function finishedGame(): Promise<TrainingGame> {
  const table = ownEngineTable()
  const game = await gameOf(9, 60, table)
  await table.close()
  return game
}

/** What each review after the first leaves behind. Needs `node --expose-gc`. */
async function memoryGrowth(): Promise<Figure | undefined> {
  const { gc } = globalThis
  if (!gc) return undefined
  const game = await finishedGame()
  const used = async () => {
    await new Promise((done) => setTimeout(done, 200))
    gc()
    const { heapUsed, arrayBuffers } = process.memoryUsage()
    return (heapUsed + arrayBuffers) / 2 ** 20
  }
  await reviewTime(game)
  const first = await used()
  for (let review = 1; review < 10; review++) await reviewTime(game)
  return { value: (await used()) - first, unit: 'MB' }
}

export const figures: Figures = {
  'training.check-9': () => checkTime(9, false),
  'training.check-19': () => checkTime(19, false),
  'training.check-mistake-9': () => checkTime(9, true),
  'training.check-mistake-19': () => checkTime(19, true),
  'training.review': async () => ({ value: await reviewTime(await finishedGame()), unit: 's' }),
  'training.memory': memoryGrowth,
}
