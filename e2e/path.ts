import type { Page } from 'playwright-core'
import { keyed } from './app.ts'
import { answer, stepOf } from './lessons.ts'

/** Solves the puzzles that a step of the path has, from where it stands to the end. */
export async function solveStep(page: Page, slug: string) {
  await keyed(page, 'lesson.body').waitFor()
  const end = keyed(page, 'puzzle-completed-dialog')
  while (!(await end.isVisible())) {
    const step = await stepOf(page, slug)
    await answer(page, step)
    await keyed(page, 'puzzle-next').tap()
    const next = page.locator(`[data-key="lesson.body"]:not([data-step="${step.id}"]):visible`)
    await Promise.race([next.waitFor(), end.waitFor()])
  }
}

/** The stone on which the traveller stands. */
export const currentStone = (page: Page) => page.locator('.path-stone[aria-current="step"]')

export const stone = (page: Page, chapter: string, number: number) => keyed(page, `scene-step-${chapter}:${number}`)

export const doneStone = (page: Page, chapter: string, number: number) =>
  keyed(page, `scene-completed-${chapter}:${number}`)
