import { expect, test } from 'vitest'
import { journeyApp, keyed } from './app.ts'
import { choose, enter, newAccount, pass, play, playWalls, resign, yourTurn } from './games.ts'

const app = journeyApp({ housePlayers: false })

async function openPlayer(name: string, rank?: string) {
  const account = await newAccount(app.server, name, rank)
  const page = await app.openDevice()
  await enter(page, app.origin, account)
  await keyed(page, 'play.setup').waitFor()
  return page
}

/** A friends' game that has begun; the first plays black. */
async function beginFriendsGame(boardSize: number) {
  const [black, white] = await Promise.all([openPlayer('Ann'), openPlayer('Bo')])
  await keyed(black, 'play.friends').tap()
  await choose(black, 'board_selector', `board_${boardSize}`)
  await keyed(black, 'play.start').tap()
  await black.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await keyed(black, 'match.copy_invite').tap()
  await black.getByText('Invite copied').waitFor()
  await white.goto(await black.evaluate(() => navigator.clipboard.readText()))
  for (const page of [black, white]) await keyed(page, 'online.start_ready').tap()
  await yourTurn(black).waitFor()
  return [black, white] as const
}

test('two strangers meet in the queue, play on 19 lines and count', async () => {
  const [ann, bo] = await Promise.all([openPlayer('Ann', '8k'), openPlayer('Bo', '8k')])
  for (const page of [ann, bo]) await keyed(page, 'play.start').tap()
  for (const page of [ann, bo]) await keyed(page, 'online.game_board').waitFor()
  const annIsBlack = await Promise.race([
    yourTurn(ann)
      .waitFor()
      .then(() => true),
    yourTurn(bo)
      .waitFor()
      .then(() => false),
  ])
  const [black, white] = annIsBlack ? [ann, bo] : [bo, ann]
  await playWalls(black, white, 19, 12)
  await pass(black)
  await pass(white)
  for (const page of [black, white]) await keyed(page, 'online.scoring.accept').tap()
  const changes = await Promise.all(
    [black, white].map((page) => keyed(page, 'game_result.rating').innerText({ timeout: 20_000 })),
  )
  expect(changes.map((text) => /[+−]\d+\.\d\d/.exec(text)?.[0]?.[0]).sort()).toEqual(['+', '−'])
})

test('a friend takes a move back, declines a draw, resigns and plays again', async () => {
  const [black, white] = await beginFriendsGame(9)
  await playWalls(black, white, 9, 11)

  // Black wants the last move back.
  await keyed(black, 'online.more').tap()
  await keyed(black, 'online.more.undo').tap()
  await keyed(black, 'online.undo.confirm').tap()
  await keyed(white, 'online.negotiation.accept').tap()
  await black.getByText('Move 10 · Your turn').waitFor()
  await play(black, 'E5', 9)

  await yourTurn(white).waitFor()
  await keyed(white, 'online.more').tap()
  await keyed(white, 'online.more.draw').tap()
  await keyed(white, 'online.draw.confirm').tap()
  await keyed(black, 'online.negotiation.decline').tap()
  await white.getByText('Draw request declined.').waitFor()

  await resign(white)
  await black.getByText('White').first().waitFor()
  await expect.poll(() => keyed(black, 'game_result.title').innerText()).toBe('You win')
  await expect.poll(() => keyed(white, 'game_result.title').innerText()).toBe('You lose')

  const before = black.url()
  await keyed(white, 'game_result.rematch_request').tap()
  await keyed(black, 'game_result.rematch_accept').tap()
  for (const page of [black, white]) {
    await page.waitForURL((url) => url.href !== before && /\/play\/\w{20,}/.test(url.href))
    await keyed(page, 'online.game_board').last().waitFor()
  }
})
