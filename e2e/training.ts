import type { Locator, Page } from 'playwright-core'
import { keyed } from './app.ts'
import { tapBoard } from './board.ts'

/** Taps a point of a flat board of nine lines. */
export const tapPoint = (page: Page, boardKey: string, label: string) =>
  tapBoard(keyed(page, boardKey), label, { size: 9 })

export interface Setup {
  readonly color?: 'Black' | 'White'
  readonly level?: 'Beginner' | 'Advanced'
  readonly handicap?: '2'
  readonly mistakes?: string
}

/** Sets up a game against the engine, with stones that a tap plays at once. */
export async function startTraining(page: Page, setup: Setup = {}) {
  const { color = 'Black', level = 'Beginner', handicap, mistakes } = setup
  await keyed(page, 'training.side').getByText(color).tap()
  await keyed(page, 'training.level').getByText(level).tap()
  if (handicap) await keyed(page, 'training.handicap').getByText(handicap, { exact: true }).tap()
  if (mistakes) {
    await keyed(page, 'training.mistake_mode.9').tap()
    await page.getByText(mistakes).tap()
  }
  await keyed(page, 'training.start').tap()
  await yourMove(page)
  await keyed(page, 'training.settings').tap()
  const direct = keyed(page, 'training.direct_play')
  if (!(await direct.isChecked())) await direct.tap()
  await page.keyboard.press('Escape')
  await direct.waitFor({ state: 'hidden' })
}

export const yourMove = (page: Page) => keyed(page, 'training.status').getByText('Your move').waitFor()

export const movesPlayed = async (page: Page): Promise<number> =>
  Number(/(\d+) moves/.exec(await keyed(page, 'training.game').innerText())?.[1])

/** Plays on the first of these points that is still free, and waits for what follows: the player's next move. */
export async function playOneOf(page: Page, labels: readonly string[], next?: Locator) {
  const before = await movesPlayed(page)
  for (const label of labels) {
    await tapPoint(page, 'training.board', label)
    // A stone that may lie there lies there at once.
    if ((await movesPlayed(page)) !== before) return next ? next.waitFor() : yourMove(page)
  }
  throw new Error(`None of these points is free: ${labels.join(' ')}`)
}
