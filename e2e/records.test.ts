import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { beginQuickGame, enter, newAccount, resign, yourTurn } from './games.ts'

const app = journeyApp({ gameTime: '0+1000x2' })

test('a game that has ended goes out as a picture, opens as a record, and is shown to friends, not to strangers', async () => {
  const page = await beginQuickGame(app, 9)
  await yourTurn(page).waitFor()
  await resign(page)
  await keyed(page, 'game_result.share_poster').tap()
  const download = page.waitForEvent('download')
  await keyed(page, 'game_result_poster.share').and(page.locator(':enabled')).tap()
  expect((await download).suggestedFilename()).toMatch(/^kaloran-game-\w+\.png$/)
  await page.getByRole('button', { name: 'Close' }).last().tap()

  await keyed(page, 'game_result.close').tap()
  await keyed(page, 'match.review.report').tap()
  await page.waitForURL('**/game-records/*/report')
  const { pathname } = new URL(page.url())
  await keyed(page, 'review.board').waitFor()

  // A friend without the app reads the code on the poster.
  const friend = await app.openDevice()
  const [share] = await app.server.home.database.query<{ token: string }>('select token from game_shares')
  await friend.goto(`${app.origin}/g/${share!.token}`)
  const position = keyed(friend, 'game_record.position')
  const last = await position.innerText()
  expect(Number(/\d+/.exec(last))).toBeGreaterThan(11)
  await keyed(friend, 'game_record_back').tap()
  await expect.poll(() => position.innerText()).not.toBe(last)

  const stranger = await app.openDevice()
  await enter(stranger, app.origin, await newAccount(app.server, 'Eve'), pathname)
  await stranger.getByText('This game is not among yours').waitFor()
})
