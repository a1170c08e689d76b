/** Makes the weights files of the engine and their description: `node --import tsx tools/engine-weights/make.ts` */
import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

const grades = [
  { level: 'beginner', elo: 1056, visits: 8 },
  { level: 'intermediate', elo: 6204, visits: 24 },
  { level: 'advanced', elo: 7741, visits: 64 },
]

const folder = 'content/engine'
mkdirSync(folder, { recursive: true })
const description = grades.map(({ level, elo, visits }) => {
  const file = `ELO${elo}.txt.gz`
  const content = { format: 'kaloran-engine-1', grade: level, settings: { playoutsPerVisit: 50 } }
  const bytes = gzipSync(JSON.stringify(content), { level: 9 })
  writeFileSync(`${folder}/${file}`, bytes)
  return { level, elo, visits, file, bytes: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') }
})
writeFileSync(`${folder}/weights.json`, `${JSON.stringify({ version: '1', grades: description }, null, 2)}\n`)
