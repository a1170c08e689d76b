import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed, signIn } from './app.ts'
import { meetCoach } from './coach-games.ts'
import { beginQuickGame, chooseMore } from './games.ts'
import { reach } from './ways.ts'

const app = journeyApp()

/** Another window, in which the page has arranged itself. */
async function resize(page: Page, width: number, height: number) {
  await page.setViewportSize({ width, height })
  await page.waitForTimeout(500)
}

const sizeOf = async (page: Page, board: string) => (await keyed(page, board).boundingBox())!

test('boards on half a screen are large enough for a finger', async () => {
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await page.goto(app.origin)
  await signIn(page)
  await reach(page, '/play')
  await meetCoach(page)
  await resize(page, 360, 400)
  expect((await sizeOf(page, 'coach_play.board')).width).toBeGreaterThan(180)

  await resize(page, 412, 915)
  await reach(page, '/ladder')
  await keyed(page, 'ladder.node.1').tap()
  await keyed(page, 'ladder.problem.board').waitFor()
  await resize(page, 360, 400)
  expect((await sizeOf(page, 'ladder.problem.board')).height).toBeGreaterThan(140)
})

test('what a lesson says can be read in a low window', async () => {
  const page = await app.openDevice()
  await page.goto(app.origin)
  await enterAsGuest(page)
  await page.goto(`${app.origin}/learn/play/forest-08`)
  const words = keyed(page, 'lesson-coach-sentence')
  await words.waitFor()
  await resize(page, 600, 250)
  const isLastLineOpen = await words.evaluate((element) => {
    const { left, right, bottom } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint((left + right) / 2, bottom - 2))
  })
  expect(isLastLineOpen).toBe(true)
  await resize(page, 412, 380)
  expect((await words.boundingBox())!.width).toBeGreaterThan(160)
})

test('an online game can be played on half a screen, and its questions stay while the phone is turned', async () => {
  const page = await beginQuickGame(app, 9)
  await resize(page, 360, 400)
  expect((await sizeOf(page, 'online.game_board')).width).toBeGreaterThan(180)
  await resize(page, 412, 915)
  await chooseMore(page, 'pass')
  await keyed(page, 'online.pass.confirm').waitFor()
  await resize(page, 915, 412)
  await keyed(page, 'confirm.cancel').tap()
  await keyed(page, 'online.resign').tap()
  await resize(page, 412, 915)
  await keyed(page, 'confirm.accept').tap()
  await page.getByText('You lose').waitFor()
})
