import type { Page } from 'playwright-core'
import type { BoardPoint } from '#core/go/stone.ts'
import { buildAnswerWalk } from '#features/lessons/content/answer-tree.ts'
import { puzzleFocusRegion } from '#features/lessons/content/focus.ts'
import type { LessonSegment } from '#features/lessons/content/lesson.ts'
import { readLessonContent } from '#features/lessons/content/lesson-reader.ts'
import { paddingAround, shownExtent } from '#features/lessons/player/board-frame.ts'
import { lessonIn } from '../server/lessons/content.ts'
import { keyed } from './app.ts'
import { tapBoard } from './board.ts'

/** The step that a lesson has come to. */
export async function stepOf(page: Page, slug: string): Promise<LessonSegment> {
  const id = await keyed(page, 'lesson.body').getAttribute('data-step')
  const { segments } = readLessonContent({ ...lessonIn(slug, 'en')! })
  return segments.flatMap((segment) => [segment, ...segment.variations]).find((segment) => segment.id === id)!
}

const body = (page: Page, id: string) => page.locator(`[data-key="lesson.body"][data-step="${id}"]:visible`)

async function tapPoint(page: Page, step: LessonSegment, point: BoardPoint) {
  const { size } = step.board!
  const shown = page.locator('[data-key="lesson.body"]:visible [data-key$=".board"]')
  const isExercise = !page.url().includes('/learn/play/')
  const extent = shownExtent(size, puzzleFocusRegion(size, { stones: [] }, step, isExercise))
  await tapBoard(shown, point, { size, extent, margin: paddingAround(extent) })
}

/** A legal point that the lesson does not take for right; best one to which it has an answer. */
function wrongPointOf({ board, question }: LessonSegment): BoardPoint | undefined {
  const walk = buildAnswerWalk(board!.size, board!.stones, question)!
  const isRight = (point: BoardPoint) => {
    const known = walk.find(point)
    return known !== undefined && !walk.after(known).isWrong
  }
  const points = Array.from({ length: board!.size ** 2 }, (_, at) => ({
    column: at % board!.size,
    row: Math.floor(at / board!.size),
  }))
  const wrong = points.filter((point) => !isRight(point) && walk.at.after({ point }))
  return wrong.find((point) => walk.find(point)) ?? wrong[0]
}

const toldOf = (page: Page, tone: 'right' | 'wrong') =>
  keyed(page, 'lesson-coach-bubble')
    .and(page.locator(`[data-tone="${tone}"]`))
    .waitFor()

/** Plays a wrong move, where there is one, and lets the opponent answer it. */
export async function err(page: Page, step: LessonSegment) {
  const wrong = wrongPointOf(step)
  if (!wrong) return
  await tapPoint(page, step, wrong)
  await toldOf(page, 'wrong')
  await page.waitForTimeout(600)
}

/** Answers the question of a step; where it can, wrongly before. */
export async function answer(page: Page, step: LessonSegment, { wrongFirst = false } = {}) {
  const { question, board } = step
  if (question!.choices.length > 0) {
    const choose = (isRight: boolean) =>
      keyed(page, `lesson.choice.${question!.choices.find(({ correct }) => correct === isRight)!.id}`).tap()
    if (wrongFirst) {
      await choose(false)
      await toldOf(page, 'wrong')
    }
    await choose(true)
  } else {
    if (wrongFirst) {
      await err(page, step)
      // In a lesson the next tap begins anew.
      if (page.url().includes('/learn/lesson-practice/')) await keyed(page, 'puzzle-restart').tap()
    }
    let walk = buildAnswerWalk(board!.size, board!.stones, question)!
    while (!walk.isOver) {
      const best = walk.best!
      await tapPoint(page, step, best.point!)
      for (walk = walk.after(best); walk.reply; walk = walk.after(walk.reply)) await page.waitForTimeout(600)
    }
  }
  await toldOf(page, 'right')
}

/** Plays the step that stands there, and goes on. */
export async function playStep(page: Page, slug: string, options?: { readonly wrongFirst?: boolean }) {
  const step = await stepOf(page, slug)
  if (step.question) await answer(page, step, options)
  await keyed(page, step.question ? 'puzzle-next' : 'lesson-next').tap()
  const end = keyed(page, 'lesson-completed-dialog')
  await Promise.race([body(page, step.id).waitFor({ state: 'hidden' }), end.waitFor()])
  return end.isVisible()
}

/** From where it stands to the end. */
export async function playLesson(page: Page, slug: string, options?: { readonly wrongFirst?: boolean }) {
  await keyed(page, 'lesson.body').waitFor()
  while (!(await playStep(page, slug, options)));
}
