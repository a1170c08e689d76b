import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import sharp from 'sharp'

/** Puts ours beside or in place of what Capacitor has written; a newer Capacitor that writes otherwise is noticed. */
export function edit(file: string, changes: readonly (readonly [from: string, to: string])[]) {
  let text = readFileSync(file, 'utf8')
  for (const [from, to] of changes) {
    if (!text.includes(from)) throw new Error(`${file} has no ${JSON.stringify(from)}`)
    text = text.replaceAll(from, () => to)
  }
  writeFileSync(file, text)
}

const icon = 'public/assets/icon/app_icon.svg'
const paper = '#f5f9ff'

/** How much of a picture the icon takes, and how round it is, by a part of the picture's name. */
const forms = [
  ['splash', 1 / 4, 0.22],
  // A phone shows only the middle of the upper layer, cut to its own form.
  ['foreground', 2 / 3, 0],
  ['AppIcon', 1, 0],
  ['round', 1, 0.5],
  ['', 1, 0.22],
] as const

/** Draws every icon and start picture of a project anew, each in the size that it has. */
export async function drawPictures(folder: string) {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.png'))
  for (const name of names) {
    const file = path.join(folder, name)
    const { width, height } = await sharp(file).metadata()
    const [, share, rounding] = forms.find(([part]) => name.includes(part))!
    const side = Math.round(Math.min(width, height) * share)
    const mask = `<svg width="${side}" height="${side}"><rect width="100%" height="100%" rx="${side * rounding}"/></svg>`
    const input = await sharp(icon, { density: 300 })
      .resize(side, side)
      .composite([{ input: Buffer.from(mask), blend: 'dest-in' }])
      .png()
      .toBuffer()
    const background = name.includes('splash') ? paper : { r: 0, g: 0, b: 0, alpha: 0 }
    const picture = await sharp({ create: { width, height, channels: 4, background } })
      .composite([{ input }])
      .png()
      .toBuffer()
    const isOpaque = (await sharp(picture).stats()).isOpaque
    // The App Store takes no icon that could be seen through.
    writeFileSync(file, isOpaque ? await sharp(picture).removeAlpha().png().toBuffer() : picture)
  }
}
