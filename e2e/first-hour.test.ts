import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { chooseRank, enterAsGuest, journeyApp, keyed, tapTwice } from './app.ts'
import { tapBoard } from './board.ts'
import { playLesson } from './lessons.ts'
import { layBoardsFlat, overhearProblems, solve } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }], housePlayers: false })

/** What the coach offers on the home page, which is what comes next. */
async function takeStep(page: Page, step: 'lesson' | 'game') {
  await page.waitForURL('**/home')
  await page.locator(`[data-key="home.first_step"][data-step="${step}"]:visible`).tap()
}

/** Plays a whole game with what is chosen already, up to its end. */
async function playWithCoach(page: Page) {
  await keyed(page, 'coach_play.start').tap()
  const status = keyed(page, 'coach_play.status')
  const move = async (make: () => Promise<void>) => {
    await status.getByText('Your turn').waitFor()
    const moves = await status.getAttribute('data-moves')
    await make()
    await expect.poll(() => status.getAttribute('data-moves')).not.toBe(moves)
    await status.getByText(/Your turn|Game over/).waitFor()
  }
  // Where nobody else plays.
  for (const label of ['E5', 'A1', 'J9', 'A9', 'J1']) {
    await move(() => tapBoard(keyed(page, 'coach_play.board'), label, { size: 9 }))
  }
  do await move(() => keyed(page, 'coach_play.pass').tap())
  while (await status.getByText('Your turn').isVisible())
}

test('the coach leads somebody new from the first stone to the first game', async () => {
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await layBoardsFlat(page)
  const { given } = overhearProblems(page)
  await page.goto(app.origin)
  await enterAsGuest(page)

  await takeStep(page, 'lesson')
  for (const [index, slug] of ['forest-01', 'forest-02'].entries()) {
    await page.waitForURL(`**/learn/play/${slug}`)
    await playLesson(page, slug)
    await keyed(page, index < 1 ? 'lesson-complete-next' : 'lesson-complete-leave').tap()
  }
  // Back to where the first lesson was offered.
  await page.waitForURL('**/home')

  // Who solves a problem in between has not learnt yet how a game ends.
  await keyed(page, 'home.open_problems').tap()
  await tapTwice(keyed(page, 'daily.slot.0'))
  await solve(page, 'challenge.problem.board', await given(0))
  await tapTwice(keyed(page, 'app_bar.back'))
  await keyed(page, 'daily.slot.0').waitFor()
  await page.goBack()
  await page.locator('[data-key="home.first_step"][data-step="lesson"]:visible').waitFor()

  await keyed(page, 'home.guest_sign_in').tap()
  await keyed(page, 'login.register').tap()
  await keyed(page, 'register.email').fill('nora@example.org')
  await keyed(page, 'register.password').fill('secret-stones')
  await keyed(page, 'register.displayName').fill('Nora')
  await keyed(page, 'register.legalConsent').tap()
  await keyed(page, 'register.submit').tap()
  await chooseRank(page)

  await app.server.home.database.query(
    `insert into lesson_completions (player_id, course_slug, item, last_step)
     select player_id, course_slug, unnest($1::text[]), 1 from lesson_completions where item = 'forest-01'`,
    [['capture-game', ...Array.from({ length: 9 }, (_, index) => `forest-${`${index + 3}`.padStart(2, '0')}`)]],
  )
  await page.reload()
  await takeStep(page, 'lesson')
  await page.waitForURL('**/learn/play/forest-12')
  await playLesson(page, 'forest-12')
  await keyed(page, 'lesson-complete-leave').tap()

  await takeStep(page, 'game')
  await playWithCoach(page)
  await keyed(page, 'coach_play.result_close').tap()
  await reach(page, '/home')
  await keyed(page, 'home.open_progress_stats').getByText('30 kyu').waitFor()
  await keyed(page, 'home.streak').getByText('Day one of a streak').waitFor()
  // A game that was lost is not the end of it.
  await page.locator('[data-key="home.first_step"][data-step="game"]:visible').waitFor()
})
