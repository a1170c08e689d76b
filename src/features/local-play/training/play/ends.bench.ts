import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import { positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { readSgf } from '#core/go/sgf-reader.ts'
import { opponentOf } from '#core/go/stone.ts'
import type { Figures } from '../../../../../tools/figure.ts'
import { passVisits, questionPass } from './pass-check.ts'

const fixture = (name: string) =>
  gunzipSync(readFileSync(`engine/fixtures/${name}`))
    .toString()
    .trim()
    .split('\n')
    .slice(0, 20)

/** Games in which nothing is left to win, without their passes. */
const finished = (): GameRecord[] => [
  // Weak players; a search a hundred times as long as theirs has found nothing for either side.
  ...fixture('finished-games-9.sgf.gz').map(readSgf),
  // Amateurs who had them counted.
  ...fixture('counted-games.sgf.gz').map((text) => readSgf(text.replace('(;', '(;GM[1]FF[4]RU[Japanese]'))),
]

/** The share of games that end as soon as one side passes: a beginner's opponent passes too, and no points are seen. */
async function ends(): Promise<number> {
  const table = ownEngineTable()
  const games = finished()
  let good = 0
  for (const [index, record] of games.entries()) {
    const color = opponentOf(record.moves.at(-1)!.color)
    const seen = await table.ask(record, (engine) => engine.analyse(color, passVisits, 8))
    const { board, move: lastMove } = positionsOf(record).at(-1)!
    const left = questionPass({ board, lastMove }, color, seen)?.suggestion
    const afterPass = { ...record, moves: [...record.moves, { color }] }
    const reply = await table.ask(afterPass, (engine) => engine.chooseMove(opponentOf(color), 8))
    if (!left && !reply?.point) good++
    else console.log(`  game ${index}: sees ${JSON.stringify(left)}, plays ${JSON.stringify(reply?.point)}`)
  }
  await table.close()
  return (100 * good) / games.length
}

export const figures: Figures = { 'engine.ends': async () => ({ value: await ends(), unit: '%' }) }
