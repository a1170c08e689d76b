import { afterAll, beforeAll, expect, test } from 'vitest'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { clocks, enter, newAccount, play, yourTurn } from './games.ts'
import { type Network, startNetwork } from './network.ts'

const app = journeyApp({ housePlayers: false, gameTime: '0+1x15' })

let network: Network
beforeAll(async () => {
  network = await startNetwork()
})
afterAll(() => network?.close())

test('who plays in the last period on connections that went silent does not lose the game, but wins it', async () => {
  const [ann, bo] = await Promise.all([newAccount(app.server, 'Ann'), newAccount(app.server, 'Bo')])
  const black = await app.openDevice({ proxy: network.proxy })
  await enter(black, app.origin, ann)
  const roomId = await beginGame(ann, bo)
  await expect.poll(async () => (await ann.session(roomId)).status).toBe('PLAYING')
  for (let move = 0; move < 10; move++) {
    await (move % 2 ? bo : ann).play(roomId, `${move % 2 ? 'F' : 'D'}${Math.floor(move / 2) + 1}`)
  }
  await black.goto(`${app.origin}/play/${roomId}`)
  await play(black, 'D6', 9)
  await expect.poll(async () => (await bo.session(roomId)).moves.length).toBe(11)
  await bo.play(roomId, 'F6')
  await yourTurn(black).waitFor()

  network.goSilent()
  // The app says what is true: the move may not have arrived, and it is the player's own time that runs.
  const isTold = black.getByText('Still sending your move').waitFor()
  await play(black, 'D7', 9)
  await isTold
  const [own] = await clocks(black)
  await expect.poll(async () => (await clocks(black))[0]).not.toBe(own)
  await expect.poll(async () => (await bo.session(roomId)).moves.length).toBe(13)

  await black.getByText('Waiting for opponent').waitFor()
  await expect.poll(() => keyed(black, 'game_result.title').innerText(), { timeout: 25_000 }).toBe('You win')
  await black.getByText('Black wins on time').waitFor()
})
