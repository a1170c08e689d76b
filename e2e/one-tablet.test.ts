import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed, register, signIn } from './app.ts'
import { doneStone, solveStep } from './path.ts'
import { layBoardsFlat } from './solving.ts'
import { playOneOf, startTraining } from './training.ts'
import { reach } from './ways.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }], housePlayers: false })

async function openTraining(page: Page) {
  await reach(page, '/play')
  await keyed(page, 'play.guest.ai').or(keyed(page, 'play.training')).tap()
  await page.locator('[data-key="training.start"]:enabled').waitFor()
}

/** Whether whoever is here finds the first stone of the path done, and a game to go on with. */
async function found(page: Page) {
  await openTraining(page)
  const hasGame = await keyed(page, 'training.resume_game').isVisible()
  await reach(page, '/puzzle-path')
  await page.locator('[data-key="scene-solve"]:enabled').waitFor()
  return { hasGame, hasPath: await doneStone(page, 'forest', 1).isVisible() }
}

async function signOut(page: Page) {
  await reach(page, '/more')
  await page.getByRole('button', { name: 'Sign out' }).tap()
  await keyed(page, 'confirm.accept').tap()
  await keyed(page, 'login.submit').waitFor()
}

test('on one tablet each finds what is theirs, and nothing of the others', async () => {
  const [all, nothing] = [
    { hasGame: true, hasPath: true },
    { hasGame: false, hasPath: false },
  ]
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await openTraining(page)
  await startTraining(page)
  await playOneOf(page, ['E5'])
  await reach(page, '/puzzle-path')
  await keyed(page, 'scene-solve').tap()
  await solveStep(page, 'forest-01')
  await keyed(page, 'puzzle-complete-return').tap()

  // The child goes away as the mother signs in, and the father registers where she has signed out.
  await reach(page, '/more')
  await keyed(page, 'more.login').tap()
  await signIn(page)
  await page.waitForURL('**/home')
  await signOut(page)
  await register(page, 'Father')
  expect(await found(page)).toEqual(nothing)
  await signOut(page)

  await enterAsGuest(page)
  expect(await found(page)).toEqual(all)
  await reach(page, '/more')
  await keyed(page, 'more.login').tap()
  await register(page, 'Child')
  expect(await found(page)).toEqual(all)
  await signOut(page)

  await enterAsGuest(page)
  expect(await found(page)).toEqual(nothing)
})
