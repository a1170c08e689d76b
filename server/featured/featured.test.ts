import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { replayOf } from './featured.ts'

const server = testServer()

test('every featured game can be played out to its last move', () => {
  const games = JSON.parse(readFileSync('content/featured/featured.json', 'utf8'))
  expect(games.length).toBeGreaterThan(20)
  for (const game of games) {
    const { record, positions } = replayOf(game)
    expect([game.id, positions.length - 1, record.result]).toEqual([game.id, game.moveCount, game.result])
  }
})

test('the hall has pages, in the language of whoever asks, and each game its captures', async () => {
  const player = await newSeatedPlayer(server.home)
  const list = `query featuredGames($first: Int, $after: String, $locale: String) {
    featuredGames(first: $first, after: $after, locale: $locale) {
      edges { node { id note finalPosition } } pageInfo { hasNextPage endCursor } } }`
  const { data } = await player.ask(list, { first: 20, locale: 'ja' })
  expect(data.edges).toHaveLength(20)
  expect(data.edges[0].node.note).toMatch(/^隅から隅へ\n/)
  expect(data.edges[0].node.finalPosition).toHaveLength(361)
  const rest = await player.ask(list, { first: 100, after: data.pageInfo.endCursor })
  expect(rest.data.pageInfo.hasNextPage).toBe(false)
  expect(rest.data.edges.map(({ node }: { node: { id: string } }) => node.id)).not.toContain(data.edges[0].node.id)

  const one = `query featuredGame($id: ID!) { featuredGame(id: $id) { moves { moveNo vertex captured } } }`
  const { data: game } = await player.ask(one, { id: 'game-05' })
  expect(game.moves.some(({ captured }: { captured: string[] }) => captured.length > 0)).toBe(true)
  expect((await player.ask(one, { id: 'game-99' })).code).toBe('FEATURED_GAME_NOT_FOUND')
})
