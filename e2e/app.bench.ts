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
    const scripts: Promise<Buffer>[] = []
    page.on('response', (response) => {
      if (new URL(response.url()).pathname.endsWith('.js')) scripts.push(response.body())
    })
    await page.addInitScript(() => {
      const firstButton = '[data-key="login.submit"]'
      new MutationObserver((_, observer) => {
        if (!document.querySelector(firstButton)) return
        observer.disconnect()
        requestAnimationFrame(() => performance.mark('first-screen'))
      }).observe(document, { childList: true, subtree: true })
    })
    await page.goto(`http://localhost:${server.home.port}`, { waitUntil: 'commit' })
    const mark = await page.waitForFunction(() => performance.getEntriesByName('first-screen')[0]?.startTime)
    const milliseconds = (await mark.jsonValue()) as number
    const fetched = await Promise.all(scripts)
    return { milliseconds, kilobytes: fetched.reduce((sum, body) => sum + gzipSync(body).length, 0) / 1000 }
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'app.first-load': async () => ({ value: (await openApp()).kilobytes, unit: 'kB' }),
  'app.first-screen': async () => ({ value: (await openApp()).milliseconds, unit: 'ms' }),
}
