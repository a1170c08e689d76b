import { expect, test } from 'vitest'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { enter, newAccount } from './games.ts'

const app = journeyApp({ housePlayers: false, gameTime: '20+1x3' })

test('who thinks too long loses, and both are told at once', async () => {
  const [ann, bo] = await Promise.all([newAccount(app.server, 'Ann'), newAccount(app.server, 'Bo')])
  const roomId = await beginGame(ann, bo)
  await expect.poll(async () => (await ann.session(roomId)).status).toBe('PLAYING')
  for (let move = 0; move < 12; move++) {
    await (move % 2 ? bo : ann).play(roomId, `${move % 2 ? 'F' : 'D'}${Math.floor(move / 2) + 1}`)
  }
  const [black, white] = await Promise.all([app.openDevice(), app.openDevice()])
  await Promise.all([enter(black, app.origin, ann, `/play/${roomId}`), enter(white, app.origin, bo, `/play/${roomId}`)])
  await expect.poll(() => keyed(black, 'game_result.title').innerText()).toBe('You lose')
  await expect.poll(() => keyed(white, 'game_result.title').innerText()).toBe('You win')
  await white.getByText('White wins on time').waitFor()
})
