import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed, loseNetwork, signIn } from './app.ts'
import { layBoardsFlat } from './solving.ts'
import { movesPlayed, playOneOf, startTraining, tapPoint, yourMove } from './training.ts'
import { reach } from './ways.ts'

const app = journeyApp()

/** The training home of somebody whose device has the engine's weights. */
async function openTraining(): Promise<Page> {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await signIn(page)
  await page.waitForURL('**/home')
  await reach(page, '/ai/training')
  await page.locator('[data-key="training.start"]:enabled').waitFor()
  return page
}

const back = (page: Page) => keyed(page, 'app_bar.back').tap()

test('a guest plays at once, with a finger or with keys', async () => {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'home.open_play').tap()
  await keyed(page, 'play.guest.ai').tap()
  await startTraining(page)
  await playOneOf(page, ['E5'])
  // Where the server forbids this, the engine needs several times as long for a move.
  const runsCode = () => new WebAssembly.Module(Uint8Array.of(0, 97, 115, 109, 1, 0, 0, 0)) !== undefined
  expect(await page.workers()[0]?.evaluate(runsCode)).toBe(true)
  await keyed(page, 'training.board').getByRole('application').focus()
  // The first free point above the middle.
  for (let moves = 2; moves === 2; moves = await movesPlayed(page)) {
    await page.keyboard.press('ArrowUp')
    await page.keyboard.press('Enter')
  }
  await yourMove(page)
  await back(page)
  await keyed(page, 'training.board').waitFor({ state: 'hidden' })
  await keyed(page, 'training.resume_game').waitFor()
  await back(page)
  await keyed(page, 'play.guest').waitFor()
})

test('a guest sees without a network where a game turned', async () => {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'home.open_play').tap()
  await keyed(page, 'play.guest.ai').tap()
  await startTraining(page)
  await loseNetwork(page)
  for (const corner of ['J1', 'A9', 'A1', 'J9', 'A5', 'J5']) await playOneOf(page, [corner, 'B9', 'H1'])
  await keyed(page, 'training.resign').tap()
  await keyed(page, 'training.resign_confirm').tap()
  await keyed(page, 'local_ai_result.primary').tap()
  // A phone may end the app in the middle of it.
  await keyed(page, 'training.analyzing').waitFor()
  await page.reload()
  await keyed(page, 'training.resume_review').tap()
  const headline = keyed(page, 'review.headline')
  const mistake = headline.getByText(/^(This cost [\d.]+ points|The game turned here)$/)
  await mistake.waitFor({ timeout: 90_000 })
  // Who leaves before the mistakes were looked at again has what is known by now.
  await back(page)
  await keyed(page, 'training.mistakes').waitFor()
  await keyed(page, 'training.resume_review').tap()
  await keyed(page, 'training.share').waitFor()
  await headline.getByRole('button', { name: /^[A-J]\d$/ }).tap()
  await keyed(page, 'training.line').getByText('AI line: move 1').waitFor()
  await keyed(page, 'training.line_close').tap()
  await page.locator('[data-key^="training.key_move."]').first().tap()
  await mistake.waitFor()
})

test('a guest plays though the device has no room for anything more', async () => {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await page.evaluate(() => {
    for (let size = 2 ** 23, index = 0; size >= 1; index++) {
      try {
        localStorage.setItem(`other things ${index}`, 'x'.repeat(size))
      } catch {
        size /= 2
      }
    }
  })
  await keyed(page, 'home.open_play').tap()
  await keyed(page, 'play.guest.ai').tap()
  await startTraining(page)
  await playOneOf(page, ['E5'])
})

test('a warned player takes a mistake back, leaves, and goes on with the game later', async () => {
  const page = await openTraining()
  await startTraining(page, { mistakes: 'Mistake alert' })
  await playOneOf(page, ['E5'])
  await tapPoint(page, 'training.board', 'J1')
  // Up to 20 seconds of thought go into telling a mistake.
  await keyed(page, 'training.guide_offer')
    .getByText(/lost about \d/)
    .waitFor({ timeout: 45_000 })
  await keyed(page, 'training.guide_retry').tap()
  await yourMove(page)
  expect(await movesPlayed(page)).toBe(2)

  await back(page)
  const lastGame = page.getByText('Continue last game · 9×9 · move 2')
  await lastGame.waitFor()
  await page.reload()
  await lastGame.waitFor()
  await keyed(page, 'training.resume_game').tap()
  await yourMove(page)
  expect(await movesPlayed(page)).toBe(2)
})

test('a mistake ends the game at once; the retry goes on as practice', async () => {
  const page = await openTraining()
  await startTraining(page, { mistakes: 'Sudden death: 2 pts' })
  await tapPoint(page, 'training.board', 'A1')
  await page.getByText(/Move 1 lost .* points, more than 2/).waitFor({ timeout: 45_000 })
  await keyed(page, 'training.sudden_retry').tap()
  await page.getByText('Practice game: sudden death is off').waitFor()
  await playOneOf(page, ['A1'])
  expect(await movesPlayed(page)).toBe(2)
})

