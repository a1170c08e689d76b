// @ts-nocheck Drawings: nearly every value is a coordinate.
// Turns drawings into pictures with the browser, and measures them on the way.
import fs from 'node:fs'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../browser.mjs'

export async function studio(folder) {
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  /** Draws svg at a scale; with trim it keeps only what is painted. Gives back that rectangle, in the drawing's own units. */
  const draw = (svg, { scale = 1, trim = false, type = 'image/webp', quality = 0.86, width, height }) =>
    page.evaluate(
      async ({ svg, scale, trim, type, quality, width, height }) => {
        const image = new Image()
        image.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
        await image.decode()
        const c = document.createElement('canvas'),
          w = width ?? Math.round(image.width * scale),
          h = height ?? Math.round(image.height * scale)
        c.width = w
        c.height = h
        const g = c.getContext('2d', { willReadFrequently: true })
        g.drawImage(image, 0, 0, w, h)
        URL.revokeObjectURL(image.src)
        if (!trim) return { data: c.toDataURL(type, quality), rect: [0, 0, w / scale, h / scale] }
        const a = g.getImageData(0, 0, w, h).data
        let l = w,
          r = 0,
          t = h,
          b = 0
        for (let y = 0; y < h; y++)
          for (let x = 0; x < w; x++)
            if (a[(y * w + x) * 4 + 3] > 2) {
              if (x < l) l = x
              if (x > r) r = x
              if (y < t) t = y
              if (y > b) b = y
            }
        l = Math.max(0, l - 1)
        t = Math.max(0, t - 1)
        r = Math.min(w, r + 2)
        b = Math.min(h, b + 2)
        const o = document.createElement('canvas')
        o.width = r - l
        o.height = b - t
        o.getContext('2d').drawImage(c, -l, -t)
        return { data: o.toDataURL(type, quality), rect: [l / scale, t / scale, (r - l) / scale, (b - t) / scale] }
      },
      { svg, scale, trim, type, quality, width, height },
    )
  return {
    async save(name, svg, options = {}) {
      const { data, rect } = await draw(svg, options),
        file = path.join(folder, name),
        bytes = Buffer.from(data.split(',')[1], 'base64')
      fs.mkdirSync(path.dirname(file), { recursive: true })
      fs.writeFileSync(file, bytes)
      return { rect, size: bytes.length }
    },
    close: () => browser.close(),
  }
}
