// @ts-nocheck Drawings: nearly every value is a coordinate.
// Draws every picture of the coaches into public/assets/coach and writes the wardrobe's catalogue:
// `node tools/coaches/build.mjs [coach | accessories | backdrops ...]`; named ones are drawn alone, and the catalogue
// keeps what it knows of the others. A new outfit is one line in wardrobe.mjs.
import fs from 'node:fs'
import path from 'node:path'
import { accessories } from './accessories.mjs'
import { backdrops } from './backdrops.mjs'
import { body, sexOf } from './body.mjs'
import { cells, frames, hairBack, head } from './heads.mjs'
import { f, page } from './kit.mjs'
import { portrait, portraitSheet } from './portraits.mjs'
import { studio } from './render.mjs'
import { items } from './wardrobe.mjs'

const root = path.join(import.meta.dirname, '../../public/assets/coach'),
  file = path.join(root, 'wardrobe/wardrobe.json')
const coaches = ['mia', 'ethan', 'spark', 'atlas'],
  asked = process.argv.slice(2),
  wants = (part) => !asked.length || asked.includes(part),
  todo = coaches.filter(wants)
const order = { shoes: 10, bottom: 20, top: 30, dress: 30, accessory: 80 },
  layer = { scale: 2, trim: true },
  tidy = (rect) => rect.map((v) => Math.round(v * 2) / 2)
const known = fs.existsSync(file)
  ? JSON.parse(fs.readFileSync(file, 'utf8'))
  : { bodies: {}, waveBodies: {}, items: [] }
const out = {
    bodies: known.bodies,
    waveBodies: known.waveBodies,
    items: known.items.filter((i) => !todo.includes(i.coachId)),
  },
  s = await studio(root)
const save = async (name, svg) => tidy((await s.save(`wardrobe/${name}.webp`, page(svg), layer)).rect)

function headSheet(coach, style) {
  const sheet = cells(coach),
    [x, y, w, h] = frames[coach].rect
  return (
    f`<svg xmlns="http://www.w3.org/2000/svg" width="${sheet.width}" height="${sheet.height}">` +
    sheet.cells
      .map(
        (c) =>
          f`<svg x="${c.x}" y="${c.y}" width="${c.w}" height="${c.h}" viewBox="${x} ${y} ${w} ${h}" preserveAspectRatio="none">` +
          head(coach, style, c.state) +
          '</svg>',
      )
      .join('') +
    '</svg>'
  )
}
for (const coach of todo) {
  out.bodies[`body_${coach}`] = await save(`body_${coach}`, body(coach))
  out.waveBodies[`body_wave_${coach}`] = await save(`body_wave_${coach}`, body(coach, { withoutWavingArm: true }))
  for (const [slot, list] of Object.entries(items[coach]))
    for (const [id, name, priceGold, swatch, draw] of list) {
      const item = {
        id,
        slot,
        gender: sexOf[coach],
        coachId: coach,
        name,
        priceGold,
        order: order[slot] ?? 0,
        asset: id,
        swatch,
      }
      if (slot === 'hair') {
        await s.save(`wardrobe/${id}.webp`, headSheet(coach, id), { scale: 1, quality: 0.8 })
        const back = hairBack(coach, id)
        if (back) Object.assign(item, { backAsset: `${id}_back`, backRect: await save(`${id}_back`, back) })
      } else {
        const made = draw(coach)
        item.dstRect = await save(id, made.rest ?? made)
        if (made.wave)
          Object.assign(item, {
            waveAsset: `${id}_wave`,
            waveDstRect: await save(`${id}_wave`, made.wave),
            sleeveStyle: made.sleeveStyle,
            sleeveColor: made.sleeveColor,
            ...(made.sleeveCuff && { sleeveCuff: made.sleeveCuff }),
          })
      }
      out.items.push(item)
    }
  const style = `${coach}_hair_default`,
    [x, y, z] = frames[coach].close,
    worn = ['shoes', 'bottom', 'top']
      .map((k) => {
        const d = items[coach][k][0][4](coach)
        return d.rest ?? d
      })
      .join('')
  await s.save(`outfits/stage/${coach}.webp`, page(hairBack(coach, style) + body(coach) + worn + head(coach, style)), {
    scale: 1.5,
  })
  await s.save(`portraits/${coach}.webp`, portraitSheet(coach, 256), { scale: 1, quality: 0.84 })
  await s.save(`coach_${coach}.png`, page(portrait(coach, {}), [x, y, z, z]), {
    width: 320,
    height: 320,
    type: 'image/png',
  })
  console.log(coach)
}
if (wants('accessories'))
  for (const [key, { stage, draw }] of Object.entries(accessories)) {
    await s.save(`outfits/${key}.webp`, draw(), { scale: 4, quality: 0.9 })
    if (stage) fs.copyFileSync(path.join(root, `outfits/${key}.webp`), path.join(root, `outfits/stage/${key}.webp`))
  }
if (wants('backdrops'))
  for (const [key, draw] of Object.entries(backdrops))
    await s.save(`wardrobe/${key}.webp`, draw(), { scale: 2.4, quality: 0.8 })
out.items.sort((a, b) => coaches.indexOf(a.coachId) - coaches.indexOf(b.coachId))
fs.writeFileSync(
  file,
  '{\n' +
    ['bodies', 'waveBodies'].map((k) => `"${k}": ${JSON.stringify(out[k])}`).join(',\n') +
    ',\n"items": [\n' +
    out.items.map((i) => JSON.stringify(i)).join(',\n') +
    '\n]\n}\n',
)
await s.close()
