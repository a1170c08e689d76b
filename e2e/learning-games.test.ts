import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed } from './app.ts'
import { tapBoard } from './board.ts'
import { enter, newAccount } from './games.ts'
import { layBoardsFlat } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

async function openAsGuest(path: Parameters<typeof reach>[1]) {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await reach(page, path)
  return page
}

test('corner sequences are walked by tap and by chip on every board', async () => {
  const page = await openAsGuest('/joseki')
  const board = keyed(page, 'joseki.board')
  const chips = page.locator('[data-key^="joseki.move."]:visible')
  for (const size of [19, 13, 9]) {
    await keyed(page, `joseki.size.${size}`).tap()
    await board.waitFor()
    await expect.poll(() => keyed(page, 'joseki.back').isDisabled()).toBe(true)
    await chips.first().tap()
    await expect.poll(() => keyed(page, 'joseki.back').isDisabled()).toBe(false)
    await chips.first().tap()
    await keyed(page, 'joseki.start').tap()
    await expect.poll(() => keyed(page, 'joseki.start').isDisabled()).toBe(true)
  }
  // On 19 lines the first family begins at Q16 and goes on at R14.
  await keyed(page, 'joseki.size.19').tap()
  await board.waitFor()
  await tapBoard(board, 'A1', { size: 19, margin: 0.035 })
  await tapBoard(board, 'R14', { size: 19, margin: 0.035 })
  await expect.poll(() => keyed(page, 'joseki.back').isDisabled()).toBe(false)
})

test('a capture game is lost, completes the lesson, begins again, and is left', async () => {
  const page = await app.openDevice()
  await enter(page, app.origin, await newAccount(app.server, 'Ann'), '/learn')
  // Whoever knows the game may begin anywhere.
  const skip = page.getByRole('dialog').getByText('Skip prerequisite lessons?')
  await keyed(page, 'learn.node.14').tap()
  await skip.waitFor()
  await keyed(page, 'confirm.cancel').tap()
  await skip.waitFor({ state: 'hidden' })
  await keyed(page, 'learn.node.8').tap()
  await keyed(page, 'confirm.accept').tap()
  const status = keyed(page, 'capture.status')
  const result = keyed(page, 'capture.result')
  // Stones along the edge are soon taken.
  const points = ['1', '2', '9', '8'].flatMap((row) => [...'ABCDEFGHJ'].map((column) => `${column}${row}`))
  const lose = async () => {
    for (const point of points) {
      await expect
        .poll(async () => (await result.isVisible()) || /Your move|Can't/.test(await status.innerText()))
        .toBe(true)
      if (await result.isVisible()) break
      await tapBoard(keyed(page, 'capture.board'), point, { size: 9, margin: 0.065 })
    }
    await result.getByText(/The opponent captured 5 first/).waitFor()
  }
  await lose()
  await result.getByText('Lesson complete').waitFor()
  await keyed(page, 'capture.again').tap()
  await status.getByText('Your move').waitFor()
  await result.waitFor({ state: 'hidden' })
  await lose()
  await page.goBack()
  await page.locator('[data-key="learn.node.8"][data-status="completed"]:visible').waitFor()
})
