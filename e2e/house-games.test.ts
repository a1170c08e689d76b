import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { beginQuickGame, pass, resign, yourTurn } from './games.ts'

// Short periods make the server's players quick; there are so many that nobody's time runs out.
const app = journeyApp({ gameTime: '0+1000x2' })

test.each([9, 13])("a game on %i lines against one of the server's players goes to the count", async (boardSize) => {
  const page = await beginQuickGame(app, boardSize)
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
  const page = await beginQuickGame(app, 19)
  await yourTurn(page).waitFor()
  await resign(page)
  await expect.poll(() => keyed(page, 'game_result.title').innerText()).toBe('You lose')
})
