import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { beginGame } from '../server/testing/players.ts'
import { journeyApp, keyed } from './app.ts'
import { chooseMore, clocks, enter, newAccount, play, resign, yourTurn } from './games.ts'
import { type Network, startNetwork } from './network.ts'

const app = journeyApp({ housePlayers: false, regions: [{ id: 'sg-main' }] })

let network: Network
beforeAll(async () => {
  network = await startNetwork()
})
afterAll(() => network?.close())

/** A game on 9 lines; black's phone hangs on the network that fails. */
async function begin() {
  const [ann, bo] = await Promise.all([newAccount(app.server, 'Ann'), newAccount(app.server, 'Bo')])
  const roomId = await beginGame(ann, bo)
  const [black, white] = await Promise.all([app.openDevice({ proxy: network.proxy }), app.openDevice()])
  await Promise.all([enter(black, app.origin, ann, `/play/${roomId}`), enter(white, app.origin, bo, `/play/${roomId}`)])
  await play(black, 'C3', 9)
  await play(white, 'G7', 9)
  await yourTurn(black).waitFor()
  return { black, white, ann, roomId }
}

/** Both players see the same game, nothing was played twice, and both can go on. */
async function expectAgreement(black: Page, white: Page, moves: number) {
  for (const page of [black, white]) {
    await page.getByText(`Move ${moves} ·`).waitFor()
  }
  const picture = (page: Page) => keyed(page, 'online.game_board').screenshot()
  await expect.poll(async () => (await picture(black)).equals(await picture(white))).toBe(true)
  const seconds = (text: string) => {
    const [minutes, rest] = text.split(':').map(Number.parseFloat)
    return minutes! * 60 + rest!
  }
  const difference = async () => {
    const [one, other] = await Promise.all([clocks(black), clocks(white)])
    return Math.max(...one.map((time, side) => Math.abs(seconds(time) - seconds(other[side]!))))
  }
  await expect.poll(difference).toBeLessThanOrEqual(2)

  const order = moves % 2 === 0 ? [black, white] : [white, black]
  await play(order[0]!, 'C7', 9)
  await play(order[1]!, 'G3', 9)
  await yourTurn(order[0]!).waitFor()
}

test('a move that the line swallows arrives once the line is back', async () => {
  const { black, white } = await begin()
  network.loseRequests()
  await play(black, 'E5', 9)
  network.restore()
  await expectAgreement(black, white, 3)
})

test('a move arrives soon though all open connections lead nowhere, and so does the answer to it', async () => {
  const { black, white } = await begin()
  network.goSilent()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor({ timeout: 7000 })
  await expectAgreement(black, white, 3)
})

test('buttons too do what they say though all open connections lead nowhere', async () => {
  const { black, white } = await begin()
  network.goSilent()
  await chooseMore(black, 'undo')
  await keyed(black, 'online.undo.confirm').tap()
  await keyed(white, 'online.negotiation.accept').tap({ timeout: 8000 })
  await white.getByText('Waiting for opponent').waitFor()
  network.goSilent()
  await resign(black)
  await keyed(white, 'game_result.title').waitFor({ timeout: 8000 })
  await keyed(black, 'game_result.title').waitFor()
})

test('another game with the same opponent, and one with anybody, begin though connections lead nowhere', async () => {
  const { black, white } = await begin()
  // Pages that open for the first time are on the device by then.
  await black.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  await resign(black)
  const before = black.url()
  await keyed(white, 'game_result.rematch_request').tap()
  await keyed(black, 'game_result.rematch_accept').waitFor()
  network.goSilent()
  await keyed(black, 'game_result.rematch_accept').tap()
  await black.waitForURL((url) => url.href !== before && url.pathname.startsWith('/play/'), { timeout: 10_000 })
  await play(white, 'E5', 9)
  await yourTurn(black).waitFor()
  await resign(black)
  await keyed(black, 'game_result.primary').tap()
  await keyed(black, 'play.setup').waitFor()
  network.goSilent()
  await keyed(black, 'play.start').tap()
  await keyed(black, 'match.search_surface').waitFor({ timeout: 10_000 })
})

test('whoever waits on a connection that leads nowhere hears the next move all the same', async () => {
  const { black, white } = await begin()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor()
  network.goSilent()
  await play(white, 'E7', 9)
  await yourTurn(black).waitFor({ timeout: 12_000 })
  await expectAgreement(black, white, 4)
})

test('a move made without a network stays on the board until there is one, or is taken back', async () => {
  const { black, white } = await begin()
  network.cut()
  await play(black, 'E5', 9)
  await keyed(black, 'online.take_back_unsent').tap()
  await play(black, 'E3', 9)
  await keyed(black, 'online.take_back_unsent').waitFor()
  await black.waitForTimeout(12_000)
  await black.getByText('Still sending your move').waitFor()
  network.restore()
  await expectAgreement(black, white, 3)
})

test('a move whose answer is lost is not played twice', async () => {
  const { black, white } = await begin()
  network.loseAnswers()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor()
  network.restore()
  await expectAgreement(black, white, 3)
})

test('who was cut off finds the game as the other one has played on', async () => {
  const { black, white } = await begin()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor()
  network.cut()
  await play(white, 'E7', 9)
  await keyed(black, 'online.room').getByText('Offline').first().waitFor()
  network.restore()
  await expectAgreement(black, white, 4)
})

test('an app that slept wakes up in the game as it stands', async () => {
  const { black, white } = await begin()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor()
  const devtools = await black.context().newCDPSession(black)
  await devtools.send('Page.setWebLifecycleState', { state: 'frozen' })
  network.cut()
  await play(white, 'E7', 9)
  await white.waitForTimeout(4000)
  network.restore()
  await devtools.send('Page.setWebLifecycleState', { state: 'active' })
  await expectAgreement(black, white, 4)
})

test('a server that starts anew goes on where it was', async () => {
  const { black, white } = await begin()
  await play(black, 'E5', 9)
  await yourTurn(white).waitFor()
  await app.server.restart()
  await expectAgreement(black, white, 3)
})

test('of two devices in one seat the last one plays, and the other can take it back', async () => {
  const { black, white, ann, roomId } = await begin()
  const tablet = await app.openDevice()
  await enter(tablet, app.origin, ann, `/play/${roomId}`)
  await play(tablet, 'E5', 9)
  await play(white, 'E7', 9)
  await black.getByText('This game was taken over on another device').waitFor()
  await expectAgreement(tablet, white, 4)
  await keyed(black, 'online.return_here').tap()
  await play(black, 'C5', 9)
  await yourTurn(white).waitFor()
})
