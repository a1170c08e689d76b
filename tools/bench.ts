import { globSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import type { Figures } from './figure.ts'

const wanted = process.argv[2] ?? ''
for (const file of globSync('{src,engine,server,e2e}/**/*.bench.ts').sort()) {
  const { figures } = (await import(pathToFileURL(file).href)) as { figures: Figures }
  for (const [name, measure] of Object.entries(figures)) {
    if (!name.startsWith(wanted)) continue
    const { value, unit } = await measure()
    console.log(`${name} ${value >= 100 ? Math.round(value) : Number(value.toPrecision(3))} ${unit}`)
  }
}
process.exit(0)
