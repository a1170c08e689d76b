import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'

/** Opens the app on a new device, up to the first button that can be tapped. */
async function openApp() {
  const server = await startTestServer()
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const page = await browser.newPage({ viewport: { width: 412, height: 915 }, locale: 'en-US' })
    await page.addInitScript(() => {
      const firstButton = '[data-key="login.submit"]'
      new MutationObserver((_, observer) => {
        if (!document.querySelector(firstButton)) return
        observer.disconnect()
        requestAnimationFrame(() => performance.mark('first-screen'))
      }).observe(document, { childList: true, subtree: true })
    })
    await page.goto(`http://localhost:${server.home.port}`, { waitUntil: 'commit' })
    // More comes once the first page stands; that counts no more.
    const first = await page.waitForFunction(() => {
      const end = performance.getEntriesByName('first-screen')[0]?.startTime
      if (end === undefined) return undefined
      const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
      const scripts = files.filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd < end)
      return { milliseconds: end, scripts: scripts.map(({ name }) => name) }
    })
    const { milliseconds, scripts } = (await first.jsonValue())!
    const sizes = await Promise.all(scripts.map(async (url) => gzipSync(await (await fetch(url)).arrayBuffer()).length))
    return { milliseconds, kilobytes: sizes.reduce((sum, size) => sum + size, 0) / 1000 }
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'app.first-load': async () => ({ value: (await openApp()).kilobytes, unit: 'kB' }),
  'app.first-screen': async () => ({ value: (await openApp()).milliseconds, unit: 'ms' }),
}
