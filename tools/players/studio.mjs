// @ts-nocheck Drawings: nearly every value is a coordinate.
// Turns drawings into PNG files with few colours, with the help of the browser.
import fs from 'node:fs'
import path from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../browser.mjs'
import { png } from './png.mjs'

export async function studio(folder) {
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] })
  const page = await browser.newPage()
  const draw = (svg, size) =>
    page.evaluate(
      async ({ svg, size }) => {
        const image = new Image()
        image.src = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }))
        await image.decode()
        const c = document.createElement('canvas')
        c.width = c.height = size
        const g = c.getContext('2d', { willReadFrequently: true })
        g.drawImage(image, 0, 0, size, size)
        URL.revokeObjectURL(image.src)
        const d = g.getImageData(0, 0, size, size).data
        let s = ''
        for (let i = 0; i < d.length; i += 32768) s += String.fromCharCode(...d.subarray(i, i + 32768))
        return btoa(s)
      },
      { svg, size },
    )
  return {
    /** Writes a square picture and gives back its size in bytes. */
    async save(name, svg, size) {
      const bytes = png(Buffer.from(await draw(svg, size), 'base64'), size, size)
      const file = path.join(folder, name)
      fs.mkdirSync(path.dirname(file), { recursive: true })
      fs.writeFileSync(file, bytes)
      return bytes.length
    },
    close: () => browser.close(),
  }
}
