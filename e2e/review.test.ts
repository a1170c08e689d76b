import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ulid } from '#core/ids.ts'
import { ask } from '../server/testing/server.ts'
import { journeyApp, keyed, signIn } from './app.ts'
import { tapBoard } from './board.ts'
import { type Account, beginQuickGame, enter, newAccount, play, resign } from './games.ts'
import { overhearProblems, solve } from './solving.ts'
import { reach } from './ways.ts'

const app = journeyApp({ gameTime: '0+1000x2' })

const upload = `mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) {
  updateGameRecord(id: $id, input: $input) { id } }`

/** Black is a beginner. "gc" is a stone, the sides take turns. */
const beginnersGame = 'gc dd cb fg gf ff hf fd fc ec eb cc dc db ed ee gd fb gb ea fa ga hb gg gh hg hh fh eh eg dg dh'

/** A game that this player has played somewhere; gives its place among the records. */
async function keepGame(account: Account, boardSize: number, moves: readonly string[]): Promise<string> {
  const id = ulid()
  const nodes = moves.map((move, index) => `;${index % 2 ? 'W' : 'B'}[${move}]`).join('')
  const sgf = `(;GM[1]FF[4]SZ[${boardSize}]KM[7.5]RU[chinese]RE[W+R]${nodes})`
  const input = { sgf, boardSize, blackLabel: 'Ann', metadata: { origin: 'LOCAL_AI', playerColor: 'B' } }
  expect((await ask(app.server.home, upload, { id, input }, account)).code).toBeUndefined()
  return `game_record.${id}`
}

/** Has the server look at every move. Where there are mistakes the coach begins, and is sent away. */
async function analyse(page: Page) {
  await keyed(page, 'review.request_analysis').tap()
  await keyed(page, 'review.choose_mode.full').tap()
  const overview = keyed(page, 'review_overview')
  await overview.or(keyed(page, 'review_guide.page')).waitFor({ timeout: 120_000 })
  if (!(await overview.isVisible())) await page.goBack()
  await overview.waitFor()
}

/** What the headline recommends, as "D8". */
const recommended = async (page: Page) => {
  const headline = await keyed(page, 'review.headline').getByRole('button').innerText()
  expect(headline).toMatch(/^[A-J]\d$/)
  return headline
}

test('where a game turned, the player finds the better move, sees how it goes on, and solves it again later', async () => {
  const account = await newAccount(app.server, 'Ann')
  const page = await app.openDevice()
  const { given } = overhearProblems(page)
  const place = await keepGame(account, 9, beginnersGame.split(' '))
  await enter(page, app.origin, account, '/game-records')
  await keyed(page, place).tap()
  await analyse(page)

  const better = await recommended(page)
  await keyed(page, 'review.drawer_toggle').tap()
  await keyed(page, 'review.try_again').tap()
  const board = keyed(page, 'review.board')
  await keyed(page, 'review.headline').getByText('Can you find').waitFor()
  await tapBoard(board, better, { size: 9 })
  await keyed(page, 'review.headline').getByText('Challenge solved').waitFor()
  await keyed(page, 'review.challenge.save').tap()
  await page.getByText('Saved to problem review').waitFor()
  await page.getByText('Show me').tap()
  await keyed(page, 'review.start').waitFor()
  await page.goBack()
  await keyed(page, 'review.challenge.leave').tap()

  // The move of the game is none: then there are two to choose from.
  await keyed(page, 'review.drawer_toggle').tap()
  await keyed(page, 'review.try_again').tap()
  await tapBoard(board, 'A1', { size: 9 })
  await keyed(page, 'review.challenge.choice.a').tap()
  await keyed(page, 'review.variation_close').tap()

  // White would have no liberty in the corner.
  await keyed(page, 'review.move_counter').tap()
  await keyed(page, 'review.move_picker.0').tap()
  await keyed(page, 'review.mode.try_play').tap()
  for (const point of ['A8', 'E5', 'B9', 'A9']) await tapBoard(board, point, { size: 9 })
  await page.getByText("Can't play there: no liberties").waitFor()

  await reach(page, '/review/queue')
  await keyed(page, 'review.start').tap()
  await solve(page, 'problems.solve.board', await given(0))
})

test('a game that was just lost online is analysed from its end', async () => {
  const page = await beginQuickGame(app, 9)
  // There is something to find.
  await play(page, 'A1', 9)
  await resign(page)
  await keyed(page, 'game_result.challenge').tap()
  await page.waitForURL('**/game-records/*?focus=analysis')
  await analyse(page)
  await keyed(page, 'review.open_problem_moves').tap()
  await keyed(page, 'review.problem_moves').waitFor()

  // What was found goes out with the engine's lines.
  await keyed(page, 'review.share').tap()
  const download = page.waitForEvent('download')
  await keyed(page, 'review_share.sgf').tap()
  expect((await download).suggestedFilename()).toMatch(/^kaloran-review-\w+\.sgf$/)
})

test('three hundred moves on 19 lines are opened, looked at closely and stepped through', async () => {
  const account = await newAccount(app.server, 'Ann')
  const points = Array.from({ length: 361 }, (_, index) => index)
  const moves = points
    .filter((index) => (index % 19) % 4 !== 3)
    .slice(0, 270)
    .concat(Array(30).fill(-1))
    .map((index) => (index < 0 ? '' : String.fromCharCode(97 + (index % 19), 97 + Math.floor(index / 19))))
  const place = await keepGame(account, 19, moves)
  // The board is tilted, as everybody has it at first.
  const page = await app.openDevice()
  await page.goto(app.origin)
  await signIn(page, account)
  await reach(page, '/game-records')
  await keyed(page, place).tap()
  await keyed(page, 'review.move_counter').getByText('Move 300').waitFor()
  await keyed(page, 'review.board').dblclick()
  const wholeBoard = page.getByLabel('Show the whole board')
  await wholeBoard.tap()
  await wholeBoard.waitFor({ state: 'hidden' })
  for (let move = 299; move > 290; move--) {
    await keyed(page, 'review.move_back').tap()
    await keyed(page, 'review.move_counter').getByText(`Move ${move}`).waitFor()
  }
  await keyed(page, 'review.move_counter').tap()
  await keyed(page, 'review.move_picker.12').tap()
  await keyed(page, 'review.move_counter').getByText('Move 12').waitFor()
  await keyed(page, 'review.move_picker').waitFor({ state: 'hidden' })
  await keyed(page, 'review.move_back').tap()
  await keyed(page, 'review.move_counter').getByText('Move 11').waitFor()
})
