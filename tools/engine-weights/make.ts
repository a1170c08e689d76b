/** Makes the weights file of the engine and its description: `node --import tsx tools/engine-weights/make.ts` */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { gunzipSync, gzipSync } from 'node:zlib'
import { WEIGHTS_FORMAT } from '#engine/weights.ts'

const source = 'tools/engine-weights'
const folder = 'content/engine'

const unpack = (file: string) => gunzipSync(readFileSync(`${source}/${file}`)).toString('base64')
const networks = readdirSync(`${source}/networks`)
  .sort()
  .map((file) => unpack(`networks/${file}`))
const nine = unpack('nine.gz')
const playout = JSON.parse(readFileSync(`${source}/playout.json`, 'utf8'))
const bytes = gzipSync(JSON.stringify({ format: WEIGHTS_FORMAT, networks, nine, playout }), { level: 9 })
const sha256 = createHash('sha256').update(bytes).digest('hex')

// Devices tell files apart by their names.
const file = `engine-${sha256.slice(0, 8)}.gz`
for (const old of readdirSync(folder).filter((name) => name.endsWith('.gz'))) rmSync(`${folder}/${old}`)
writeFileSync(`${folder}/${file}`, bytes)

const grades = [
  { level: 'beginner', elo: 1056, visits: 8 },
  { level: 'intermediate', elo: 6204, visits: 24 },
  { level: 'advanced', elo: 7741, visits: 64 },
].map((grade) => ({ ...grade, file, bytes: bytes.length, sha256 }))
writeFileSync(`${folder}/weights.json`, `${JSON.stringify({ version: sha256.slice(0, 8), grades }, null, 2)}\n`)
console.log(file, bytes.length)
