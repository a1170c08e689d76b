import { expect, test } from 'vitest'
import type { Region } from '../server/region.ts'
import { journeyApp, keyed } from './app.ts'
import { enter, newAccount, play, playWalls, resign, yourTurn } from './games.ts'

const app = journeyApp({ housePlayers: false })

test('two who find nobody at home play across regions, over a restart of the app, and each keeps the result', async () => {
  const [home, away] = app.server.regions as readonly [Region, Region]
  const open = async (region: Region, name: string) => {
    const account = await newAccount({ home: region }, name, '8k')
    const page = await app.openDevice()
    await enter(page, `http://localhost:${region.port}`, account)
    return page
  }
  const [ann, bo] = [await open(home, 'Ann'), await open(away, 'Bo')]
  // What Bo's device says to the region of the other one.
  const said: string[] = []
  bo.on('request', (request) => {
    const { operationName } = request.postDataJSON?.() ?? {}
    if (new URL(request.url()).port === `${home.port}` && operationName) said.push(operationName)
  })
  await keyed(ann, 'play.start').tap()
  await keyed(ann, 'match.cancel').waitFor()
  await home.database.query(`update match_tickets set queued_at = now() - interval '10 seconds'`)
  await keyed(bo, 'play.start').tap()
  for (const page of [ann, bo]) await keyed(page, 'online.game_board').waitFor()
  await bo.getByText('8 kyu · Singapore').waitFor()
  await ann.getByText('8 kyu · US West').waitFor()

  const haveTurn = () => Promise.all([ann, bo].map((page) => yourTurn(page).isVisible()))
  await expect.poll(haveTurn).toContain(true)
  const [black, white] = (await haveTurn())[0] ? [ann, bo] : [bo, ann]
  await playWalls(black, white, 19, 10)
  expect(said).toContain('playMove')

  // An app that begins anew has forgotten the way to the other region; the hub leads back to the game as well.
  await bo.reload()
  await play(black, 'K10', 19)
  await bo.goto(`http://localhost:${away.port}/play`)
  await keyed(bo, 'play.return_to_game').tap()
  await play(white, 'L11', 19)
  await resign(ann)
  await expect.poll(() => keyed(ann, 'game_result.title').innerText()).toBe('You lose')
  await expect.poll(() => keyed(bo, 'game_result.title').innerText()).toBe('You win')
  for (const page of [ann, bo]) await keyed(page, 'game_result.rating').waitFor()
  for (const { database } of [home, away]) {
    expect(await database.query(`select 1 from rating_changes where kind = 'GAME'`)).toHaveLength(1)
  }
})
