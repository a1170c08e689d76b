import { expect, test } from 'vitest'
import { roomsOf } from '../server/rooms/all.ts'
import { startGame } from '../server/rooms/game/seats.ts'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { enter, newAccount } from './games.ts'

const app = journeyApp({ housePlayers: false, watchDelayMs: 1000 })

test('a live game is watched by its link, over a new start of the server, to its end', async () => {
  const [ann, bo, eve] = await Promise.all(['Ann', 'Bo', 'Eve'].map((name) => newAccount(app.server, name)))
  const roomId = await beginGame(ann!, bo!)
  await roomsOf(app.server.home).change(roomId, startGame)
  const moves = 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ')
  const playOn = async (from: number, to: number) => {
    for (let move = from; move < to; move++) await [ann!, bo!][move % 2]!.play(roomId, moves[move]!)
  }
  await playOn(0, 4)

  // Somebody at the server hands out the links.
  const page = await app.openDevice()
  await page.goto(`${app.origin}/dev/games`)
  const link = await page.getByRole('link', { name: /Ann/ }).getAttribute('href')
  await enter(page, app.origin, eve!, '/spectate')
  await page.getByRole('tab', { name: 'Enter link' }).tap()
  await keyed(page, 'spectate.open_link').tap()
  await keyed(page, 'play.watch_input').fill(app.origin + link)
  await keyed(page, 'play.watch_start').tap()
  const status = keyed(page, 'watch').locator('[data-status]')
  await keyed(page, 'watch').getByText('Ann').waitFor()
  await expect.poll(() => status.innerText()).toBe('Live')
  await keyed(page, 'watch').getByText('Live with a 1-second delay').waitFor()

  await keyed(page, 'watch').getByRole('button', { name: 'Previous' }).tap()
  await page.getByText('Reviewing 3/4').waitFor()
  await playOn(4, 6)
  await page.getByText('Reviewing 3/6').waitFor()

  await app.server.restart()
  await playOn(6, 11)
  await page.getByText('Reviewing 3/11').waitFor()
  await keyed(page, 'watch').getByRole('button', { name: 'Live', exact: true }).tap()
  await bo!.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
  await keyed(page, 'watch.result_summary').getByText('Black wins by resignation').waitFor()
})

test('a famous game replays by itself', async () => {
  const page = await app.openDevice()
  await enter(page, app.origin, await newAccount(app.server, 'Eve'), '/spectate')
  await keyed(page, 'spectate.featured.game-01').tap()
  await keyed(page, 'featured.move_info').getByText('Start of game').waitFor()
  for (const _ of [1, 2, 4]) await keyed(page, 'featured.speed').tap()
  await keyed(page, 'featured.play').tap()
  await keyed(page, 'featured.move_info').getByText('Move 3').waitFor()
  // To the end, where the game's story is told.
  await keyed(page, 'featured').getByText('White wins by resignation').waitFor({ timeout: 60_000 })
  await keyed(page, 'featured').getByText('A ladder starts in the upper left').waitFor()
})
