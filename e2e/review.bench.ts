import { chromium, type Page } from 'playwright-core'
import { pause } from '#core/alarm.ts'
import { ulid } from '#core/ids.ts'
import { ask, startTestServer } from '../server/testing/server.ts'
import { findBrowser } from '../tools/browser.mjs'
import type { Figures } from '../tools/figure.ts'
import { built, keyed } from './app.ts'
import { enter, newAccount } from './games.ts'
import { isTask, type TraceEvent, timeOf, traceMainThread, withEvents } from './main-thread.ts'

const moves =
  `qp pd cd dp cn dn dm co en do cm bn bm bo an ao am gh jc ie hd he hc gd fc fd gc ec eb db dc ed cb dd cc de ce cf bf
  cg bg bh ch ci dh dj dg df eg fh fg gf gg hg ih hh hj hi gj ii`.split(/\s+/)
const upload = `mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) {
  updateGameRecord(id: $id, input: $input) { id } }`
const request = `mutation requestGameAnalysis($id: ID!, $spec: GameAnalysisSpec!, $confirm: Boolean!) {
  requestGameAnalysis(id: $id, spec: $spec, confirmQuotaCharge: $confirm) { analysisId } }`
const progress = 'query gameAnalysis($id: ID!) { gameAnalysis(id: $id) { status errorCode } }'

/** A phone with the list of records, in which a game on 19 lines has been analysed. */
async function withAnalysedGame<T>(measure: (page: Page, openReview: () => Promise<number>) => Promise<T>): Promise<T> {
  const server = await startTestServer(built)
  const browser = await chromium.launch({ executablePath: findBrowser() })
  try {
    const account = await newAccount(server, 'Ann')
    const id = ulid()
    const nodes = moves.map((move, index) => `;${index % 2 ? 'W' : 'B'}[${move}]`).join('')
    const sgf = `(;GM[1]FF[4]SZ[19]KM[7.5]RU[chinese]RE[W+R]${nodes})`
    const input = { sgf, boardSize: 19, blackLabel: 'Ann', metadata: { origin: 'LOCAL_AI', playerColor: 'B' } }
    await ask(server.home, upload, { id, input }, account)
    const { data } = await ask(server.home, request, { id, spec: 'REVIEW_FULL_V1', confirm: true }, account)
    for (;;) {
      const { data: job } = await ask(server.home, progress, { id: data.analysisId }, account)
      if (job.status === 'SUCCEEDED') break
      if (job.status === 'FAILED') throw new Error(job.errorCode)
      await pause(500)
    }
    const viewport = { width: 412, height: 915 }
    const context = await browser.newContext({ viewport, deviceScaleFactor: 2, hasTouch: true, isMobile: true })
    const page = await context.newPage()
    // The workspace is measured, over which the coach would lay a page.
    await page.addInitScript(() => localStorage.setItem('review.coachLed.enabled', 'false'))
    await enter(page, `http://localhost:${server.home.port}`, account, '/game-records')
    const record = keyed(page, `game_record.${id}`)
    return await measure(page, async () => {
      await record.waitFor()
      await page.evaluate(() => {
        performance.clearMarks()
        addEventListener('click', () => performance.mark('tap'), { capture: true, once: true })
        new MutationObserver((_, observer) => {
          if (!document.querySelector('.game-curve .line')) return
          observer.disconnect()
          requestAnimationFrame(() => performance.mark('curve'))
        }).observe(document, { childList: true, subtree: true })
      })
      await record.tap()
      const time = await page.waitForFunction(() => {
        const [tap] = performance.getEntriesByName('tap')
        const [curve] = performance.getEntriesByName('curve')
        return tap && curve && curve.startTime - tap.startTime
      })
      return (await time.jsonValue())!
    })
  } finally {
    await browser.close()
    await server.close()
  }
}

/** From the tap until the first picture after it. */
function timeOfStep(events: readonly TraceEvent[]): number {
  const tap = events.find(({ name, args }) => name === 'EventDispatch' && args.data?.type === 'click')!
  const picture = events.find(({ name, ts }) => name === 'Commit' && ts > tap.ts)!
  const tasks = events.filter((event) => isTask(event) && event.ts + event.dur > tap.ts && event.ts < picture.ts)
  return tasks.reduce((sum, task) => sum + timeOf(task), 0)
}

const middle = (values: readonly number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

export const figures: Figures = {
  /** From the tap on a record until the curve of its game stands. */
  'review.open': () =>
    withAnalysedGame(async (page, openReview) => {
      const times: number[] = []
      for (let turn = 0; turn < 5; turn++) {
        times.push(await openReview())
        // As if the app had just been opened.
        await page.goBack()
        await keyed(page, 'game_records').waitFor()
        await page.reload()
        await page.waitForTimeout(2000)
      }
      return { value: middle(times), unit: 'ms' }
    }),
  /** What the main thread does from the tap on "next move" until the board shows it. */
  'review.step': () =>
    withAnalysedGame(async (page, openReview) => {
      await openReview()
      await keyed(page, 'review.move_first').tap()
      await page.waitForTimeout(2000)
      const next = (await keyed(page, 'review.move_next').boundingBox())!
      const times: number[] = []
      for (let move = 1; move < 40; move++) {
        const tasks = await traceMainThread(
          page,
          async () => {
            // A tap on the button itself would be watched by scripts on the page.
            await page.touchscreen.tap(next.x + next.width / 2, next.y + next.height / 2)
            await page.waitForTimeout(100)
          },
          withEvents,
        )
        times.push(timeOfStep(tasks))
      }
      return { value: middle(times), unit: 'ms' }
    }),
}
