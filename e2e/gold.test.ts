import { readFileSync } from 'node:fs'
import type { APIResponse, Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { ulid } from '#core/ids.ts'
import { businessDay } from '../server/business-day/business-day.ts'
import { enter as book, lockWallet } from '../server/gold/ledger.ts'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { type Account, enter, newAccount } from './games.ts'
import { overhearProblems, solve } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp({ housePlayers: false })

/** The player has learned on so many days before today. */
async function learnedBefore({ id }: Account, days: number) {
  await app.server.home.database.query(
    `insert into learning_days (player_id, day)
     select $1, $2::date - number from generate_series(1, $3::int) as number`,
    [id, businessDay().date, days],
  )
}

/** Nine moves by each side, and then the coach gives up. */
async function playCoachGame(account: Account) {
  const clientSessionId = ulid()
  const rules = { boardSize: 9, handicap: 0, humanColor: 'BLACK', rules: 'chinese' }
  await account.send(
    'startCoachGame',
    { clientSessionId, coachSlug: 'atlas', strengthTier: 'ENTRY', ...rules },
    '{ sessionKey }',
  )
  const moves = [...'abcdefghi'].map((letter) => `;B[${letter}c];W[${letter}g]`).join('')
  const sgf = `(;GM[1]FF[4]SZ[9]RU[Chinese]KM[7.5]RE[B+R]${moves})`
  const end = { clientSessionId, resultCode: 'WIN', moveCount: 18, hintUsed: 0, undoUsed: 0, sgf }
  expect(await account.send('endCoachGame', end, '{ gameRecordId }')).toMatchObject({
    data: { gameRecordId: clientSessionId },
  })
}

test('a problem, a game with a coach and a third day in a row are paid, and the third day is celebrated once', async () => {
  const ann = await newAccount(app.server, 'Ann')
  await learnedBefore(ann, 2)
  const page = await app.openDevice()
  const { given } = overhearProblems(page)
  await enter(page, app.origin, ann, '/home')
  await keyed(page, 'home.streak').getByText('2 days in a row').waitFor()

  await keyed(page, 'home.open_problems').tap()
  await keyed(page, 'daily.slot.0').tap()
  await solve(page, 'challenge.problem.board', await given(0))
  // Nobody is led away from a board.
  await page.waitForTimeout(1500)
  expect(await keyed(page, 'streak.milestone').count()).toBe(0)
  await page.goBack()
  await keyed(page, 'streak.milestone').getByText('3 days of learning').waitFor()
  const download = page.waitForEvent('download')
  await keyed(page, 'streak.milestone.share').tap()
  const picture = await download
  expect(picture.suggestedFilename()).toBe('learning-streak.png')
  expect(
    readFileSync(await picture.path())
      .subarray(1, 4)
      .toString(),
  ).toBe('PNG')
  await keyed(page, 'streak.milestone.close').tap()

  await playCoachGame(ann)
  await page.goto(`${app.origin}/home`)
  await keyed(page, 'home.gold').getByText('34').waitFor()
  await keyed(page, 'home.streak').getByText('3 days in a row').waitFor()
  await page.waitForTimeout(1500)
  expect(await keyed(page, 'streak.milestone').count()).toBe(0)
  await keyed(page, 'home.gold').tap()
  const history = page.locator('[data-key^="gold.entry."]:visible')
  await expect.poll(() => history.allInnerTexts()).toHaveLength(3)
  expect((await history.allInnerTexts()).map((text) => text.split('\n').at(-1))).toEqual(['+10', '+4', '+20'])
})

/** Somebody who has saved up. */
async function newSaver(name: string, coins: number) {
  const { home } = app.server
  const account = await newAccount(app.server, name)
  await lockWallet(home, account.id)
  await book(home, account.id, { key: 'saved up', delta: coins, type: 'REWARD', sourceRef: 'problem' })
  return account
}

const purchasesOf = async ({ id }: Account) => {
  const { home } = app.server
  return home.database.query(
    `select source_ref as bought, delta from gold_entries where player_id = $1 and entry_type = 'PURCHASE'`,
    [id],
  )
}

/** Changes what the server answers to one operation, as often as the page asks. */
const onAnswer = (page: Page, operation: string, act: (route: Route, answer: APIResponse) => Promise<void>) =>
  page.route('**/graphql', async (route) => {
    const { operationName } = route.request().postDataJSON() as { operationName: string }
    if (operationName !== operation) return route.fallback()
    await act(route, await route.fetch())
  })

const jacket = 'spark_top_rose_jacket'

test('a jacket is bought once at its true price though the answer is lost, and the coach wears it everywhere', async () => {
  const cleo = await newSaver('Cleo', 340)
  const page = await app.openDevice()
  await enter(page, app.origin, cleo, '/more')
  // The list of clothes was loaded before they became dearer.
  let isOld = true
  await onAnswer(page, 'coachOutfitCatalog', async (route, response) => {
    const text = await response.text()
    await route.fulfill({ response, body: isOld ? text.replaceAll('"price":160', '"price":100') : text })
    isOld = false
  })
  let isLost = true
  await onAnswer(page, 'purchaseCoachOutfit', async (route, response) => {
    await (isLost ? route.abort() : route.fulfill({ response }))
    isLost = false
  })
  await keyed(page, 'more.coach_outfit').tap()
  await keyed(page, 'wardrobe.slot.top').tap()
  const card = keyed(page, `wardrobe.item.${jacket}`)
  await card.getByText('100 coins').waitFor()
  await card.tap()
  await keyed(page, 'wardrobe.unlock').getByText('160 Coins').waitFor()
  await keyed(page, 'wardrobe.unlock.accept').tap()
  await page.getByText("Can't connect.").waitFor()

  await card.tap()
  await card.getByText('Wearing').waitFor()
  await keyed(page, 'wardrobe.balance').getByText('180').waitFor()
  expect(await purchasesOf(cleo)).toEqual([{ bought: jacket, delta: -160 }])

  await reach(page, '/home')
  await keyed(page, 'home.open_learn').locator('[data-key="coach.dressed"]').waitFor()
})

test('a board is bought in the middle of a game, and lies there at once', async () => {
  const [fay, gus] = [await newSaver('Fay', 500), await newAccount(app.server, 'Gus')]
  const page = await app.openDevice()
  await enter(page, app.origin, fay, '/home')
  await page.goto(`${app.origin}/play/${await beginGame(fay, gus)}`)
  await keyed(page, 'online.board_settings_button').tap()
  await page.getByText('Galaxy & Amber · 480 Coins').tap()
  await keyed(page, 'gold.theme_purchase.buy').tap()
  await page.getByRole('radio', { name: 'Galaxy & Amber', checked: true }).waitFor()
  expect(await purchasesOf(fay)).toEqual([{ bought: 'board.theme.galaxy', delta: -480 }])
})

test('coins buy stones for every board, and a card that saves the streak', async () => {
  const dan = await newSaver('Dan', 250)
  await learnedBefore(dan, 4)
  const page = await app.openDevice()
  await enter(page, app.origin, dan, '/gold')
  const stones = keyed(page, 'gold.offer.stone.style.jade')
  await stones.tap()
  await keyed(page, 'gold.theme_purchase.buy').tap()
  await stones.getByLabel('Yours').waitFor()
  await keyed(page, 'gold.balance').getByText('90').first().waitFor()

  await keyed(page, 'gold.protection').tap()
  await keyed(page, 'streak.buy').tap()
  await keyed(page, 'confirm.accept').tap()
  await keyed(page, 'streak.protection').getByText('1 / 2').waitFor()
  await keyed(page, 'streak.protection').getByText('Protected').waitFor()
  expect(await purchasesOf(dan)).toEqual([
    { bought: 'stone.style.jade', delta: -160 },
    { bought: 'streak-freeze', delta: -80 },
  ])
})

test('whoever cannot wait for the answer to a problem buys it, once', async () => {
  const eve = await newSaver('Eve', 12)
  const page = await app.openDevice()
  await enter(page, app.origin, eve, '/problems')
  await keyed(page, 'problems.grade.8k').tap()
  const show = keyed(page, 'problems.solution.show')
  await show.tap()
  await keyed(page, 'problems.solution.buy').getByText('10 Coins').waitFor()
  await keyed(page, 'confirm.accept').tap()
  await keyed(page, 'problems.solution.end').tap()
  // Bought before, it needs no second question.
  await show.tap()
  await keyed(page, 'problems.solution.status').waitFor()
  expect(await purchasesOf(eve)).toMatchObject([{ delta: -10 }])
})
