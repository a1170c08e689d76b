import { ownEngineTable } from '#core/engine/own-engine.ts'
import { LocalGame } from '#core/go/local-game.ts'
import type { Figures } from '../../../../tools/figure.ts'
import { draw, gamesOf } from '../../../../tools/speech/board.ts'
import { listen } from '../../../../tools/speech/listen.ts'
import { speakerNames } from '../../../../tools/speech/source.ts'
import { TruthTeller } from '../../../../tools/speech/truth.ts'
import { findHints } from './hints.ts'

/** Games of players whom coaches meet. Another seed, and they are others: nobody shall write lines for these. */
const tables = [
  { rank: '25k', size: 9, games: 6 },
  { rank: '20k', size: 9, games: 8 },
  { rank: '16k', size: 9, games: 6 },
  { rank: '12k', size: 9, games: 6 },
  { rank: '18k', size: 13, games: 2 },
]

/** Of all that coaches say in games, the share that a much longer look contradicts. */
async function untrueRemarks() {
  const seed = Number(process.env.SEED ?? Date.now() % 100_000)
  const judge = await TruthTeller.load()
  let said = 0
  let untrue = 0
  for (const [index, { rank, size, games }] of tables.entries()) {
    const coach = speakerNames[index % speakerNames.length]!
    for await (const { game, remarks } of listen(gamesOf(rank, games, seed + index, size), rank, [coach])) {
      const [remark] = remarks
      if (!remark) continue
      said++
      const claims = await judge.findUntrue(game, remark)
      if (claims.length === 0) continue
      untrue++
      console.log(`  ${rank}, move ${game.moves.length}, ${remark.rule ?? remark.key}: ${remark.text} (no ${claims})`)
      if (process.env.DRAW) console.log(draw(game.board, game.moves, remark.stones))
    }
  }
  return { value: (100 * untrue) / said, unit: `% of ${said}` }
}

const placesInGame = 5
const mistake = 5

/** Of the first, second and third hints, those that lose so many points against the best move. */
async function badHints() {
  const seed = Number(process.env.SEED ?? Date.now() % 100_000)
  const judge = await TruthTeller.load()
  const engine = ownEngineTable()
  const told = [0, 0, 0]
  const bad = [0, 0, 0]
  for (const [index, { rank, size, games }] of tables.entries()) {
    for await (const { komi, moves } of gamesOf(rank, games, seed + index, size)) {
      const game = new LocalGame({ size, handicap: 0, rules: 'chinese', komi })
      // Black asks, who is the player.
      const step = 2 * Math.max(1, Math.round(moves.length / placesInGame / 2))
      for (const [number, { point }] of moves.entries()) {
        if (number > 0 && number % step === 0) {
          const hints = await findHints(engine, game, 'black', new AbortController().signal)
          const places = hints.map(({ points }) => points[0])
          for (const [place, loss] of (await judge.findLosses(game, places)).entries()) {
            told[place]!++
            // Long looks err, too, but seldom twice.
            if (loss >= mistake && (await judge.findLosses(game, [places[place]]))[0]! >= mistake) bad[place]!++
          }
        }
        if (point) game.play(point)
        else game.pass()
      }
    }
  }
  await engine.close()
  return told.map((count, place) => ({ value: (100 * bad[place]!) / count, unit: `% of ${count}` }))
}

let shares: ReturnType<typeof badHints> | undefined
const badHint = (place: number) => async () => {
  shares ??= badHints()
  return (await shares)[place]
}

export const figures: Figures = {
  'coach.untrue': untrueRemarks,
  'coach.bad-hint-first': badHint(0),
  'coach.bad-hint-second': badHint(1),
  'coach.bad-hint-third': badHint(2),
}
