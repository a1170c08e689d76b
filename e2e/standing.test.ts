import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { getPlayer } from '../server/players/players.ts'
import { settleRatings } from '../server/ranks/strength.ts'
import { newPlayer } from '../server/testing/server.ts'
import { journeyApp, keyed } from './app.ts'
import { type Account, enter, newAccount, play, resign, yourTurn } from './games.ts'
import { reach } from './ways.ts'

const app = journeyApp()

/** Rated games that are over: each against somebody else, all of them won. */
async function win({ id }: Account, games: number) {
  const { home } = app.server
  for (let game = 0; game < games; game++) {
    const opponent = await newPlayer(home, { rank: '12k' })
    await home.database.query('update players set rated_games = 5 where id = $1', [opponent.id])
    const [player, other] = [await getPlayer(home, id), await getPlayer(home, opponent.id)]
    await settleRatings(
      home,
      [
        { player, isHouse: false, result: 1 },
        { player: other, isHouse: false, result: 0 },
      ],
      { recordId: opponent.id, reason: 'RESIGN', moveCount: 150 },
    )
  }
}

const goHome = async (page: Page) => {
  await page.goto(`${app.origin}/home`)
  await keyed(page, 'home.open_play').waitFor()
}

test('wins move the rating, and the first medal and title are told of at home, once', async () => {
  const account = await newAccount(app.server, 'Mika', '12k')
  const page = await app.openDevice()
  // So far there is nothing to tell, and the device knows it.
  await enter(page, app.origin, account, '/achievements')
  await page.getByText('Earned 0/46').waitFor()

  await win(account, 10)
  await app.server.home.database.query('delete from title_progress')
  // The next day the app asks for medals by itself.
  const tomorrow = Date.now() + 24 * 3_600_000
  vi.useFakeTimers({ toFake: ['Date'], now: tomorrow })
  onTestFinished(() => void vi.useRealTimers())
  await page.clock.setFixedTime(tomorrow)
  await page.reload()
  await goHome(page)
  const dialog = keyed(page, 'titles.awardDialog')
  await dialog.getByRole('button', { name: 'Later' }).tap()
  await page.getByText('New medals earned: 4').waitFor()
  await dialog.waitFor({ state: 'hidden' })
  // The news belongs to the home page.
  await keyed(page, 'tab.more').tap()
  await page.getByText(/New medals earned/).waitFor({ state: 'hidden', timeout: 1000 })
  await goHome(page)
  await page.waitForTimeout(1500)
  expect(await dialog.count()).toBe(0)
  expect(await page.getByText(/New medals earned/).count()).toBe(0)

  await reach(page, '/achievements')
  await page.getByText('Earned 4/46').waitFor()
  await reach(page, '/titles')
  await keyed(page, 'titles.item.T_REGULAR').getByRole('button', { name: 'Wear' }).tap()
  await keyed(page, 'titles.worn').getByText('Rising Player').waitFor()

  await reach(page, '/rating')
  await page.getByText('10 rated · 10W 0L').waitFor()
  await expect.poll(() => page.locator('[data-key^="rating.history."]:visible').count()).toBe(10)
  await keyed(page, 'rating.trend.chart').waitFor()
  await keyed(page, 'rating.standing').tap()
  await keyed(page, `rating.leaderboard.${account.id}`).getByText('Rising Player').waitFor()
})

test('a game of the strength test is left, taken up again, and its result is told as a range', async () => {
  const account = await newAccount(app.server, 'Noa', '20k')
  const page = await app.openDevice()
  await enter(page, app.origin, account, '/assessment/ai')
  await page.getByText('Rosa · 25 kyu').tap()
  await keyed(page, 'rank_assessment.confirm').tap()
  await yourTurn(page).waitFor()

  await page.goBack()
  await keyed(page, 'online.leave.confirm').tap()
  await page.getByText('In progress').first().waitFor()
  await page.getByText('Rosa · 25 kyu').tap()
  await yourTurn(page).waitFor()
  // A game counts from its eleventh move on.
  const roomId = new URL(page.url()).pathname.split('/').at(-1)!
  const movesOf = async () => {
    await yourTurn(page).waitFor()
    return (await account.session(roomId)).moves.map(({ vertex }: { vertex: string }) => vertex)
  }
  for (let taken = await movesOf(); taken.length < 11; taken = await movesOf()) {
    const free = ['C3', 'G7', 'C7', 'G3', 'E5', 'E3', 'E7', 'C5', 'G5', 'D4', 'F6', 'F4'].find(
      (vertex) => !taken.includes(vertex),
    )
    await play(page, free!, 9)
  }
  await resign(page)
  await page.getByText('You lose').first().waitFor()
  // The next opponent waits there, not in another game against this one.
  expect(await keyed(page, 'game_result.rematch_request').count()).toBe(0)
  await keyed(page, 'game_result.lobby').tap()
  await page.getByText('About 25 kyu or weaker').waitFor()
  await page.getByText('Retry available').first().waitFor()
  await keyed(page, 'rank_assessment.history').tap()
  await page.getByText('Included in the reference result').waitFor()
})
