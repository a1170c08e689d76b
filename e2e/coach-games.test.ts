import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { journeyApp, keyed, tapTwice } from './app.ts'
import { meetCoach, move, put, status, yourTurn } from './coach-games.ts'
import { type Account, enter, newAccount } from './games.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

async function sitDown(): Promise<[Page, Account]> {
  const account = await newAccount(app.server, 'Ann')
  const page = await app.openDevice()
  await enter(page, app.origin, account, '/play')
  await meetCoach(page)
  return [page, account]
}

test('a whole game on nine lines ends with two passes and a count, and the server keeps it', async () => {
  const [page, { id }] = await sitDown()
  // Nobody else plays into the corners, and a game of fewer moves is not counted.
  for (const label of ['E5', 'A1', 'J9', 'A9', 'J1']) await put(page, label)
  const result = keyed(page, 'coach_play.result')
  do await move(page, () => keyed(page, 'coach_play.pass').tap())
  while (await status(page).getByText('Your turn').isVisible())
  await result.getByText(/Rough score: Black \d+\.\d\s·\sWhite \d+\.\d/).waitFor()
  // What the coach is heard saying is read here.
  await result.getByText('Spark:').waitFor()
  await expect
    .poll(() => app.server.home.database.query('select source from game_records where player_id = $1', [id]))
    .toEqual([{ source: 'COACH' }])
})

test('a game that was closed in the middle stands as it was, and can be given up', async () => {
  const [page] = await sitDown()
  await put(page, 'E5')
  await put(page, 'A1')
  const again = await page.context().newPage()
  await page.close()
  await again.goto(app.origin)
  await reach(again, '/coach/play')
  await again.getByText('9×9 · 4 moves').tap()
  await yourTurn(again)
  await tapTwice(keyed(again, 'coach_play.resign'))
  await keyed(again, 'coach_play.resign.confirm').tap()
  await keyed(again, 'coach_play.result').getByText('Invalid game: 10 moves or fewer, no result recorded').waitFor()
  await keyed(again, 'coach_play.again').tap()
  await keyed(again, 'coach_play.saved').getByText('Game over').waitFor()
})

test('a game in a private window, which has no files of its own, outlasts a reload', async () => {
  const page = await app.openDevice()
  await page.addInitScript(() => {
    navigator.storage.getDirectory = async () => {
      throw new DOMException('Security error when calling GetDirectory', 'SecurityError')
    }
  })
  await enter(page, app.origin, await newAccount(app.server, 'Ann'), '/play')
  await meetCoach(page)
  await put(page, 'E5')
  await page.reload()
  await yourTurn(page)
  expect(await status(page).getAttribute('data-moves')).toBe('2')
})

test('a game goes on though the engine’s file was damaged', async () => {
  const [page] = await sitDown()
  await put(page, 'E5')
  await page.evaluate(async () => {
    let folder = await navigator.storage.getDirectory()
    for (const name of ['support', 'katago', 'models']) folder = await folder.getDirectoryHandle(name)
    for await (const file of folder.values()) {
      const content = await (file as FileSystemFileHandle).createWritable({ keepExistingData: true })
      await content.write({ type: 'write', position: 1000, data: new Uint8Array(1000) })
      await content.close()
    }
  })
  await reach(page, '/coach/play')
  await page.getByText('9×9 · 2 moves').tap()
  await put(page, 'A1')
})

test('the engine looks at the position for the player, and the game waits', async () => {
  const [page] = await sitDown()
  await put(page, 'E5')
  await keyed(page, 'coach_play.estimate').tap()
  await keyed(page, 'ai.estimate_summary_card').waitFor()
  await page.goBack()
  await keyed(page, 'coach_play.resume').tap()
  await put(page, 'A1')
})

test('hints last for a day, and moves are taken back five times', async () => {
  const [page, { id }] = await sitDown()
  const { home } = app.server
  await home.database.query(
    `insert into resource_uses (player_id, resource, use_id, day)
       select player_id, 'COACH_PLAY_HINT', 'used-' || number, day from resource_uses, generate_series(1, 199) number
       where player_id = $1 and resource = 'COACH_PLAY_SESSION'`,
    [id],
  )
  await keyed(page, 'coach_play.hint').tap()
  await keyed(page, 'coach_play.hint_show').tap()
  await keyed(page, 'coach_play.candidate.1').tap()
  await keyed(page, 'coach_play.variation_next').tap()
  await page.getByText('Return to game').tap()
  await keyed(page, 'coach_play.resume').tap()
  for (let undos = 1; undos <= 5; undos++) {
    await put(page, 'E5')
    await keyed(page, 'coach_play.undo').tap()
    await page.getByText(`Undo: ${undos}`).waitFor()
  }
  await put(page, 'E5')
  expect(await keyed(page, 'coach_play.undo').isDisabled()).toBe(true)
  await keyed(page, 'coach_play.hint').tap()
  await keyed(page, 'coach_play.game').getByText('today').waitFor()
  await yourTurn(page)
  expect(await keyed(page, 'coach_play.hint_show').isVisible()).toBe(false)
})
