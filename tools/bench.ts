import { readdirSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import type { Figures } from './figure.ts'

const wanted = process.argv[2] ?? ''
const files = ['src', 'engine', 'server', 'e2e'].flatMap((room) =>
  readdirSync(room, { recursive: true, encoding: 'utf8' }).map((file) => `${room}/${file}`),
)
for (const file of files.filter((name) => name.endsWith('.bench.ts')).sort()) {
  const { figures } = (await import(pathToFileURL(file).href)) as { figures: Figures }
  for (const [name, measure] of Object.entries(figures)) {
    if (!name.startsWith(wanted)) continue
    const figure = await measure()
    if (!figure) continue
    const { value, unit } = figure
    console.log(`${name} ${value >= 100 ? Math.round(value) : Number(value.toPrecision(3))} ${unit}`)
  }
}
process.exit(0)
