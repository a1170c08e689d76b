/** Makes the weights files of the engine and their description: `node --import tsx tools/engine-weights/make.ts` */
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { learnPlayout } from './playout.ts'
import { learnPrior } from './prior.ts'
import { readCollection, readRecords } from './records.ts'

/** How all grades search. */
const common = {
  visitsToExpand: 6,
  curiosity: 0.6,
  openingCuriosity: 3,
  doubt: 0.3,
  laterMoves: 400,
  width: 5,
  widening: 0.4,
}

const grades = [
  {
    level: 'beginner',
    elo: 1056,
    visits: 8,
    settings: { ...common, playoutsPerVisit: 10, strictness: 0.2, insight: 0.4, openingCuriosity: 0.6 },
  },
  {
    level: 'intermediate',
    elo: 6204,
    visits: 24,
    settings: { ...common, playoutsPerVisit: 20, strictness: 0.7, insight: 0.8 },
  },
  {
    level: 'advanced',
    elo: 7741,
    visits: 64,
    settings: { ...common, playoutsPerVisit: 50, strictness: 0.95, insight: 1 },
  },
]

const folder = 'content/engine'
mkdirSync(folder, { recursive: true })
const records = [
  ...readRecords('src/core/go/fixtures/records'),
  ...readCollection('tools/engine-weights/own-games.sgf'),
]
console.log('Moves of playouts')
const playout = learnPlayout(records)
console.log('Moves of good players')
const prior = learnPrior(records)
const description = grades.map(({ level, elo, visits, settings }) => {
  const file = `ELO${elo}.txt.gz`
  const content = { format: 'kaloran-engine-1', grade: level, settings, prior, playout }
  const bytes = gzipSync(JSON.stringify(content), { level: 9 })
  writeFileSync(`${folder}/${file}`, bytes)
  return { level, elo, visits, file, bytes: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
})
writeFileSync(`${folder}/weights.json`, `${JSON.stringify({ version: '1', grades: description }, null, 2)}\n`)
