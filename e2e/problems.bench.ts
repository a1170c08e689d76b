import { chromium, type Page } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, keyed, signIn } from './app.ts'

/** How long it takes from a tap on "next" until the next problem stands there and can be tapped. */
const tapNext = (page: Page) =>
  page.evaluate(async () => {
    const board = '[data-key="problems.solve.board"] > :not([data-leaving]) canvas'
    const before = document.querySelector(board)
    const start = performance.now()
    document.querySelector<HTMLElement>('[data-key="problems.toolbar.next"]')!.click()
    for (let shown = before; !shown || shown === before; shown = document.querySelector(board)) {
      await new Promise(requestAnimationFrame)
    }
    return performance.now() - start
  })

async function openProblems() {
  const server = await startTestServer(built)
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const context = await browser.newContext({ viewport: { width: 412, height: 915 }, hasTouch: true, locale: 'en-US' })
    const page = await context.newPage()
    const origin = `http://localhost:${server.home.port}`
    await page.goto(origin)
    await signIn(page)
    await page.waitForURL('**/home')
    await page.goto(`${origin}/problems/practice?startPractice=true&difficulty=15k&pool=GRADE`)
    await keyed(page, 'problems.solve.board').waitFor()
    const times: number[] = []
    for (let problem = 0; problem < 9; problem++) {
      await page.waitForTimeout(1000)
      times.push(await tapNext(page))
    }
    return times.sort((a, b) => a - b)[4]!
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'problems.open': async () => ({ value: await openProblems(), unit: 'ms' }),
}
