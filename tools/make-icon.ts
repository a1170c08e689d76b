/**
 * Draws the app's icon: `npx tsx tools/make-icon.ts`.
 * Two stones side by side on a corner of wood. The square is full; who shows it rounds it.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from './browser.mjs'

const folder = new URL('../public/assets/icon/', import.meta.url)

const lines = [176, 336]

const face = (x: number, y: number, eye: string, pupil: string, mouth: string, look: number) => `
  <g transform="translate(${x} ${y}) scale(1.15)">
    ${[-30, 30]
      .map(
        (eyeX) => `
        <ellipse cx="${eyeX}" cy="-12" rx="12.5" ry="18" fill="${eye}"/>
        <ellipse cx="${eyeX + look}" cy="-11" rx="7.5" ry="11" fill="${pupil}"/>
        <ellipse cx="${eyeX + look - 3}" cy="-17" rx="3.4" ry="4.4" fill="#fff"/>`,
      )
      .join('')}
    <path d="M-13 15Q0 28 13 15" fill="none" stroke="${mouth}" stroke-width="6" stroke-linecap="round"/>
  </g>`

const svg = `
<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">
  <defs>
    <linearGradient id="wood" x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stop-color="#f9dfae"/>
      <stop offset="1" stop-color="#e5b06a"/>
    </linearGradient>
    <radialGradient id="black" cx="0.34" cy="0.28" r="0.8">
      <stop offset="0" stop-color="#66707f"/>
      <stop offset="0.4" stop-color="#2c323b"/>
      <stop offset="1" stop-color="#0c0e11"/>
    </radialGradient>
    <radialGradient id="white" cx="0.34" cy="0.28" r="0.85">
      <stop offset="0" stop-color="#fff"/>
      <stop offset="0.55" stop-color="#f7f5ee"/>
      <stop offset="1" stop-color="#bcc3ce"/>
    </radialGradient>
  </defs>
  <rect width="512" height="512" fill="url(#wood)"/>
  <path d="${lines.map((at) => `M${at} 0V512M0 ${at}H512`).join('')}" stroke="#7c4f1b" stroke-width="7" opacity="0.5"/>
  <ellipse cx="340" cy="198" rx="132" ry="130" fill="#5c3609" opacity="0.3"/>
  <circle cx="336" cy="176" r="132" fill="url(#white)"/>
  <ellipse cx="180" cy="358" rx="132" ry="130" fill="#3d2205" opacity="0.4"/>
  <circle cx="176" cy="336" r="132" fill="url(#black)"/>
  ${face(326, 172, '#1a212c', '#1a212c', '#26303f', -2)}
  ${face(190, 330, '#fffcf0', '#0a111a', '#edf2ff', 3)}
</svg>`

/** The large one serves home screens and stores, the small one a browser's tab; the app shows the drawing itself. */
const sizes = { 'app_icon.png': 512, 'favicon.png': 64 }

await mkdir(folder, { recursive: true })
await writeFile(new URL('app_icon.svg', folder), svg.trim().replace(/\n\s*/g, '\n'))
const browser = await chromium.launch({ executablePath: findBrowser() })
for (const [name, size] of Object.entries(sizes)) {
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${svg}`)
  await page.screenshot({ path: new URL(name, folder).pathname })
  await page.close()
}
await browser.close()
