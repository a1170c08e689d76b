import type { Page } from 'playwright-core'
import { keyed } from './app.ts'
import { isMeasuring, isTask, type TraceEvent, timeOf, traceMainThread } from './main-thread.ts'

/** A finger that throws what scrolls, up or down; it flies on by itself for a second and a half. */
export async function throwOnce(page: Page, way: 'up' | 'down', flight = 1400) {
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', timestamp: number, y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, timestamp, touchPoints: y === undefined ? [] : [{ x: 200, y }] })
  const path = Array.from({ length: 13 }, (_, step) => (way === 'down' ? 250 + 40 * step : 730 - 40 * step))
  let time = Date.now() / 1000
  await touch('touchStart', time, path[0])
  for (const y of path.slice(1)) {
    time += 0.008
    await touch('touchMove', time, y)
  }
  await touch('touchEnd', time + 0.004)
  await page.waitForTimeout(flight)
  await session.detach()
}

const frame = 1_000_000 / 60

/** Main-thread milliseconds a frame while what has this key flies past: 19 of 20 frames take no longer. */
export async function scrollingTime(page: Page, key: string): Promise<number> {
  const placeOf = () => keyed(page, key).evaluate((scroller) => scroller.scrollTop)
  const before = await placeOf()
  const events = await traceMainThread(page, async () => {
    for (let turn = 0; turn < 4; turn++) await throwOnce(page, 'down')
  })
  if (before - (await placeOf()) < 3000) throw new Error('Nothing has flown')
  const tasks = events.filter(isTask)
  const start = Math.min(...tasks.map(({ ts }) => ts))
  const frames: number[] = []
  const add = (event: TraceEvent, time: number) => {
    const index = Math.floor((event.ts - start) / frame)
    frames[index] = (frames[index] ?? 0) + time
  }
  for (const task of tasks) add(task, timeOf(task))
  for (const event of events.filter(isMeasuring)) add(event, -timeOf(event))
  const times = Array.from(frames, (time = 0) => time).sort((a, b) => a - b)
  return times[Math.floor(times.length * 0.95)]!
}
