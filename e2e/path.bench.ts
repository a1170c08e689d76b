import { type CDPSession, chromium } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, enterAsGuest, keyed } from './app.ts'
import { scrollingTime, throwOnce } from './scrolling.ts'

/** What the page holds on to, once everything is gone that nobody needs. */
async function heldBy(session: CDPSession) {
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  const { nodes } = await session.send('Memory.getDOMCounters')
  return { kilobytes: usedSize / 1024, nodes }
}

/** A phone has so much less to give than the machine that measures. */
const slowness = 4

/** The sixty stones fly past on a phone that is four times slower, and leave nothing behind. */
async function scrollPath() {
  const server = await startTestServer(built)
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const viewport = { width: 412, height: 915 }
    const context = await browser.newContext({ viewport, deviceScaleFactor: 2, hasTouch: true, isMobile: true })
    const page = await context.newPage()
    await page.goto(`http://localhost:${server.home.port}`)
    await enterAsGuest(page)
    // The tab lies where the last button was: at once it would take the tap for a double one.
    await page.waitForTimeout(400)
    await keyed(page, 'tab.puzzle-path').tap()
    await keyed(page, 'puzzle-scene-scroll').waitFor()
    // First the coach says who they are, and what comes next.
    await page.waitForTimeout(7000)
    await page.locator('[data-key="coach-empty"]').waitFor({ state: 'attached' })
    const session = await context.newCDPSession(page)
    // The browser's own slowing counts the waiting of a busy machine as work.
    const time = slowness * (await scrollingTime(page, 'puzzle-scene-scroll'))

    const isAtEnd = (way: 'up' | 'down') =>
      keyed(page, 'puzzle-scene-scroll').evaluate(
        ({ scrollTop, scrollHeight, clientHeight }, way) =>
          way === 'down' ? scrollTop < 1 : scrollTop > scrollHeight - clientHeight - 1,
        way,
      )
    /** From the first stone to the last one and back. */
    const upAndDown = async () => {
      for (const way of ['down', 'up'] as const) while (!(await isAtEnd(way))) await throwOnce(page, way, 500)
    }
    await upAndDown()
    const before = await heldBy(session)
    for (let round = 0; round < 10; round++) await upAndDown()
    const after = await heldBy(session)
    const growth = after.kilobytes - before.kilobytes
    if (growth > 300 || after.nodes > before.nodes + 50) {
      throw new Error(`Scrolling leaves ${Math.round(growth)} kB and ${after.nodes - before.nodes} nodes behind`)
    }
    return time
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'path.scroll': async () => ({ value: await scrollPath(), unit: 'ms' }),
}
