import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BoardPoint } from '#core/go/stone.ts'
import { isJsonMap } from '#core/json.ts'
import type { Problem } from '#core/problems/problem.ts'
import { type LadderGroup, parseLadderGroupSession } from '#features/problem-modes/ladder/ladder-service.ts'
import { problemRegion, withStarPoint } from '#features/problems/board/problem-region.ts'
import { cropExtent } from '#ui/board/shape/extent.ts'
import { boardGeometry, placeOf } from '#ui/board/shape/geometry.ts'
import { journeyApp, keyed, signIn } from './app.ts'
import { layBoardsFlat, solutionOf, wrongMoveOf } from './solving.ts'

const app = journeyApp()

/** The group that the server has opened last. */
function overhearGroup(page: Page): () => LadderGroup {
  let group: LadderGroup | undefined
  page.on('response', async (response) => {
    const body: unknown = response.url().endsWith('/graphql') && (await response.json().catch(() => undefined))
    const session = isJsonMap(body) && isJsonMap(body.data) && body.data.startLadderGroup
    if (session) group = parseLadderGroupSession(session).group
  })
  return () => group!
}

async function tapPoint(page: Page, problem: Problem, { column, row }: BoardPoint) {
  const board = page.locator('[data-key="ladder.problem.board"]:visible > :not([data-leaving]) .flat')
  const box = (await board.boundingBox())!
  const region = problemRegion(problem, false)
  const extent = cropExtent(problem.boardSize, (region && withStarPoint(region, problem.boardSize)) ?? null, 0)
  await board.tap({ position: placeOf(boardGeometry(box.width, problem.boardSize, extent), column, row) })
}

const message = (page: Page, tone: string) => page.locator(`[data-key="problems.message"][data-tone="${tone}"]:visible`)

async function solve(page: Page, problem: Problem) {
  for (const [index, point] of solutionOf(problem).entries()) {
    if (index > 0) await message(page, 'plain').waitFor()
    await tapPoint(page, problem, point)
  }
  await message(page, 'right').waitFor()
}

/** Taps a group once the map has come to rest. Groups breathe, and closed ones say that they are: a finger does not mind. */
async function tapGroup(page: Page, groupNo: number) {
  const group = keyed(page, `ladder.node.${groupNo}`)
  const heightOf = async () => (await group.boundingBox())!.y
  for (let [before, now] = [0, await heightOf()]; Math.abs(now - before) > 2; [before, now] = [now, await heightOf()]) {
    await page.waitForTimeout(300)
  }
  await page.locator('.launch').waitFor({ state: 'hidden' })
  await group.tap({ force: true })
}

/** Waits until a problem lies there to be solved. */
const opened = (page: Page, index: number) =>
  page.locator(`[data-key="ladder.problem.indicator.${index}"][aria-current]:visible`).waitFor()

test('climbs two groups with a hint, a mistake and a network that goes away', async () => {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  const group = overhearGroup(page)
  await page.goto(app.origin)
  await signIn(page)
  await page.waitForURL('**/home')
  await page.goto(`${app.origin}/ladder`)
  await tapGroup(page, 2)
  await keyed(page, 'ladder.locked').waitFor()
  await tapGroup(page, 1)

  await opened(page, 0)
  const [first, second, ...others] = group().slots.map(({ problem }) => problem)
  await keyed(page, 'ladder.toolbar.hint').tap()
  await page.getByText('Correct point marked').waitFor()
  expect(await keyed(page, 'ladder.toolbar.hint').locator('small').textContent()).toBe('9')
  await solve(page, first!)

  // The next one comes by itself, until the player wants to say when.
  await opened(page, 1)
  await keyed(page, 'ladder.advance.settings').tap()
  await keyed(page, 'ladder.advance.confirm').tap()
  await keyed(page, 'ladder.advance.confirm').waitFor({ state: 'hidden' })
  await tapPoint(page, second!, wrongMoveOf(second!))
  await message(page, 'wrong').waitFor()
  await keyed(page, 'ladder.confirmWrong').tap()
  await solve(page, second!)
  for (const [index, problem] of others.entries()) {
    await keyed(page, 'ladder.nextProblem').tap()
    await opened(page, index + 2)
    await solve(page, problem)
  }
  await keyed(page, 'ladder.nextGroup').tap()

  await page.waitForURL('**/ladder/group/2')
  await opened(page, 0)
  expect(group().groupNo).toBe(2)
  await page.route('**/graphql', (route) => route.abort())
  await solve(page, group().slots[0]!.problem)
  await keyed(page, 'ladder.progressSync.retry').waitFor()
  // The app goes away with what it could not tell, and comes back when there is a network again.
  await page.unroute('**/graphql')
  await page.goto(`${app.origin}/ladder`)
  await tapGroup(page, 2)
  await opened(page, 1)
  expect(group().progress.solvedMask).toBe(1)
  for (const [index, { problem }] of group().slots.slice(1).entries()) {
    await opened(page, index + 1)
    await solve(page, problem)
    if (index < 3) await keyed(page, 'ladder.nextProblem').tap()
  }
  await keyed(page, 'ladder.backToMap').tap()
  await page.locator('[data-key="ladder.node.3"][data-state="current"]:visible').waitFor()
  await keyed(page, 'ladder.ranking').tap()
  expect(await keyed(page, 'ladder.leaderboard.me').first().textContent()).toContain('Group 3')
})
