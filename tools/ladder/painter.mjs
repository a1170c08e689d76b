// @ts-nocheck Drawings: nearly every value is a coordinate.
// Turns drawings into small pictures, with the browser.

import { chromium } from 'playwright-core'
import { findBrowser } from '../browser.mjs'
import { palettePng } from '../png.mjs'

export async function openPainter() {
  const browser = await chromium.launch({ executablePath: findBrowser() })
  const page = await browser.newPage()
  await page.evaluate(() => {
    window.draw = async (svg, width, height, from, part) => {
      const image = new Image()
      image.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width, height: part })
      const c = canvas.getContext('2d', { willReadFrequently: true })
      c.drawImage(image, 0, -from, width, height)
      return canvas
    }
    window.base64 = (bytes) => {
      let s = ''
      for (let i = 0; i < bytes.length; i += 32768) s += String.fromCharCode(...bytes.subarray(i, i + 32768))
      return btoa(s)
    }
  })
  return {
    browser,
    /** A drawing as WebP; from and part cut a strip out of a tall one. */
    webp: async (svg, width, height, quality = 0.8, from = 0, part = height) =>
      Buffer.from(
        await page.evaluate(
          async ([s, w, h, q, f, p]) => {
            const canvas = await window.draw(s, w, h, f, p)
            const blob = await new Promise((done) => canvas.toBlob(done, 'image/webp', q))
            return window.base64(new Uint8Array(await blob.arrayBuffer()))
          },
          [svg, width, height, quality, from, part],
        ),
        'base64',
      ),
    pixels: async (svg, width, height) =>
      Buffer.from(
        await page.evaluate(
          async ([s, w, h]) => {
            const canvas = await window.draw(s, w, h, 0, h)
            return window.base64(canvas.getContext('2d').getImageData(0, 0, w, h).data)
          },
          [svg, width, height],
        ),
        'base64',
      ),
    close: () => browser.close(),
  }
}

/** A PNG of at most 256 colours with transparency; a fine, regular grain keeps its gradients smooth. */
export function smallPng(pixels, width, height) {
  const count = new Map()
  for (let i = 0; i < pixels.length; i += 4)
    if (pixels[i + 3] > 3) {
      const k = pixels.readUInt32LE(i)
      count.set(k, (count.get(k) ?? 0) + 1)
    }
  // Split the widest heap of colours at its middle until there are 255.
  const measure = (list) => {
    let best = [0, 0]
    for (let c = 0; c < 4; c++) {
      let [low, high] = [255, 0]
      for (const e of list) {
        low = Math.min(low, e.c[c])
        high = Math.max(high, e.c[c])
      }
      if (high - low > best[0]) best = [high - low, c]
    }
    return { list, channel: best[1], weight: best[0] * list.reduce((s, e) => s + e.n, 0) ** 0.42 }
  }
  const heaps = [
    measure([...count].map(([k, n]) => ({ n, c: [k & 255, (k >>> 8) & 255, (k >>> 16) & 255, k >>> 24] }))),
  ]
  while (heaps.length < 255) {
    heaps.sort((a, b) => b.weight - a.weight)
    if (!heaps[0].weight) break
    const h = heaps.shift()
    h.list.sort((a, b) => a.c[h.channel] - b.c[h.channel])
    const half = h.list.reduce((s, e) => s + e.n, 0) / 2
    let sum = 0
    let cut = 0
    while (cut < h.list.length - 1 && sum + h.list[cut].n < half) {
      sum += h.list[cut].n
      cut++
    }
    cut = Math.max(1, Math.min(h.list.length - 1, cut))
    heaps.push(measure(h.list.slice(0, cut)), measure(h.list.slice(cut)))
  }
  const table = [
    [0, 0, 0, 0],
    ...heaps.map(({ list }) => {
      const n = list.reduce((s, e) => s + e.n, 0)
      return [0, 1, 2, 3].map((c) => Math.round(list.reduce((s, e) => s + e.c[c] * e.n, 0) / n))
    }),
  ]
  const known = new Map()
  const nearest = (r, g, b, a) => {
    const k = ((r << 22) ^ (g << 14) ^ (b << 6) ^ (a >> 2)) >>> 0
    let found = known.get(k)
    if (found === undefined) {
      let best = 1e9
      for (let i = 1; i < table.length; i++) {
        const c = table[i]
        const d = ((r - c[0]) ** 2 + (g - c[1]) ** 2 + (b - c[2]) ** 2) * (a / 255) + 1.6 * (a - c[3]) ** 2
        if (d < best) {
          best = d
          found = i
        }
      }
      known.set(k, found)
    }
    return found
  }
  const grain = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5].map((v) => (v - 7.5) / 3)
  const raw = Buffer.alloc((width + 1) * height)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const i = (y * width + x) * 4
      const g = Math.round(grain[(y & 3) * 4 + (x & 3)])
      const add = (v) => Math.max(0, Math.min(255, v + g))
      const a = pixels[i + 3]
      raw[y * (width + 1) + 1 + x] = a < 4 ? 0 : nearest(add(pixels[i]), add(pixels[i + 1]), add(pixels[i + 2]), a)
    }
  return palettePng(width, height, table, raw)
}
