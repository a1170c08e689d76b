import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ulid } from '#core/ids.ts'
import { businessDay } from '../server/business-day/business-day.ts'
import { journeyApp, keyed } from './app.ts'
import { type Account, enter, newAccount } from './games.ts'
import { overhearProblems, solve } from './solving.ts'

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
