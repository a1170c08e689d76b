import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { choose, chooseMore, enter, newAccount, pass, play, playWalls, resign, yourTurn } from './games.ts'

const app = journeyApp({ housePlayers: false })

async function openPlayer(name: string, rank?: string) {
  const account = await newAccount(app.server, name, rank)
  const page = await app.openDevice()
  await enter(page, app.origin, account)
  await keyed(page, 'play.setup').waitFor()
  return page
}

/** Opens a room on 9 lines for a friend; gives the link to it. */
async function invite(host: Page): Promise<string> {
  await keyed(host, 'play.friends').tap()
  await choose(host, 'board_selector', 'board_9')
  await keyed(host, 'play.start').tap()
  await host.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await keyed(host, 'match.copy_invite').tap()
  await host.getByText('Invite copied').waitFor()
  return host.evaluate(() => navigator.clipboard.readText())
}

/** A friends' game that has begun; the first plays black. */
async function beginFriendsGame() {
  const [black, white] = await Promise.all([openPlayer('Ann'), openPlayer('Bo')])
  await white.goto(await invite(black))
  for (const page of [black, white]) await keyed(page, 'online.start_ready').tap()
  await yourTurn(black).waitFor()
  return [black, white] as const
}

test('two strangers meet in the queue, play on 19 lines and count', async () => {
  const [ann, bo] = await Promise.all([openPlayer('Ann', '8k'), openPlayer('Bo', '8k')])
  // Who thinks better of it stands where the search began.
  await keyed(ann, 'play.start').tap()
  await keyed(ann, 'match.cancel').tap()
  await keyed(ann, 'play.setup').waitFor()
  for (const page of [ann, bo]) await keyed(page, 'play.start').tap()
  for (const page of [ann, bo]) await keyed(page, 'online.game_board').waitFor()
  const haveTurn = () => Promise.all([ann, bo].map((page) => yourTurn(page).isVisible()))
  await expect.poll(haveTurn).toContain(true)
  const [black, white] = (await haveTurn())[0] ? [ann, bo] : [bo, ann]
  await playWalls(black, white, 19, 12)
  await pass(black)
  await pass(white)
  for (const page of [black, white]) await keyed(page, 'online.scoring.accept').tap()
  const changes = await Promise.all([black, white].map((page) => keyed(page, 'game_result.rating').innerText()))
  expect(changes.map((text) => /[+−]\d+\.\d\d/.exec(text)?.[0]?.[0]).sort()).toEqual(['+', '−'])
})

test('a friend takes a move back, declines a draw, resigns and plays again', async () => {
  const [black, white] = await beginFriendsGame()
  await playWalls(black, white, 9, 11)

  // Going back leads out of no game before one has said so.
  await black.goBack()
  await keyed(black, 'confirm.cancel').tap()
  await keyed(black, 'online.game_board').waitFor()

  // Black wants the last move back.
  await chooseMore(black, 'undo')
  await keyed(black, 'online.undo.confirm').tap()
  await keyed(white, 'online.negotiation.accept').tap()
  await black.getByText('Move 10 · Your turn').waitFor()
  await play(black, 'E5', 9)

  await yourTurn(white).waitFor()
  await chooseMore(white, 'draw')
  await keyed(white, 'online.draw.confirm').tap()
  await keyed(black, 'online.negotiation.decline').tap()
  await white.getByText('Draw request declined.').waitFor()

  await resign(white)
  await black.getByText('White').first().waitFor()
  await expect.poll(() => keyed(black, 'game_result.title').innerText()).toBe('You win')
  await expect.poll(() => keyed(white, 'game_result.title').innerText()).toBe('You lose')

  // An invitation reaches also those who look at the board once more.
  const before = black.url()
  await keyed(black, 'game_result.primary').tap()
  await keyed(white, 'game_result.follow').tap()
  await keyed(white, 'game_result.follow').getByText('Following').waitFor()
  await keyed(white, 'game_result.rematch_request').tap()
  await keyed(black, 'game_result.rematch_accept').tap()
  for (const page of [black, white]) {
    await page.waitForURL((url) => url.href !== before && /\/play\/\w{20,}/.test(url.href))
  }
  await play(white, 'E5', 9)
  await yourTurn(black).waitFor()
})

test('a friend who has no account yet registers on the way into the room', async () => {
  const host = await openPlayer('Ann')
  // A room that nobody comes to can be given up.
  await keyed(host, 'play.friends').tap()
  await keyed(host, 'play.start').tap()
  await keyed(host, 'match.copy_invite').waitFor()
  await host.goBack()
  await keyed(host, 'play.return_to_game').tap()
  await resign(host)
  await keyed(host, 'game_result.lobby').tap()
  const link = await invite(host)
  const friend = await app.openDevice()
  await friend.goto(link)
  await keyed(friend, 'login.register').tap()
  await keyed(friend, 'register.email').fill('bo@example.org')
  await keyed(friend, 'register.password').fill('secret-stones')
  await keyed(friend, 'register.displayName').fill('Bo')
  await keyed(friend, 'register.legalConsent').tap()
  await keyed(friend, 'register.submit').tap()
  await keyed(friend, 'onboarding.rank.beginner').tap()
  await keyed(friend, 'onboarding.rank.continue').tap()
  await keyed(friend, 'onboarding.rank.confirm').tap()
  await keyed(friend, 'online.game_board').waitFor()
  for (const page of [host, friend]) await keyed(page, 'online.start_ready').tap()
  await play(host, 'E5', 9)
  await play(friend, 'C3', 9)
  await yourTurn(host).waitFor()
})
