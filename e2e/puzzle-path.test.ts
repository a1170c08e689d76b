import { expect, test } from 'vitest'
import { enterAsGuest, journeyApp, keyed, loseNetwork, register } from './app.ts'
import { enter, newAccount } from './games.ts'
import { currentStone, doneStone, solveStep, stone } from './path.ts'
import { layBoardsFlat } from './solving.ts'

const app = journeyApp({ regions: [{ id: 'sg-main' }] })

test('a guest walks the first three stones, registers, and has lost nothing', async () => {
  const page = await app.openDevice()
  await layBoardsFlat(page)
  await page.goto(app.origin)
  await enterAsGuest(page)
  await keyed(page, 'tab.puzzle-path').tap()
  const coach = keyed(page, 'scene-coach-visibility')
  const saysSomethingElse = async (before: string) => {
    await expect.poll(async () => (await coach.innerText()).trim()).not.toBe(before)
    return (await coach.innerText()).trim()
  }
  // Somebody who is met for the first time says their name.
  expect(await saysSomethingElse('')).toMatch(/Spark|Atlas/)
  for (const number of [1, 2, 3]) {
    await keyed(page, 'scene-solve').tap()
    await solveStep(page, `forest-0${number}`)
    await keyed(page, 'puzzle-complete-return').tap()
    await doneStone(page, 'forest', number).waitFor()
    expect(await saysSomethingElse('')).not.toBe('')
    // The traveller has arrived.
    await expect.poll(() => currentStone(page).getAttribute('data-key')).toBe(`scene-step-forest:${number + 1}`)
  }
  // One that is still closed leads nowhere.
  await stone(page, 'forest', 6).tap({ force: true })
  expect(page.url()).toMatch(/puzzle-path$/)

  await keyed(page, 'tab.more').tap()
  await keyed(page, 'settings.language').tap()
  await page.getByText('日本語').tap()
  await keyed(page, 'settings.language').getByText('日本語').waitFor()
  await keyed(page, 'tab.puzzle-path').tap()
  for (const number of [1, 2, 3]) await doneStone(page, 'forest', number).waitFor()

  await keyed(page, 'tab.more').tap()
  await keyed(page, 'more.login').tap()
  await register(page, 'Lin')
  await keyed(page, 'tab.puzzle-path').tap()
  for (const number of [1, 2, 3]) await doneStone(page, 'forest', number).waitFor()
  const { database } = app.server.home
  const rows = await database.query<{ item: string }>(
    `select item from lesson_completions where course_slug = 'puzzle-path' order by item`,
  )
  expect(rows.map(({ item }) => item)).toEqual(['forest-01', 'forest-02', 'forest-03'])
})

test('the end of a chapter is celebrated once, without a network too, and what was learnt can be practised', async () => {
  const ann = await newAccount(app.server, 'Ann')
  const { database } = app.server.home
  await database.query(
    `insert into lesson_completions (player_id, course_slug, item, last_step)
     select $1, 'puzzle-path', 'forest-' || lpad(step::text, 2, '0'), 1 from generate_series(1, 11) step`,
    [ann.id],
  )
  const page = await app.openDevice({ reducedMotion: 'reduce' })
  await enter(page, app.origin, ann, '/puzzle-path')
  // The path opens where the player stands.
  const placeOfPlayer = async () => (await currentStone(page).boundingBox())?.y
  await expect.poll(placeOfPlayer).toBeGreaterThan(0)
  expect(await placeOfPlayer()).toBeLessThan(page.viewportSize()!.height)
  await stone(page, 'forest', 12).tap()
  await keyed(page, 'lesson.body').waitFor()
  await loseNetwork(page)
  await solveStep(page, 'forest-12')
  await keyed(page, 'puzzle-complete-return').tap()
  await keyed(page, 'puzzle_path.tier_up').waitFor()
  await keyed(page, 'puzzle_path.tier_up_continue').tap()
  await expect.poll(() => currentStone(page).getAttribute('data-key')).toBe('scene-step-stone:13')
  // The fog over the next chapter parts, though the server has heard of nothing.
  expect(await keyed(page, 'scene-cloud-stone').count()).toBe(0)

  await page.context().setOffline(false)
  const isTold = async () =>
    (await database.query(`select 1 from lesson_completions where player_id = $1 and item = 'forest-12'`, [ann.id]))
      .length
  await expect.poll(isTold).toBe(1)
  await page.reload()
  await doneStone(page, 'forest', 12).waitFor()

  await keyed(page, 'scene-practice-menu').tap()
  await page.locator('[data-key^="scene-practice-["]:visible').first().tap()
  await page.getByText('Group 2', { exact: true }).tap()
  await page.waitForURL('**/puzzle-path/puzzle-path/forest-03?group=1')
  const asked = () => keyed(page, 'lesson.body').getAttribute('data-step')
  const first = await asked()
  await keyed(page, 'puzzle-session-menu').tap()
  await keyed(page, 'puzzle-session-0').tap()
  await expect.poll(asked).not.toBe(first)
  await keyed(page, 'lesson.close').tap()
  await keyed(page, 'scene-solve').waitFor()
  expect(await keyed(page, 'puzzle_path.tier_up').count()).toBe(0)
})
