import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed, loseNetwork, register } from './app.ts'
import { enter, newAccount } from './games.ts'
import { answer, playLesson, playStep, stepOf } from './lessons.ts'
import { layBoardsFlat } from './solving.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }] })

const node = (page: Page, slot: number) => keyed(page, `learn.node.${slot}`)
const isDone = (page: Page, slot: number) =>
  page.locator(`[data-key="learn.node.${slot}"][data-status="completed"]:visible`).waitFor()

/** What the server knows of a player's lessons. */
async function completedBy(id: string): Promise<readonly string[]> {
  const { database } = app.server.home
  const rows = await database.query<{ item: string }>('select item from lesson_completions where player_id = $1', [id])
  return rows.map(({ item }) => item).sort()
}

test('a guest learns, errs everywhere once, registers, and has lost nothing', async () => {
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'tab.learn').tap()
  await node(page, 1).tap()
  for (const [index, slug] of ['forest-01', 'forest-02', 'forest-03'].entries()) {
    await page.waitForURL(`**/learn/play/${slug}`)
    await playLesson(page, slug, { wrongFirst: true })
    if (index < 2) await keyed(page, 'lesson-complete-next').tap()
    else await page.goBack()
  }
  await page.waitForURL('**/learn')
  for (const slot of [1, 2, 3]) await isDone(page, slot)

  await keyed(page, 'tab.more').tap()
  await keyed(page, 'more.login').tap()
  await register(page, 'Lin')
  await keyed(page, 'tab.learn').tap()
  for (const slot of [1, 2, 3]) await isDone(page, slot)
  expect(await node(page, 4).getAttribute('data-focus')).toBe('true')
  const [{ id }] = (await app.server.home.database.query<{ id: string }>(
    `select player_id as id from lesson_completions where item = 'forest-03'`,
  )) as [{ id: string }]
  expect(await completedBy(id)).toEqual(['forest-01', 'forest-02', 'forest-03'])
})

test('a lesson without a network counts later, and for the one who has learnt it', async () => {
  const [ann, bo] = await Promise.all([newAccount(app.server, 'Ann'), newAccount(app.server, 'Bo')])
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await enter(page, app.origin, ann, '/learn')
  // Comes to the device while the course is looked at.
  await node(page, 1).waitFor()
  await node(page, 1).tap()
  await keyed(page, 'lesson.body').waitFor()
  // By then the next one is there, too.
  await playStep(page, 'forest-01')
  await playStep(page, 'forest-01')
  await loseNetwork(page)
  await playLesson(page, 'forest-01')
  await keyed(page, 'lesson-complete-next').tap()
  await keyed(page, 'lesson.body').waitFor()
  await keyed(page, 'lesson.close').tap()
  await isDone(page, 1)
  expect(await completedBy(ann.id)).toEqual([])

  await page.context().setOffline(false)
  await expect.poll(() => completedBy(ann.id)).toEqual(['forest-01'])
  expect(await completedBy(bo.id)).toEqual([])
})

test('a lesson that was left goes on there, and two windows lose nothing', async () => {
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'tab.learn').tap()
  await node(page, 1).tap()
  await keyed(page, 'lesson.body').waitFor()
  await playStep(page, 'forest-01')
  await playStep(page, 'forest-01')
  const { id } = await stepOf(page, 'forest-01')

  const other = await page.context().newPage()
  await other.goto(`${app.origin}/learn/play/forest-03`)
  await keyed(other, 'lesson.body').waitFor()
  await playLesson(other, 'forest-03')

  await page.bringToFront()
  await answer(page, await stepOf(page, 'forest-01'))
  await keyed(page, 'lesson.close').tap()
  await isDone(page, 3)
  await page.reload()
  await node(page, 1).tap()
  await keyed(page, 'lesson.body').waitFor()
  expect((await stepOf(page, 'forest-01')).id).toBe(id)
})
