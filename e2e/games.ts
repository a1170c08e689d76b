import type { Locator, Page } from 'playwright-core'
import { newSeatedPlayer } from '../server/testing/players.ts'
import type { TestServer } from '../server/testing/server.ts'
import { type journeyApp, keyed, signIn } from './app.ts'
import { tapBoard } from './board.ts'
import { layBoardsFlat } from './solving.ts'
import { isReachable, reach } from './ways.ts'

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

/** Signs in on a device and goes to a page; to one that no button leads to by its address. */
export async function enter(page: Page, origin: string, account: Account, path = '/play') {
  await layBoardsFlat(page)
  const isLink = !isReachable(path)
  await page.goto(isLink ? `${origin}/login?from=${path}` : origin)
  await signIn(page, account)
  // The address of the sign-in page ends in the same words.
  await page.waitForURL(({ pathname }) => pathname === (isLink ? path : '/home'))
  if (!isLink) await reach(page, path)
}

/** Chooses on the hub what is to be played. */
export async function choose(page: Page, row: 'entry_selector' | 'board_selector', choice: string) {
  await keyed(page, `play.${row}`).tap()
  await keyed(page, `play.${choice}`).tap()
  await keyed(page, `play.${choice}`).waitFor({ state: 'hidden' })
}

export const yourTurn = (page: Page) => page.locator('[data-key="online.turn"][data-turn]:visible')

/** Plays a stone with two taps, once it is this player's turn. */
export async function play(page: Page, label: string, boardSize: number) {
  await yourTurn(page).waitFor()
  const margin = boardSize < 13 ? 0.065 : 0.035
  await tapBoard(keyed(page, 'online.game_board'), label, { size: boardSize, margin })
  await answer(keyed(page, 'match.confirm_bar.play'))
}

export async function pass(page: Page) {
  await yourTurn(page).waitFor()
  await chooseMore(page, 'pass')
  await answer(keyed(page, 'online.pass.confirm'))
}

/** Taps a button that goes away once it is heard: then the turn is over as well. */
async function answer(button: Locator) {
  await button.tap()
  await button.waitFor({ state: 'hidden' })
}

/** Chooses from the sheet that holds what a player wants rarely, once it has risen. */
export async function chooseMore(page: Page, choice: string) {
  await keyed(page, 'online.more').tap()
  await keyed(page, 'online.more_sheet').evaluate((sheet) =>
    Promise.allSettled(sheet.getAnimations().map(({ finished }) => finished)),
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

/** A quick game from the hub, in which this player has placed six stones. */
export async function beginQuickGame(app: ReturnType<typeof journeyApp>, boardSize: number): Promise<Page> {
  const page = await app.openDevice()
  const player = await newAccount(app.server, 'Ann')
  await enter(page, app.origin, player)
  await choose(page, 'entry_selector', 'quick')
  if (boardSize !== 19) await choose(page, 'board_selector', `board_${boardSize}`)
  await keyed(page, 'play.start').tap()
  const far = boardSize - 2
  for (const [column, row] of [
    ['C', far],
    ['G', 3],
    ['C', 3],
    ['G', far],
    ['E', 3],
    ['E', far],
  ] as const) {
    await yourTurn(page).waitFor()
    const { moves } = await player.session(new URL(page.url()).pathname.slice('/play/'.length))
    const taken = moves.map(({ vertex }: { vertex: string }) => vertex)
    const free = [row, row + 1, row - 1].map((near) => `${column}${near}`).find((point) => !taken.includes(point))
    await play(page, free!, boardSize)
  }
  return page
}