test('with the consent of the player the server looks at a game more closely', async () => {
  const page = await openTraining()
  await keyed(page, 'training.cloud_switch').tap()
  await startTraining(page, { mistakes: 'Sudden death: 2 pts' })
  await tapPoint(page, 'training.board', 'A1')
  await keyed(page, 'training.sudden_review').tap({ timeout: 45_000 })
  await keyed(page, 'training.cloud_line').getByText('Cloud review', { exact: true }).waitFor({ timeout: 60_000 })
  await keyed(page, 'training.review_first').tap()
  await keyed(page, 'training.review_next').tap()
  await keyed(page, 'training.selected_move').getByText('(checked)').waitFor()
})

test('a finished game shows where it turned; a mistake can be tried again, and comes back the next day', async () => {
  const page = await openTraining()
  // Somebody who is behind from the start has no chances that a mistake could cost.
  await startTraining(page, { level: 'Advanced', handicap: '2' })
  await playOneOf(page, ['E5', 'E4', 'E6'])
  // On purpose.
  for (const corner of ['J1', 'A9', 'A1', 'J9', 'A5']) await playOneOf(page, [corner, 'B9', 'H1'])
  await keyed(page, 'training.resign').tap()
  await keyed(page, 'training.resign_confirm').tap()
  // A phone may end the app before anybody has looked at the game.
  await keyed(page, 'local_ai_result.primary').waitFor()
  await page.waitForTimeout(1000)
  await page.reload()
  await keyed(page, 'training.resume_review').tap()

  // Once the share button is there, nothing is looked at any more. The closer look alone may take half a minute.
  await keyed(page, 'training.share').waitFor({ timeout: 90_000 })
  const listed = page.locator('[data-key^="training.mistake."]:visible')
  const better = new Map(
    (await listed.allInnerTexts()).map((text) => {
      const [, number, label] = /^Move (\d+).*Recommended move (\w+)/s.exec(text)!
      return [number!, label!]
    }),
  )
  // Later ones may cost little, in a game that is lost.
  const [first] = [...better.keys()].sort((a, b) => Number(a) - Number(b))
  await keyed(page, `training.mistake.${first}`).tap()
  const move = keyed(page, 'training.selected_move')
  await move.getByText('Recommended move').waitFor()
  await move.getByText(/the AI suggests/i).waitFor()
  await keyed(page, 'training.line_ai').tap()
  await keyed(page, 'training.line_next').tap()
  await keyed(page, 'training.line').getByText('AI line: move 2').waitFor()
  await keyed(page, 'training.line_close').tap()
  await keyed(page, 'training.line_punish').tap()
  await keyed(page, 'training.line').getByText('Punish line: move 1').waitFor()

  await keyed(page, 'training.share').tap()
  const picture = page.waitForEvent('download')
  await keyed(page, 'training.share_send').tap()
  expect((await picture).suggestedFilename()).toMatch(/^review-\d+\.png$/)
  await page.keyboard.press('Escape')

  await keyed(page, 'training.retry_here').tap()
  const announced = await keyed(page, 'training.retry_active')
    .getByText(/scored in \d+ moves/)
    .innerText()
  const ownMoves = Number(/scored in (\d+)/.exec(announced)![1]) / 2
  await yourMove(page)
  await playOneOf(page, [better.get(first!)!])
  const sensible = ['C7', 'G3', 'E3', 'E7', 'C5', 'G5', 'D6', 'F4', 'D4', 'F6', 'E6', 'E4']
  for (let moves = 2; moves < ownMoves; moves++) await playOneOf(page, sensible)
  await playOneOf(page, sensible, keyed(page, 'training.retry_result'))
  await keyed(page, 'training.retry_result').getByText('than the game').waitFor()
  await keyed(page, 'training.retry_back').tap()
  await keyed(page, 'confirm.accept').tap()
  await keyed(page, 'training.review_page').locator('[data-key="app_bar.back"]').tap()

  const due = keyed(page, 'training.mistakes').getByText(/Mistake practice · \d due/)
  await due.waitFor()
  expect(await keyed(page, 'training.resume_game').count()).toBe(0)
  await due.tap()
  const done = keyed(page, 'training.challenge_close')
  while (!(await done.isVisible())) {
    const [, number] = /Game move (\d+)/.exec(await keyed(page, 'training.challenge').innerText())!
    await tapPoint(page, 'training.challenge_board', better.get(number!)!)
    const isRight = keyed(page, 'training.challenge_prompt').getByText('Correct')
    await isRight.waitFor()
    await keyed(page, 'training.challenge_next').tap()
    await isRight.waitFor({ state: 'hidden' })
  }
  await done.tap()
  await keyed(page, 'training.mistakes').getByText('none due yet').waitFor()

  await page.clock.setFixedTime(Date.now() + 25 * 60 * 60 * 1000)
  await page.reload()
  await due.waitFor()
})
