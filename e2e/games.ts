import type { Page } from 'playwright-core'
import { parsePointLabel } from '#core/go/notation.ts'
import { boardGeometry, placeOf } from '#ui/board/shape/geometry.ts'
import { newSeatedPlayer } from '../server/testing/players.ts'
import type { TestServer } from '../server/testing/server.ts'
import { keyed, signIn } from './app.ts'
import { layBoardsFlat } from './solving.ts'

const password = 'play-go-together'

/** Somebody with a profile and a rank, who can sign in, and ask the server without the app. */
export async function newAccount({ home }: Pick<TestServer, 'home'>, name: string, rank = '10k') {
  const player = await newSeatedPlayer(home, { name, rank })
  await home.database.query('update players set password_hash = $2 where id = $1', [
    player.id,
    await home.passwords.hash(password),
  ])
  return { ...player, email: `${player.device}@example.org`, password }
}

export type Account = Awaited<ReturnType<typeof newAccount>>

/** Signs in on a device and opens a page. */
export async function enter(page: Page, origin: string, account: Account, path = '/play') {
  await layBoardsFlat(page)
  await page.goto(`${origin}/login?from=${path}`)
  await keyed(page, 'login.submit').waitFor({ timeout: 30_000 })
  await signIn(page, account)
  await page.waitForURL(`**${path}`)
  await page.locator('.launch').waitFor({ state: 'hidden' })
}

/** Chooses on the hub what is to be played. */
export async function choose(page: Page, row: 'entry_selector' | 'board_selector', choice: string) {
  await keyed(page, `play.${row}`).tap()
  await keyed(page, `play.${choice}`).tap()
  await keyed(page, `play.${choice}`).waitFor({ state: 'hidden' })
}

export const yourTurn = (page: Page) => page.locator('[data-key="online.turn"][data-turn]:visible')

/** Plays a stone with two taps, once it is this player's turn. */
export async function play(page: Page, label: string, boardSize: number, timeout = 25_000) {
  await yourTurn(page).waitFor()
  // After a reload the launch picture comes later than the page, and takes the tap.
  await page.locator('.launch').waitFor({ state: 'hidden' })
  await choosePoint(page, label, boardSize)
  await keyed(page, 'match.confirm_bar.play').tap({ timeout })
}

export async function choosePoint(page: Page, label: string, boardSize: number) {
  const { column, row } = parsePointLabel(boardSize, label)!
  const box = (await keyed(page, 'online.game_board').boundingBox())!
  const whole = { top: 0, left: 0, bottom: boardSize - 1, right: boardSize - 1 }
  const place = placeOf(boardGeometry(box.width, boardSize, whole, 0, boardSize < 13 ? 0.065 : 0.035), column, row)
  await page.touchscreen.tap(box.x + place.x, box.y + place.y)
}

export async function pass(page: Page) {
  await yourTurn(page).waitFor()
  await keyed(page, 'online.pass').tap()
  await keyed(page, 'online.pass.confirm').tap()
}

/** Chooses from the sheet that holds what a player wants rarely, once it has risen. */
export async function chooseMore(page: Page, choice: string) {
  await keyed(page, 'online.more').tap()
  await keyed(page, 'online.more_sheet').evaluate((sheet) =>
    Promise.all(sheet.getAnimations().map(({ finished }) => finished)),
  )
  await keyed(page, `online.more.${choice}`).tap()
}

export async function resign(page: Page) {
  await keyed(page, 'online.resign').tap()
  await keyed(page, 'confirm.accept').tap()
}

/** Plays in turn, black first, so many moves that the game counts: a wall of each colour. */
export async function playWalls(black: Page, white: Page, boardSize: number, moves: number) {
  for (let move = 0; move < moves; move++) {
    const row = Math.floor(move / 2) + 1
    if (move % 2 === 0) await play(black, `D${row}`, boardSize)
    else await play(white, `F${row}`, boardSize)
  }
}

/** The clocks as they stand, black's and white's. */
export const clocks = (page: Page) => page.locator('.clock-text:visible').allInnerTexts()
