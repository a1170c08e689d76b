import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BoardPoint } from '#core/go/stone.ts'
import { isBattle } from '#features/lessons/content/lesson.ts'
import { readLessonContent } from '#features/lessons/content/lesson-reader.ts'
import { lessonIn } from '../server/lessons/content.ts'
import { journeyApp, keyed } from './app.ts'
import { tapBoard } from './board.ts'
import { enter, newAccount } from './games.ts'
import { answer, stepOf } from './lessons.ts'
import { currentStone, stone } from './path.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }] })

/** The move of each line of a fight, by its kind. */
function movesOf(slug: string): Readonly<Record<string, BoardPoint>> {
  const { encounter } = readLessonContent({ ...lessonIn(slug, 'en')! }).segments.find(isBattle)!
  const branches = encounter!.branches as readonly { kind: string; triggerMove: { x: number; y: number } }[]
  return Object.fromEntries(branches.map(({ kind, triggerMove: { x, y } }) => [kind, { column: x, row: y }]))
}

const strike = (page: Page, point: BoardPoint) =>
  tapBoard(keyed(page, 'rpg-board-surface').locator('.aspect-square').first(), point, { size: 9, margin: 0.058 })

/** Counts the sounds that the page begins. */
const listen = (page: Page) =>
  page.addInitScript(() => {
    const heard = { count: 0 }
    Object.assign(globalThis, { heard })
    const { start } = AudioBufferSourceNode.prototype
    AudioBufferSourceNode.prototype.start = function (...given) {
      heard.count += 1
      start.apply(this, given)
    }
  })
const soundsOf = (page: Page) =>
  page.evaluate(() => (globalThis as unknown as { heard: { count: number } }).heard.count)

test('a fight on the path is lost, tried again and won, and ends its chapter', async () => {
  const ann = await newAccount(app.server, 'Ann')
  await app.server.home.database.query(
    `insert into lesson_completions (player_id, course_slug, item, last_step)
     select $1, 'puzzle-path', land || '-' || lpad(step::text, 2, '0'), 1
     from unnest(array['forest', 'stone', 'bronze', 'winter']) land, generate_series(1, 12) step
     where land <> 'winter' or step < 12`,
    [ann.id],
  )
  const page = await app.openDevice()
  await listen(page)
  await enter(page, app.origin, ann, '/puzzle-path')
  await stone(page, 'winter', 48).tap()
  const fight = keyed(page, 'rpg-stage')
  while (!(await fight.isVisible())) {
    const step = await stepOf(page, 'winter-12')
    await answer(page, step)
    await keyed(page, 'puzzle-next').tap()
    const next = page.locator(`[data-key="lesson.body"]:not([data-step="${step.id}"]):visible`)
    await Promise.race([next.waitFor(), fight.waitFor()])
  }
  const { main, failure } = movesOf('winter-12')
  await keyed(page, 'rpg-btn-hint').waitFor()
  await strike(page, failure!)
  // Whoever has seen enough goes on by hand.
  await keyed(page, 'rpg-btn-next-frame').tap()
  await page.locator('.battle-ribbon[data-kind="fail"]').waitFor()
  expect(await soundsOf(page)).toBeGreaterThan(0)
  await keyed(page, 'rpg-btn-retry').tap()
  await keyed(page, 'rpg-btn-hint').waitFor()
  await strike(page, main!)
  await keyed(page, 'rpg-btn-next-level').tap()
  await keyed(page, 'puzzle-completed-dialog').getByText('You cleared every exercise on your own.').waitFor()
  await keyed(page, 'puzzle-complete-return').tap()
  await keyed(page, 'puzzle_path.tier_up_continue').tap()
  await expect.poll(() => currentStone(page).getAttribute('data-key')).toBe('scene-step-sky:49')
})

test('a fight of a lesson is silent when its sound is off', async () => {
  const bo = await newAccount(app.server, 'Bo')
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await listen(page)
  await enter(page, app.origin, bo, '/learn/play/bronze-12')
  await keyed(page, 'lesson.title').tap()
  await page.getByRole('dialog').getByRole('button').nth(3).tap()
  await keyed(page, 'rpg-btn-hint').waitFor()
  await keyed(page, 'rpg-btn-mute').tap()
  const before = await soundsOf(page)
  const { main } = movesOf('bronze-12')
  // A move of one's own is only tried.
  await strike(page, { column: 0, row: 8 })
  await keyed(page, 'rpg-btn-undo-probe').tap()
  await strike(page, main!)
  for (const frame of ['2/3', '3/3']) {
    await keyed(page, 'rpg-btn-next-frame').tap()
    await fightText(page, frame)
  }
  expect(await soundsOf(page)).toBe(before)
  await keyed(page, 'rpg-btn-again').tap()
  await keyed(page, 'rpg-btn-mute').tap()
  await strike(page, main!)
  await expect.poll(() => soundsOf(page)).toBeGreaterThan(before)
  await keyed(page, 'rpg-btn-next-level').tap()
  await keyed(page, 'lesson.body').waitFor()
})

const fightText = (page: Page, text: string) => keyed(page, 'rpg-stage').getByText(text, { exact: true }).waitFor()
