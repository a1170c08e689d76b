import { chromium, type Page } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, enterAsGuest, keyed } from './app.ts'

interface LayoutShift extends PerformanceEntry {
  readonly value: number
  readonly sources: readonly { readonly node?: Node }[]
}

/**
 * How long it takes from a tap on a lesson of the course until its first step stands there, and whether anything has
 * moved afterwards.
 */
const tapLesson = (page: Page) =>
  page.evaluate(async () => {
    let shift = 0
    let openedAt = Number.POSITIVE_INFINITY
    const observer = new PerformanceObserver((list) => {
      for (const { startTime, value, sources } of list.getEntries() as LayoutShift[]) {
        // The course lies below by then, and says that the lesson was begun.
        const isInFront = sources.some(({ node }) => !node?.parentElement?.closest('[inert]'))
        if (startTime > openedAt && isInFront) shift += value
      }
    })
    observer.observe({ type: 'layout-shift' })
    const start = performance.now()
    document.querySelector<HTMLElement>('[data-key="learn.node.1"]')!.click()
    const sentence = '[data-key="lesson.board"] canvas, [data-key="lesson-coach-sentence"]:not(:empty)'
    while (document.querySelectorAll(sentence).length < 2) await new Promise(requestAnimationFrame)
    openedAt = performance.now()
    await new Promise((done) => setTimeout(done, 1500))
    observer.disconnect()
    return { milliseconds: openedAt - start, shift }
  })

async function openLesson(): Promise<number> {
  const server = await startTestServer(built)
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const times: number[] = []
    for (let device = 0; device < 5; device++) {
      const context = await browser.newContext({
        viewport: { width: 412, height: 915 },
        isMobile: true,
        hasTouch: true,
        locale: 'en-US',
      })
      const page = await context.newPage()
      await page.goto(`http://localhost:${server.home.port}`)
      await enterAsGuest(page)
      await keyed(page, 'tab.learn').tap()
      await keyed(page, 'learn.node.1').waitFor()
      // While somebody looks at the course, the next lesson comes to the device.
      await page.waitForTimeout(1500)
      const { milliseconds, shift } = await tapLesson(page)
      if (shift > 0) throw new Error(`What stood there has moved: ${shift}`)
      times.push(milliseconds)
      await context.close()
    }
    return times.sort((a, b) => a - b)[2]!
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'lesson.open': async () => ({ value: await openLesson(), unit: 'ms' }),
}
