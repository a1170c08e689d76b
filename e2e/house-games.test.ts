import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { choose, enter, newAccount, pass, play, resign, yourTurn } from './games.ts'

const app = journeyApp({ gameTime: '20+3x20' })

/** A quick game from the hub, in which this player has placed six stones. */
async function beginQuickGame(boardSize: number): Promise<Page> {
  const page = await app.openDevice()
  await enter(page, app.origin, await newAccount(app.server, 'Ann'))
  await choose(page, 'entry_selector', 'quick')
  if (boardSize !== 19) await choose(page, 'board_selector', `board_${boardSize}`)
  await keyed(page, 'play.start').tap()
  const far = boardSize - 2
  for (const label of [`C${far}`, 'G3', `C3`, `G${far}`, 'E3', `E${far}`]) await playNear(page, label, boardSize)
  return page
}

/** The opponent may have taken the point. */
async function playNear(page: Page, label: string, boardSize: number) {
  const [column, row] = [label[0]!, Number(label.slice(1))]
  for (const next of [row, row + 1, row - 1]) {
    await yourTurn(page).waitFor({ timeout: 20_000 })
    const played = await play(page, `${column}${next}`, boardSize, 1000).then(
      () => true,
      () => false,
    )
    if (played) return
  }
}

test.each([9, 13])(
  "a game on %i lines against one of the server's players goes to the count",
  async (boardSize) => {
    const page = await beginQuickGame(boardSize)
    const accept = keyed(page, 'online.scoring.accept')
    // Its own stones are all that this player has to say.
    while ((await accept.count()) === 0) {
      if ((await yourTurn(page).count()) === 0) await page.waitForTimeout(100)
      else await pass(page)
    }
    await accept.tap({ timeout: 20_000 })
    await keyed(page, 'game_result.result_text')
      .getByText(/wins by/)
      .waitFor({ timeout: 30_000 })
  },
  180_000,
)

test('a large board can be given up', async () => {
  const page = await beginQuickGame(19)
  await yourTurn(page).waitFor({ timeout: 20_000 })
  await resign(page)
  await expect.poll(() => keyed(page, 'game_result.title').innerText()).toBe('You lose')
}, 120_000)
