import { chromium, type Page } from 'playwright-core'
import { startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, keyed, signIn } from './app.ts'
import { timeOf, traceMainThread } from './main-thread.ts'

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

/** A finger that throws the map down, again and again; it flies on by itself for a second and a half. */
async function fling(page: Page) {
  const placeOf = () => keyed(page, 'ladder.map.scroll').evaluate((map) => map.scrollTop)
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', timestamp: number, y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, timestamp, touchPoints: y === undefined ? [] : [{ x: 200, y }] })
  const before = await placeOf()
  for (let turn = 0; turn < 4; turn++) {
    let time = Date.now() / 1000
    await touch('touchStart', time, 250)
    for (let y = 290; y <= 730; y += 40) {
      time += 0.008
      await touch('touchMove', time, y)
    }
    await touch('touchEnd', time + 0.004)
    await page.waitForTimeout(1400)
  }
  if (before - (await placeOf()) < 5000) throw new Error('The map has not flown')
}

const frame = 1_000_000 / 60

/** Main-thread milliseconds a frame while the map flies past: 19 of 20 frames take no longer. */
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
    const events = await traceMainThread(page, () => fling(page))
    const tasks = events.filter(({ name }) => name === 'RunTask')
    const start = Math.min(...tasks.map(({ ts }) => ts))
    const frames: number[] = []
    for (const task of tasks) {
      const index = Math.floor((task.ts - start) / frame)
      frames[index] = (frames[index] ?? 0) + timeOf(task)
    }
    const times = Array.from(frames, (time = 0) => time).sort((a, b) => a - b)
    return times[Math.floor(times.length * 0.95)]!
  } finally {
    await browser.close()
    await server.close()
  }
}

export const figures: Figures = {
  'ladder.scroll': async () => ({ value: await scrollLadder(), unit: 'ms' }),
}
