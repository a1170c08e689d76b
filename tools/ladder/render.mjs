// @ts-nocheck Drawings: nearly every value is a coordinate.
// Makes the pictures of the ladder map: `npx tsx tools/ladder/render.mjs [names]`.
import fs from 'node:fs'
import * as b from './bands.mjs'
import * as c from './connections.mjs'
import { openPainter, smallPng } from './painter.mjs'

const folder = new URL('../../public/assets/roadmap/', import.meta.url)
const only = process.argv.slice(2)
const wanted = (name) => !only.length || only.some((o) => name.includes(o))
fs.mkdirSync(folder, { recursive: true })
const painter = await openPainter()
const save = (name, data) => {
  fs.writeFileSync(new URL(name, folder), data)
  console.log(name, Math.round(data.length / 1024), 'kB')
}
for (const [i, draw] of b.bands.entries()) {
  const name = `ladder_maplevel${i + 1}.webp`
  if (wanted(name)) save(name, await painter.webp(draw(), 1125, Math.round((1125 * b.H) / b.W), 0.86))
}
for (const [i, draw] of c.connections.entries()) {
  const name = `ladder_maplevel${i + 1}_connection.png`
  if (wanted(name)) save(name, smallPng(await painter.pixels(draw(), 1125, 1385), 1125, 1385))
}
await painter.close()
