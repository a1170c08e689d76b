import { readFile } from 'node:fs/promises'
import { type Browser, chromium, type Page } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../tools/browser.mjs'

let pieces: ViteDevServer
let browser: Browser

beforeAll(async () => {
  pieces = await createServer({ logLevel: 'error', server: { port: 0, hmr: false } })
  await pieces.listen()
  browser = await chromium.launch({ executablePath: findBrowser() })
  // The very first page comes once all libraries are bundled for it.
  await (await browser.newPage()).goto(`${pieces.resolvedUrls!.local[0]}dev.html`, { timeout: 0 })
})
afterAll(async () => {
  await browser?.close()
  await pieces?.close()
})

/** A finger that goes from place to place, as browsers tell of it. */
async function finger(page: Page) {
  const session = await page.context().newCDPSession(page)
  const touch = (type: string, touchPoints: { x: number; y: number; radiusX?: number; radiusY?: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type: type as 'touchMove', touchPoints })
  return {
    press: (x: number, y: number, radius = 1) => touch('touchStart', [{ x, y, radiusX: radius, radiusY: radius }]),
    async slide(from: [number, number], to: [number, number]) {
      for (let step = 1; step <= 10; step++) {
        const [x, y] = from.map((start, axis) => start + ((to[axis]! - start) * step) / 10) as [number, number]
        await touch('touchMove', [{ x, y }])
      }
    },
    lift: () => touch('touchEnd', []),
  }
}

test('a finger slides on to the point that it means, and plays it with a swipe', async () => {
  const page = await browser.newPage({ viewport: { width: 412, height: 915 }, hasTouch: true, isMobile: true })
  await page.goto(`${pieces.resolvedUrls!.local[0]}dev.html?board-pieces`)
  await page.waitForSelector('[data-key="dev.board"] canvas')
  const { press, slide, lift } = await finger(page)

  await press(200, 200)
  await slide([200, 200], [232, 254])
  await page.getByText('H4', { exact: true }).waitFor()
  await lift()
  await page.getByText('Swipe down to play, up to cancel').waitFor()
  expect(await page.locator('strong').textContent()).toBe('H4')

  await press(120, 150)
  await slide([120, 150], [120, 210])
  await page.getByText('Release to play').waitFor()
  await lift()
  await page.getByText('Undo').waitFor()
})

test('a thumb at the edge of a board leaves the buttons of screen readers alone', async () => {
  const page = await browser.newPage({ viewport: { width: 412, height: 915 }, hasTouch: true, isMobile: true })
  await page.goto(`${pieces.resolvedUrls!.local[0]}dev.html?board-pieces`)
  const toggle = page.locator('[data-key="dev.board"] [aria-expanded]').first()
  const { x, y } = (await toggle.boundingBox())!
  const { press, lift } = await finger(page)
  await press(x + 6, y, 14)
  await lift()
  await page.waitForTimeout(400)
  expect(await toggle.getAttribute('aria-expanded')).toBe('false')
})

test('a page can be used as soon as its dialog closes', async () => {
  const page = await browser.newPage({ viewport: { width: 412, height: 915 }, hasTouch: true, isMobile: true })
  await page.goto(`${pieces.resolvedUrls!.local[0]}dev.html?kit&part=overlays`)
  await page.addStyleTag({ content: '* { transition-duration: 20s !important }' })
  await page.locator('[data-key=dialog]').tap()
  await page.getByRole('button', { name: 'Close' }).tap({ force: true })
  await page.locator('.overlay-shade[data-closed]').waitFor()
  const { x, y } = (await page.locator('[data-key=ask]').boundingBox())!
  await page.touchscreen.tap(x + 20, y + 10)
  await page.locator('[data-key="confirm.cancel"]').waitFor({ timeout: 15_000 })
})

test('a card goes out as a sharp picture of what it shows', async () => {
  const page = await browser.newPage({ viewport: { width: 412, height: 915 }, acceptDownloads: true })
  await page.goto(`${pieces.resolvedUrls!.local[0]}dev.html?kit&part=games`)
  await page.locator('[data-key=card]').click()
  const sent = page.waitForEvent('download')
  await page.locator('[data-key="card.share"]').click()
  const png = await readFile(await (await sent).path())

  // Paper, wood, and the stone in the middle of the board.
  const colors = await page.evaluate(
    async (bytes) => {
      const picture = await createImageBitmap(await (await fetch(bytes)).blob())
      const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
      context.drawImage(picture, 0, 0)
      const at = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)]
      return { width: picture.width, paper: at(5, 1400), wood: at(450, 600), stone: at(540, 562) }
    },
    `data:image/png;base64,${png.toString('base64')}`,
  )
  expect(colors.width).toBe(1080)
  expect(Math.min(...colors.paper)).toBeGreaterThan(220)
  expect(colors.wood[0]! - colors.wood[2]!).toBeGreaterThan(80)
  expect(Math.max(...colors.stone)).toBeLessThan(60)
})
