/** Draws the seamless kaya wood of the boards: `npx tsx tools/make-wood.ts`. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { randomFrom } from '#core/random.ts'
import { findBrowser } from './browser.mjs'

const side = 1024
const light = [0xee, 0xc4, 0x78]
const dark = [0xe0, 0x96, 0x40]

const random = randomFrom(20_117)

/** Smooth noise from -1 to 1 over the unit square, with so many waves across and along; it repeats at the edges. */
function noise(across: number, along: number): (x: number, y: number) => number {
  const values = Float32Array.from({ length: across * along }, () => random() * 2 - 1)
  const at = (column: number, row: number) => values[(row % along) * across + (column % across)]!
  const ease = (t: number) => t * t * (3 - 2 * t)
  return (x, y) => {
    const u = (((x % 1) + 1) % 1) * across
    const v = (((y % 1) + 1) % 1) * along
    const [column, row] = [Math.floor(u), Math.floor(v)]
    const [s, t] = [ease(u - column), ease(v - row)]
    const top = at(column, row) * (1 - s) + at(column + 1, row) * s
    const bottom = at(column, row + 1) * (1 - s) + at(column + 1, row + 1) * s
    return top * (1 - t) + bottom * t
  }
}

const sway = noise(2, 2)
const waver = noise(9, 5)
const ringSpacing = noise(7, 1)
const ringDepth = noise(41, 3)
const fibre = noise(512, 14)
const fineFibre = noise(1024, 40)
const bloom = noise(4, 3)
const rings = 38

/** How dark the wood is, from 0 to 1. Each year's ring darkens slowly and ends in a thin line. */
function darkness(x: number, y: number): number {
  const bent = x + 0.012 * sway(x, y) + 0.0016 * waver(x, y)
  const age = rings * bent + 1.3 * ringSpacing(bent, 0)
  const ring = age - Math.floor(age)
  const lateWood = ring ** 4 * (1 - Math.max(0, (ring - 0.93) / 0.07) ** 2)
  return (
    0.3 +
    0.4 * lateWood * (0.75 + 0.5 * ringDepth(bent, y)) +
    0.1 * bloom(x, y) +
    0.1 * fibre(bent, y) +
    0.09 * fineFibre(bent, y)
  )
}

const pixels = new Uint8ClampedArray(side * side * 4)
for (let row = 0; row < side; row++) {
  for (let column = 0; column < side; column++) {
    const shade = Math.min(1, Math.max(0, darkness(column / side, row / side)))
    const at = (row * side + column) * 4
    for (let channel = 0; channel < 3; channel++) {
      pixels[at + channel] = light[channel]! + (dark[channel]! - light[channel]!) * shade
    }
    pixels[at + 3] = 255
  }
}

const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage()
const picture = await page.evaluate(
  ([encoded, side]) => {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = side
    const bytes = Uint8ClampedArray.from(atob(encoded), (character) => character.charCodeAt(0))
    canvas.getContext('2d')!.putImageData(new ImageData(bytes, side), 0, 0)
    return canvas.toDataURL('image/webp', 0.9)
  },
  [Buffer.from(pixels).toString('base64'), side] as const,
)
await browser.close()

mkdirSync('public/assets/board', { recursive: true })
writeFileSync('public/assets/board/kaya_wood.webp', Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64'))
