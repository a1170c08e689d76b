import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { businessDay } from '../server/business-day/business-day.ts'
import { journeyApp, keyed } from './app.ts'
import { giveUp, meetCoach, put } from './coach-games.ts'
import { enter, newAccount } from './games.ts'
import { playLesson } from './lessons.ts'
import { type Network, startNetwork } from './network.ts'
import { doneStone, solveStep, stone } from './path.ts'
import { overhearProblems, solve } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

/** That of the phone and that of the tablet. */
let networks: readonly [Network, Network]
beforeAll(async () => {
  networks = [await startNetwork(), await startNetwork()]
})
afterAll(() => Promise.all(networks.map((network) => network.close())))
afterEach(() => void vi.useRealTimers())

const aDay = 86_400_000

/** What was looked at with a network is on the device: the path, the course and its first lesson. */
async function lookAround(page: Page) {
  await reach(page, '/puzzle-path')
  await stone(page, 'forest', 1).waitFor()
  await reach(page, '/learn')
  await keyed(page, 'learn.node.1').tap()
  await keyed(page, 'lesson.body').waitFor()
  await page.goBack()
}

async function learnFirstLesson(page: Page) {
  await reach(page, '/learn')
  await keyed(page, 'learn.node.1').tap()
  await playLesson(page, 'forest-01')
  await page.goBack()
}

test('two devices learn without a network: each day counts, and nothing is lost or there twice', async () => {
  const evening = businessDay().nextResetAt.getTime() - 2 * 3_600_000
  vi.useFakeTimers({ toFake: ['Date'], now: evening })
  const ann = await newAccount(app.server, 'Ann')
  let phone = await app.openDevice({ reducedMotion: 'reduce', proxy: networks[0].proxy })
  const tablet = await app.openDevice({ reducedMotion: 'reduce', proxy: networks[1].proxy })
  const { given } = overhearProblems(phone)
  for (const page of [phone, tablet]) {
    await page.clock.install({ time: evening })
    await enter(page, app.origin, ann, '/home')
    await lookAround(page)
  }

  // On the train home: a daily problem and a step of the path here, a game there, and the same lesson on both.
  await reach(phone, '/problems/daily')
  await keyed(phone, 'daily.slot.0').tap()
  const problem = await given(0)
  await reach(tablet, '/play')
  await meetCoach(tablet)
  for (const page of [phone, tablet]) await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  for (const network of networks) network.cut()
  await solve(phone, 'challenge.problem.board', problem)
  await keyed(phone, 'result.waiting').waitFor()
  await reach(phone, '/puzzle-path')
  await stone(phone, 'forest', 1).tap()
  await solveStep(phone, 'forest-01')
  // Put away the moment that it is done.
  await phone.close()
  phone = await phone.context().newPage()
  // A start without a network says so.
  await phone.addLocatorHandler(phone.getByRole('button', { name: 'OK', exact: true }), (button) => button.tap())
  await phone.goto(app.origin)
  await reach(phone, '/puzzle-path')
  await doneStone(phone, 'forest', 1).waitFor()
  await learnFirstLesson(phone)
  for (const label of ['E5', 'A1', 'J9', 'A9', 'J1', 'E1']) await put(tablet, label)
  await giveUp(tablet)
  // The next evening there is still none.
  vi.setSystemTime(evening + aDay)
  await tablet.clock.fastForward(aDay)
  await learnFirstLesson(tablet)

  const { database } = app.server.home
  const known = async () => {
    const [row] = await database.query(
      `select (select string_agg((day - $2::date)::text, ' ' order by day) from learning_days where player_id = $1) as days,
         (select string_agg(course_slug || ' ' || item, ', ' order by course_slug) from lesson_completions
          where player_id = $1) as lessons,
         (select count(*)::int from problem_attempts where player_id = $1) as problems,
         (select count(*)::int from game_records where player_id = $1) as games,
         (select string_agg(source_ref, ' ' order by source_ref) from gold_entries where player_id = $1) as paid`,
      [ann.id, businessDay(new Date(evening)).date],
    )
    return row
  }
  expect(await known()).toEqual({ days: null, lessons: null, problems: 0, games: 0, paid: null })

  // On the third the tablet hears of the network first.
  vi.setSystemTime(evening + 2 * aDay)
  networks[1].restore()
  await tablet.clock.fastForward(aDay)
  await expect.poll(known).toMatchObject({ days: '1', lessons: 'studio-interactive forest-01', games: 1 })
  networks[0].restore()
  await phone.clock.fastForward(2 * aDay)
  const all = {
    days: '0 1',
    lessons: 'puzzle-path forest-01, studio-interactive forest-01',
    problems: 1,
    games: 1,
    paid: 'coach-game daily-problem lesson lesson',
  }
  await expect.poll(known).toEqual(all)
  for (const page of [tablet, phone]) {
    await page.goto(app.origin)
    await keyed(page, 'home.streak').getByText('2 days in a row').waitFor()
    await reach(page, '/puzzle-path')
    await doneStone(page, 'forest', 1).waitFor()
  }
  expect(await known()).toEqual(all)
})
