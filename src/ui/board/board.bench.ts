import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import type { BoardPoint } from '#core/go/stone.ts'
import { findBrowser } from '../../../tools/browser.mjs'
import type { Figures } from '../../../tools/figure.ts'
import { project } from './shape/camera.ts'
import { wholeBoard } from './shape/extent.ts'
import { boardGeometry, placeOf } from './shape/geometry.ts'

export const figures: Figures = {
  /** What a person's tap costs the main thread until the stone is drawn, on a full tilted board of a sharp phone. */
  'board.tap-to-paint': async () => ({ value: await tapToPaint(), unit: 'ms' }),
}

// Free points in a black and a white stripe of stones, in turns; none of these moves captures.
const freePoints: readonly BoardPoint[] = [0, 3, 6, 9, 12].flatMap((row) => [
  { column: 9, row },
  { column: 3, row },
])

async function tapToPaint(): Promise<number> {
  const outDir = await mkdtemp(join(tmpdir(), 'board-bench-'))
  await build({ logLevel: 'error', build: { outDir, rollupOptions: { input: 'dev.html' } } })
  const server = await preview({ logLevel: 'error', build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage({ viewport: { width: 412, height: 915 }, deviceScaleFactor: 3, hasTouch: true })
    const costs: number[] = []
    for (let round = 0; round < 3; round++) {
      await page.goto(`${server.resolvedUrls!.local[0]}dev.html?board&position=full&bare`)
      await page.waitForSelector('canvas')
      await page.waitForTimeout(500)
      for (const point of freePoints) costs.push(await costOfTap(page, point))
    }
    return costs.sort((a, b) => a - b)[Math.floor(costs.length / 2)]!
  } finally {
    await browser.close()
    await server.close()
    await rm(outDir, { recursive: true })
  }
}

async function costOfTap(page: Page, point: BoardPoint): Promise<number> {
  const { x, y, width } = (await page.locator('[data-key="dev.board"]').boundingBox())!
  const place = placeOf(boardGeometry(width, 19, wholeBoard(19)), point.column, point.row)
  const target = project({ side: width, vanishing: 0.5, x, y }, place)
  const session = await page.context().newCDPSession(page)
  // Time on the processor, so that a busy machine measures the same.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [target] })
  await setTimeout(50)
  const before = await worked()
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await page.waitForSelector(`main[data-tapped="${point.column},${point.row}"]`)
  await setTimeout(100)
  const after = await worked()
  await session.detach()
  return after - before
}
