import type { Page } from 'playwright-core'
import { afterEach, expect, test, vi } from 'vitest'
import { presentProblem } from '#features/problems/problem-source.ts'
import { businessDay } from '../server/business-day/business-day.ts'
import { enterAsGuest, journeyApp, keyed, loseNetwork, signIn, tapTwice } from './app.ts'
import { layBoardsFlat, overhearProblems, playSolution, solve, tapPoint, wrongMoveOf } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp()

afterEach(() => void vi.useRealTimers())

const practiceBoard = 'problems.solve.board'
const playerBoard = 'challenge.problem.board'

/** A phone whose boards lie flat, with everything that the server hands out. */
async function openApp(enter: (page: Page) => Promise<void>) {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  const problems = overhearProblems(page)
  await page.goto(app.origin)
  await enter(page)
  await page.waitForURL('**/home')
  return { page, ...problems }
}

/** On to the next problem of a session; `number` counts from 1. */
async function goTo(page: Page, number: number) {
  const next = keyed(page, 'problems.toolbar.next')
  // A double tap leaves no problem out.
  await (number === 2 ? tapTwice(next) : next.tap())
  await keyed(page, 'rpg.practice.objective').getByText(`${number}/10`).waitFor()
}

test('a guest solves the first three problems, on boards that are not full yet', async () => {
  const { page, given } = await openApp(enterAsGuest)
  // The app turns a guest's problems as chance will have it.
  await page.evaluate('Math.random = () => 0')
  await reach(page, '/problems')
  await keyed(page, 'problems.grade.30k').tap()
  await keyed(page, 'problems.toolbar.autoNext').tap()
  for (const index of [0, 1, 2]) {
    await solve(page, practiceBoard, presentProblem(await given(index), true, 0))
    if (index < 2) await keyed(page, 'problems.toolbar.next').tap()
  }
  await page.getByText("That's 3 puzzles in a row!").waitFor()
  for (let index = 0; index < 10; index++) {
    expect((await given(index)).initialStones.length).toBeLessThan(10)
    await keyed(page, 'problems.toolbar.next').tap()
  }
})

test('a player solves ten of a grade, and two mistakes come back the next day until they are solved alone', async () => {
  const { page, given, forget } = await openApp(signIn)
  await reach(page, '/problems')
  await keyed(page, 'problems.grade.28k').tap()
  await keyed(page, 'problems.toolbar.autoNext').tap()
  for (let index = 0; index < 10; index++) {
    const problem = await given(index)
    if (index === 3 || index === 7) await tapPoint(page, practiceBoard, problem, wrongMoveOf(problem))
    else await solve(page, practiceBoard, problem)
    if (index < 9) await goTo(page, index + 2)
  }
  await keyed(page, 'problems.toolbar.finish').tap()
  await keyed(page, 'practice.summary').getByText('Solved 8/10').waitFor()
  await keyed(page, 'series.missed.1').waitFor()
  await keyed(page, 'app_bar.back').tap()
  await keyed(page, 'problems.grade.28k').and(page.getByLabel('Solved 8')).waitFor()

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 24 * 3_600_000 })
  await reach(page, '/review/queue')
  await keyed(page, 'review.stats').getByText('2 mistakes').waitFor()
  forget()
  await keyed(page, 'review.start').tap()
  const hinted = await given(0)
  await keyed(page, 'problems.toolbar.hint').tap()
  await solve(page, practiceBoard, hinted)
  await keyed(page, 'problems.toolbar.next').tap()
  await solve(page, practiceBoard, await given(1))
  await keyed(page, 'app_bar.back').tap()
  await keyed(page, 'review.stats').getByText('1 mistake').waitFor()
  forget()
  await keyed(page, 'review.start').tap()
  expect((await given(0)).id).toBe(hinted.id)
  await solve(page, practiceBoard, await given(0))
  await keyed(page, 'app_bar.back').tap()
  await page.getByText('No problems waiting for review.').waitFor()

  await reach(page, '/home')
  await keyed(page, 'home.open_progress_stats').getByRole('button').first().tap()
  await page.getByText(/^Solved 10 \//).waitFor()
})

