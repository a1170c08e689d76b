import { ownEngineTable } from '#core/engine/own-engine.ts'
import { positionsOf } from '#core/go/game-position.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import { testRemarkEngine } from '#features/coach/feature-speech/test-engine.ts'
import { reviewOnDevice } from '#features/review/device-review.ts'
import type { GuidedGame } from '#features/review/guided/plan.ts'
import { GuidedReviewSession } from '#features/review/guided/session.ts'
import { callCoach, draw, gamesOf } from './board.ts'
import { speakerNames } from './source.ts'

// Plays games, and prints what each of the four coaches would say as they lead through them: lead.ts RANK COUNT SEED SIZE
const [rank = '20k', count = '2', seed = '1', size = '9'] = process.argv.slice(2)

async function sitDown(coach: (typeof speakerNames)[number], game: GuidedGame) {
  const speech = await callCoach(coach, 'gameReview')
  const { engine } = testRemarkEngine('gameReview', strengthIndexForRank(rank))
  const session = new GuidedReviewSession(game, { speech, remarks: engine, keep: () => {}, complete: () => {} })
  session.start()
  return { coach, session, speech }
}

const table = ownEngineTable()
let number = 0
for await (const record of gamesOf(rank, Number(count), Number(seed), Number(size))) {
  const played = { record, positions: positionsOf(record), winner: undefined }
  const found = await reviewOnDevice(table, played, { onProgress: () => {}, isWanted: () => true })
  const game = { id: `${++number}`, record, moves: found!.keyMoves, side: 'black', by: 'device' } as const
  const coaches = await Promise.all(speakerNames.map((name) => sitDown(name, game)))
  const { stops } = coaches[0]!.session

  /** Has every coach go on, and prints what they say. */
  const step = async (name: string, act: (session: GuidedReviewSession) => void) => {
    for (const { session } of coaches) act(session)
    await new Promise((resolve) => setTimeout(resolve, 20))
    console.log(`  ${name}`)
    for (const { coach, speech } of coaches) {
      const { text = '–', stones = [] } = speech.currentItem ?? {}
      const places = stones.map(({ column, row }) => formatPointLabel(record.size, column, row)).join(' ')
      console.log(`    ${coach.padEnd(6)} ${text} ${places && `(${places})`}`)
    }
  }

  for (const [index, { position, move, best }] of stops.entries()) {
    const labelOf = (point = move.point) => (point ? formatPointLabel(record.size, point.column, point.row) : 'pass')
    console.log(`\nGame ${number}, stop ${index + 1}: ${labelOf()} instead of ${best ? labelOf(best.points[0]) : '?'}`)
    console.log(draw(position.board, position.moves, best?.points[0] ? [best.points[0]] : []))
    await step('look', (session) => session.goTo(index))
    if (!best?.points[0]) continue
    await step('try', (session) => session.advance())
    await step('hint', (session) => session.hint())
    if (move.point) {
      await step('the move of the game', (session) => session.play(move.point!))
      await step('again', (session) => session.advance())
    }
    await step('the right one', (session) => session.play(best.points[0]!))
    await step('remember', (session) => session.recap())
  }
}
process.exit(0)
