import type { Page } from 'playwright-core'
import { keyed } from './app.ts'
import { tapBoard } from './board.ts'

/** Sits down at a board with the coach, from the page where games begin. */
export async function meetCoach(page: Page) {
  await keyed(page, 'play.coach_game').tap()
  await keyed(page, 'coach_play.start').tap()
  await yourTurn(page)
}

export const status = (page: Page) => keyed(page, 'coach_play.status')
export const yourTurn = (page: Page) => status(page).getByText('Your turn').waitFor()

/** Makes a move, and waits until the coach has answered it or the game is over. */
export async function move(page: Page, make: () => Promise<void>) {
  await yourTurn(page)
  const moves = await status(page).getAttribute('data-moves')
  await make()
  await page
    .locator(`[data-key="coach_play.status"]:not([data-moves="${moves}"]):visible`)
    .getByText(/Your turn|Game over/)
    .waitFor()
}

export const put = (page: Page, label: string) =>
  move(page, () => tapBoard(keyed(page, 'coach_play.board'), label, { size: 9 }))

/** Resigns, and looks at the board again. */
export async function giveUp(page: Page) {
  await keyed(page, 'coach_play.resign').tap()
  await keyed(page, 'coach_play.resign.confirm').tap()
  await keyed(page, 'coach_play.result_close').tap()
}