test('the solution is played through, and tried out from its middle', async () => {
  const { page, given } = await openApp(signIn)
  // Every problem of this grade takes several moves.
  await reach(page, '/problems')
  await keyed(page, 'problems.grade.8k').tap()
  const problem = await given(0)
  await tapPoint(page, practiceBoard, problem, wrongMoveOf(problem))
  await keyed(page, 'problems.research.exit').tap()
  await keyed(page, 'problems.solution.show').tap()
  const status = keyed(page, 'problems.solution.status')
  const steps = Number((await status.innerText()).split('/')[1])
  for (let step = 1; step <= steps; step++) {
    await keyed(page, 'problems.solution.next').tap()
    await status.getByText(`step ${step} /`).waitFor()
  }
  expect(await keyed(page, 'problems.solution.next').isDisabled()).toBe(true)

  await keyed(page, 'problems.solution.first').tap()
  await keyed(page, 'problems.solution.try').tap()
  await tapPoint(page, practiceBoard, problem, wrongMoveOf(problem))
  await keyed(page, 'problems.research.undo').tap()
  await keyed(page, 'problems.research.exit').tap()
  await keyed(page, 'problems.solution.end').tap()
  await solve(page, practiceBoard, problem)
})

test('a timed set counts what was right and what was wrong', async () => {
  const { page, given } = await openApp(signIn)
  await reach(page, '/problems/set')
  await keyed(page, 'problem_set.start').tap()
  for (let index = 0; index < 10; index++) {
    await keyed(page, 'problem_set.progress')
      .getByText(`Problem ${index + 1} of 10`)
      .waitFor()
    const problem = await given(index)
    if (index % 2 === 0) await playSolution(page, playerBoard, problem)
    else await tapPoint(page, playerBoard, problem, wrongMoveOf(problem))
  }
  await keyed(page, 'problem_set.correct').getByText('5 correct').waitFor()
})

test('the daily eight are there anew after midnight', async () => {
  const midnight = businessDay().nextResetAt.getTime()
  const evening = midnight - 10 * 60_000
  vi.useFakeTimers({ toFake: ['Date'], now: evening })
  const { page, given, forget } = await openApp(enterAsGuest)
  // What has been asked for already waits by the old clock.
  await page.clock.install({ time: evening })
  await page.reload()
  await reach(page, '/problems/daily')
  await keyed(page, 'daily.slot.0').tap()
  await solve(page, playerBoard, await given(0))
  await keyed(page, 'daily.next').tap()
  await page.waitForURL('**/problems/daily/1')
  forget()
  await page.locator('[data-page="/problems/daily/1"] [data-key="app_bar.back"]').tap()
  const daily = page.locator('[data-page="/problems/daily"]')
  await daily.getByText('1/8 completed').waitFor()

  vi.setSystemTime(midnight + 60_000)
  await page.clock.fastForward('11:00')
  await daily.getByText('0/8 completed').waitFor()
})

test('a stage cleared without a network waits on the device, and counts when the app is opened again', async () => {
  const { page, given } = await openApp(signIn)
  await reach(page, '/challenge/stages')
  await page.reload()
  await keyed(page, 'stages.1').tap()
  await playSolution(page, playerBoard, await given(0))
  // The sounds are here.
  await page.waitForLoadState('networkidle')
  await loseNetwork(page)
  for (const index of [1, 2, 3, 4]) await playSolution(page, playerBoard, await given(index))
  await keyed(page, 'stages.cleared').waitFor()
  await keyed(page, 'result.waiting').waitFor()
  const passed = () => app.server.home.database.query(`select stars from challenge_bests where challenge = 'STAGE 1'`)
  expect(await passed()).toEqual([])

  // Another start of the app, on its first page.
  const again = await page.context().newPage()
  await page.close()
  await again.context().setOffline(false)
  await again.goto(app.origin)
  await expect.poll(passed, { timeout: 20_000 }).toEqual([{ stars: 3 }])
})

test('a blitz goes on until its time is up', async () => {
  const { page, given } = await openApp(signIn)
  await page.clock.install()
  await reach(page, '/challenge/blitz')
  await keyed(page, 'run.start').tap()
  for (const index of [0, 1]) await playSolution(page, playerBoard, await given(index))
  await keyed(page, 'run.status')
    .getByText(/·\s+2$/)
    .waitFor()
  await page.clock.fastForward('01:30')
  await keyed(page, 'run.score').getByText('Solved 2 problems').waitFor()
  await page.getByText('New record!').waitFor()
})
