import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { beginGame } from '../server/testing/players.ts'
import { enterAsGuest, journeyApp, keyed } from './app.ts'
import { type Account, enter, newAccount } from './games.ts'
import { overhearProblems, solve } from './solving.ts'

const app = journeyApp({ housePlayers: false })

/** Waits until the four numbers of the home page say this. */
const standsAt = (page: Page, numbers: RegExp) =>
  expect
    .poll(async () => (await keyed(page, 'home.open_progress_stats').innerText()).replace(/\s+/g, ' '))
    .toMatch(numbers)

/** Taps each tile of the home page, sees where it leads, and comes back. */
async function follow(page: Page, tiles: readonly (readonly [tile: string, path: string])[]) {
  for (const [tile, path] of tiles) {
    const card = keyed(page, `home.${tile}`)
    await (tile === 'open_progress_stats' ? card.getByRole('button').first() : card).tap()
    await page.waitForURL(app.origin + path)
    await page.goBack()
    await page.waitForURL('**/home')
  }
}

/** A short game that counts; white resigns. */
async function playGame(black: Account, white: Account) {
  const roomId = await beginGame(black, white)
  await expect.poll(async () => (await black.session(roomId)).status).toBe('PLAYING')
  for (let move = 0; move < 12; move++) {
    const column = move % 2 ? 'F' : 'D'
    await (move % 2 ? white : black).play(roomId, `${column}${Math.floor(move / 2) + 1}`)
  }
  return {
    roomId,
    async end() {
      const { gameVersion: expectedGameVersion } = await white.session(roomId)
      const input = { roomId, clientCommandId: white.commandId(), expectedGameVersion }
      expect((await white.send('resignGame', input, '{ status }')).data.status).toBe('FINISHED')
    },
  }
}

test("a guest finds today's problems, and the ways into the app", async () => {
  const page = await app.openDevice()
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'home.open_problems').getByText('0/8 completed').waitFor()
  expect(await keyed(page, 'home.open_progress_stats').count()).toBe(0)

  await follow(page, [
    ['open_problems', '/problems/daily'],
    ['open_ladder', '/ladder'],
    ['open_learn', '/learn'],
    ['open_puzzle_path', '/puzzle-path'],
    ['open_play', '/play'],
    ['open_review', '/login?from=%2Freview%2Fqueue'],
    ['open_notifications', '/login?from=%2Fnotifications'],
    ['guest_sign_in', '/login'],
  ])
})

test('a player comes back to a running game, and sees what games and problems came to', async () => {
  const [ann, bo] = [await newAccount(app.server, 'Ann', '12k'), await newAccount(app.server, 'Bo', '12k')]
  const page = await app.openDevice()
  const { given } = overhearProblems(page)
  await enter(page, app.origin, ann, '/home')
  await standsAt(page, /^12 kyu Go rank — .* 0 Solved 0 Games/i)

  const game = await playGame(ann, bo)
  await page.reload()
  await keyed(page, 'home.resume_play').tap()
  await page.waitForURL(`**/play/${game.roomId}`)
  await keyed(page, 'online.turn').waitFor()
  await page.goBack()
  await keyed(page, 'online.leave.confirm').tap()
  await keyed(page, 'play.return_to_game').waitFor()
  await game.end()
  // Under the result of what has ended meanwhile lies the board, too.
  await keyed(page, 'play.return_to_game').tap()
  await keyed(page, 'game_result.title').waitFor()
  await page.goBack()
  await keyed(page, 'match.inplace_review_bar').waitFor()

  await page.goto(`${app.origin}/home`)
  await keyed(page, 'home.open_problems').tap()
  await keyed(page, 'daily.slot.0').tap()
  await solve(page, 'challenge.problem.board', await given(0))
  await page.goBack()
  await page.goBack()
  await keyed(page, 'home.open_problems').getByText('1/8 completed').waitFor()
  await standsAt(page, /100% Win rate 1 Solved 1 Games/i)
  await keyed(page, 'home.streak').getByText('Day one of a streak').waitFor()
  await expect.poll(() => keyed(page, 'home.resume_play').count()).toBe(0)

  // The next start begins with these numbers and these problems, whatever the network does.
  await page.route('**/graphql', (route) =>
    /userStats|learningSummary|dailyProblemSet/.test(route.request().postData()!) ? undefined : route.continue(),
  )
  await page.reload()
  await keyed(page, 'home.open_problems').getByText('1/8 completed').waitFor()
  await standsAt(page, /100% Win rate 1 Solved 1 Games/i)

  await follow(page, [
    ['open_progress_stats', '/progress'],
    ['open_records', '/game-records'],
    ['open_review', '/review/queue'],
    ['open_notifications', '/notifications'],
  ])
})

test('on a tablet held sideways the rail stands beside the pages', async () => {
  const page = await app.openDevice({ viewport: { width: 1024, height: 768 }, isMobile: false })
  await page.goto(app.origin)
  await enterAsGuest(page)
  const boxes = async () =>
    Promise.all(
      ['tablet_navigation.rail', 'home.open_problems', 'home.guest_progress'].map(async (key) => {
        await keyed(page, key).waitFor()
        return (await keyed(page, key).boundingBox())!
      }),
    )
  const [rail, problems, progress] = await boxes()
  expect([rail!.height, rail!.x + rail!.width <= problems!.x]).toEqual([768, true])
  expect(problems!.x + problems!.width).toBeLessThan(progress!.x)
})
