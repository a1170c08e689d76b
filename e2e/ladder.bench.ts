import { chromium, type Page } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, keyed, signIn } from './app.ts'
import { scrollingTime } from './scrolling.ts'

const groups = 300
const passed = 140

/** Has the server tell of a ladder that is longer than its own. */
const lengthenLadder = (page: Page) =>
  page.route('**/graphql', async (route) => {
    if (!route.request().postData()?.includes('ladderOverviewV2')) return route.fallback()
    const response = await route.fetch()
    const body = (await response.json()) as { data: { ladderOverviewV2: object } }
    Object.assign(body.data.ladderOverviewV2, { totalGroups: groups, highestPassed: passed, currentGroup: passed + 1 })
    return route.fulfill({ response, json: body })
  })

async function scrollLadder() {
  const server = await startTestServer(built)
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const viewport = { width: 412, height: 915 }
    const context = await browser.newContext({ viewport, deviceScaleFactor: 2, hasTouch: true, isMobile: true })
    const page = await context.newPage()
    await lengthenLadder(page)
    const origin = `http://localhost:${server.home.port}`
    await page.goto(origin)
    await signIn(page)
    await page.waitForURL('**/home')
    await page.goto(`${origin}/ladder`)
    await keyed(page, 'ladder.map.scroll').waitFor()
    await page.waitForTimeout(4000)
    return await scrollingTime(page, 'ladder.map.scroll')
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'ladder.scroll': async () => ({ value: await scrollLadder(), unit: 'ms' }),
}
