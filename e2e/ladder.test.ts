import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { isJsonMap } from '#core/json.ts'
import { type LadderGroup, parseLadderGroupSession } from '#features/problem-modes/ladder/ladder-service.ts'
import { journeyApp, keyed, signIn } from './app.ts'
import { layBoardsFlat, playSolution, tapPoint, wrongMoveOf } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp()

const board = 'ladder.problem.board'

/** Hears which groups the server opens, and answers one after the other. */
function overhearGroups(page: Page): () => Promise<LadderGroup> {
  const groups: LadderGroup[] = []
  page.on('response', async (response) => {
    const body: unknown = response.url().endsWith('/graphql') && (await response.json().catch(() => undefined))
    const session = isJsonMap(body) && isJsonMap(body.data) && body.data.startLadderGroup
    if (session) groups.push(parseLadderGroupSession(session).group)
  })
  return () => vi.waitFor(() => groups.shift() ?? Promise.reject(new Error('No group yet')), { timeout: 25_000 })
}

/** Taps a group once the map has come to rest. Closed groups say that they are: a finger does not mind. */
async function tapGroup(page: Page, groupNo: number) {
  await page.locator('[data-key^="ladder.node."][data-state="current"]:visible').tap({ trial: true })
  await keyed(page, `ladder.node.${groupNo}`).tap({ force: true })
}

/** Who passes a group faster than anybody can is not in the ranking: this player was at it for a while. */
const takeTime = () =>
  app.server.home.database.query(`update ladder_sessions set started_at = started_at - interval '1 minute'`)

test('climbs two groups with a hint, a mistake and a network that goes away', async () => {
  // Else the map glides, and its groups breathe.
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await layBoardsFlat(page)
  const openedGroup = overhearGroups(page)
  await page.goto(app.origin)
  await signIn(page)
  await page.waitForURL('**/home')
  await reach(page, '/ladder')
  await tapGroup(page, 2)
  await keyed(page, 'ladder.locked').waitFor()
  await tapGroup(page, 1)

  const [first, missed, ...others] = (await openedGroup()).slots.map(({ problem }) => problem)
  await takeTime()
  await keyed(page, 'ladder.toolbar.hint').tap()
  await page.getByText('Correct point marked').waitFor()
  expect(await keyed(page, 'ladder.toolbar.hint').locator('small').textContent()).toBe('9')
  await playSolution(page, board, first!)

  // The next one comes by itself, until the player wants to say when.
  await page.locator('[data-key="ladder.problem.indicator.1"][aria-current]:visible').waitFor()
  await keyed(page, 'ladder.advance.settings').tap()
  await keyed(page, 'ladder.advance.confirm').tap()
  await keyed(page, 'ladder.advance.confirm').waitFor({ state: 'hidden' })
  await tapPoint(page, board, missed!, wrongMoveOf(missed!))
  // Words stay for whoever wants no motion, too.
  const reading = await page.locator('.verdict').evaluate((verdict) => getComputedStyle(verdict).animationDuration)
  expect(Number.parseFloat(reading)).toBeGreaterThan(1)
  await keyed(page, 'ladder.confirmWrong').tap()
  await playSolution(page, board, missed!)
  for (const problem of others) {
    await keyed(page, 'ladder.nextProblem').tap()
    await playSolution(page, board, problem)
  }
  await keyed(page, 'ladder.nextGroup').tap()

  await page.waitForURL('**/ladder/group/2')
  const second = await openedGroup()
  expect(second.groupNo).toBe(2)
  await takeTime()
  await page.route('**/graphql', (route) => route.abort())
  await playSolution(page, board, second.slots[0]!.problem)
  await keyed(page, 'ladder.progressSync.retry').waitFor()
  // The app goes away with what it could not tell, and comes back when there is a network again.
  await page.unroute('**/graphql')
  await page.goto(`${app.origin}/ladder`)
  const findInRanking = async (group: string) => {
    await keyed(page, 'ladder.ranking').tap()
    await keyed(page, 'ladder.leaderboard.me').first().getByText(group).waitFor()
  }
  await findInRanking('Group 2')
  await page.keyboard.press('Escape')
  await keyed(page, 'ladder.leaderboard').waitFor({ state: 'hidden' })
  await tapGroup(page, 2)
  const { progress, slots } = await openedGroup()
  expect(progress.solvedMask).toBe(1)
  for (const [index, { problem }] of slots.slice(1).entries()) {
    if (index > 0) await keyed(page, 'ladder.nextProblem').tap()
    await playSolution(page, board, problem)
  }
  await keyed(page, 'ladder.backToMap').tap()
  await page.locator('[data-key="ladder.node.3"][data-state="current"]:visible').waitFor()
  await findInRanking('Group 3')
})
