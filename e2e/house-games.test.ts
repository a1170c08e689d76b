import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { choose, enter, newAccount, pass, play, resign, yourTurn } from './games.ts'

// Short periods make the server's players quick; there are so many that nobody's time runs out.
const app = journeyApp({ gameTime: '0+1000x2' })

/** A quick game from the hub, in which this player has placed six stones. */
async function beginQuickGame(boardSize: number): Promise<Page> {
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

test.each([9, 13])("a game on %i lines against one of the server's players goes to the count", async (boardSize) => {
  const page = await beginQuickGame(boardSize)
  const accept = keyed(page, 'online.scoring.accept')
  // Its own stones are all that this player has to say.
  for (;;) {
    await yourTurn(page).or(accept).waitFor()
    if (await accept.isVisible()) break
    await pass(page)
  }
  await accept.tap()
  await keyed(page, 'game_result.result_text')
    .getByText(/wins by/)
    .waitFor()
})

test('a large board can be given up', async () => {
  const page = await beginQuickGame(19)
  await yourTurn(page).waitFor()
  await resign(page)
  await expect.poll(() => keyed(page, 'game_result.title').innerText()).toBe('You lose')
})
