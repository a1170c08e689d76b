import { expect, onTestFinished, test, vi } from 'vitest'
import { getPlayer } from '../players/players.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { settleRatings } from './strength.ts'

const server = testServer({ housePlayers: false })

async function listedPlayer(rating: number, { opponents = 3, best = rating } = {}) {
  const { database } = server.home
  const player = await newPlayer(server.home)
  await database.query('update players set rating_val = $2 where id = $1', [player.id, rating])
  await database.query(
    `insert into ratings (player_id, rating, deviation, volatility, wins, peak_val, games_since_choice, last_game_at,
       recent_opponents)
     values ($1, 1500, 200, 0.06, 1, $2, 5, now(), $3)`,
    [player.id, best, opponents],
  )
  return player
}

async function placeOf(player: Awaited<ReturnType<typeof newPlayer>>): Promise<string> {
  const query = 'query myRating { myRating { standing { position rankedPlayers topPercent } } }'
  const { position, rankedPlayers, topPercent } = (await ask(server.home, query, {}, player)).data.standing
  return `${position} of ${rankedPlayers}, before ${topPercent === null ? 'nobody' : `${topPercent}%`}`
}

test('players know their place among all who play, who are counted once a minute', async () => {
  const [first, second, third] = [await listedPlayer(2105.5), await listedPlayer(2010), await listedPlayer(1950)]
  expect(await placeOf(first)).toBe('1 of 3, before 66%')
  expect(await placeOf(second)).toBe('2 of 3, before 33%')
  expect(await placeOf(third)).toBe('3 of 3, before nobody')

  expect(await placeOf(await listedPlayer(100))).toBe('4 of 4, before nobody')
  expect(await placeOf(await listedPlayer(2200))).toBe('1 of 3, before 66%')
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await placeOf(second)).toBe('3 of 5, before 40%')
})

test('the list of a region has everybody once, but for who plays one friend only or never won at their rank', async () => {
  const { home } = server
  const query = `query ratingLeaderboard($first: Int, $after: String) { ratingLeaderboard(first: $first, after: $after) {
    rankedPlayers edges { node { position userId rankPoints } } pageInfo { hasNextPage endCursor } } }`
  const together = await listedPlayer(3000, { opponents: 1 })
  const pretender = await listedPlayer(3100, { best: 1050 })
  const [first, second, third] = [await listedPlayer(2950.4), await listedPlayer(2950.4), await listedPlayer(2950.1)]
  const places: string[] = []
  let after: string | undefined
  do {
    const { edges, pageInfo } = (await ask(home, query, { first: 2, after }, first)).data
    for (const { node } of edges) places.push(`${node.position} ${node.userId}`)
    after = pageInfo.hasNextPage ? pageInfo.endCursor : undefined
  } while (after)
  expect(places.slice(0, 3)).toEqual([`1 ${first.id}`, `2 ${second.id}`, `3 ${third.id}`])
  expect(new Set(places).size).toBe(places.length)
  for (const { id } of [together, pretender]) expect(places.join()).not.toContain(id)
  expect(await placeOf(second)).toMatch(/^2 of/)
  const reason = 'query myRating { myRating { standing { ineligibleReason } } }'
  for (const player of [together, pretender]) {
    expect((await ask(home, reason, {}, player)).data.standing).toEqual({ ineligibleReason: 'NOT_LISTED' })
  }
})

test.each([
  ['the server has one player', true, 'LLLLW', null, 0],
  ['the server has one player, but never wins', true, 'LLLLLL', 'NOT_LISTED', 0],
  ['there is one friend to play with', false, 'LLLLW', 'NOT_LISTED', 2],
])('who plays at a rank for which %s', async (_, isHouse, results, ineligibleReason, gamesNeeded) => {
  const { home } = server
  const [player, opponent] = [await newPlayer(home), await newPlayer(home)]
  for (const [index, result] of [...results].entries()) {
    const won = result === 'W' ? 1 : 0
    await settleRatings(
      home,
      [
        { player: await getPlayer(home, player.id), isHouse: false, result: won },
        { player: await getPlayer(home, opponent.id), isHouse, result: 1 - won },
      ],
      { recordId: `game ${index}`, reason: 'RESIGN', moveCount: 100 },
    )
  }
  const reason = 'query myRating { myRating { standing { ineligibleReason gamesNeeded } } }'
  expect((await ask(home, reason, {}, player)).data.standing).toEqual({ ineligibleReason, gamesNeeded })
})

test('nobody is told of a greater loss than there are points', async () => {
  const { home } = server
  const players = await Promise.all([1, 2].map(() => newPlayer(home, { rank: '30k' })))
  await home.database.query('update players set rating_val = 4 where id = any($1)', [players.map(({ id }) => id)])
  const [winner, loser] = await Promise.all(players.map(({ id }) => getPlayer(home, id)))
  const settlements = await settleRatings(
    home,
    [
      { player: winner!, isHouse: false, result: 1 },
      { player: loser!, isHouse: false, result: 0 },
    ],
    { recordId: 'game', reason: 'CLOCK_TIMEOUT', moveCount: 100 },
  )
  expect(settlements.map(({ delta, ratingAfter }) => [delta, ratingAfter])).toEqual([
    [10, 14],
    [-4, 0],
  ])
})

test('a rank can be chosen anew after rated games; what nobody has won is no peak', async () => {
  const { home } = server
  const players = await Promise.all([1, 2].map(() => newPlayer(home, { rank: '10k' })))
  const play = async (results: readonly [number, number], rank?: string) => {
    const [first, second] = await Promise.all(players.map(({ id }) => getPlayer(home, id)))
    await settleRatings(
      home,
      [
        { player: first!, isHouse: false, result: results[0], rank },
        { player: second!, isHouse: false, result: results[1] },
      ],
      { recordId: 'game', reason: 'RESIGN', moveCount: 100 },
    )
  }
  const standing = async () => {
    const query = 'query myRating { myRating { goRank peakGoRank standing { gamesNeeded } } }'
    const { goRank, peakGoRank, standing } = (await ask(home, query, {}, players[0])).data
    return [goRank, peakGoRank, standing.gamesNeeded]
  }
  await play([0, 1])
  expect(await standing()).toEqual(['10k', null, 4])
  await play([1, 0])
  expect(await standing()).toEqual(['10k', '10k', 3])
  const choose = `mutation confirmSelfSelectedRank($input: ConfirmSelfSelectedRankInput!) {
    confirmSelfSelectedRank(input: $input) { state { currentRank } } }`
  const input = { selectedRank: '5d', expectedRankVersion: 1, idempotencyKey: 'again' }
  expect((await ask(home, choose, { input }, players[0])).data).toEqual({ state: { currentRank: '5d' } })
  // It was chosen while this one was being won.
  await play([1, 0], '10k')
  expect(await standing()).toEqual(['5d', '10k', 5])
  await play([0, 1])
  expect(await standing()).toEqual(['5d', '10k', 4])
})

test('a draw or a lost game takes nobody a place who still stands before the others', async () => {
  const { home } = server
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 })
  onTestFinished(() => void vi.useRealTimers())
  const [first, stronger] = [await listedPlayer(3425), await newPlayer(home, { rank: '6d' })]
  await listedPlayer(3405)
  await home.database.query(`update players set go_rank = '5d' where id = $1`, [first.id])
  expect(await placeOf(first)).toMatch(/^1 of/)
  for (const result of [0.5, 0]) {
    const [player, opponent] = [await getPlayer(home, first.id), await getPlayer(home, stronger.id)]
    await settleRatings(
      home,
      [
        { player, isHouse: false, result },
        { player: opponent, isHouse: false, result: 1 - result },
      ],
      { recordId: `game ${result}`, reason: 'CLOCK_TIMEOUT', moveCount: 100 },
    )
    await home.database.query('update ratings set recent_opponents = 3 where player_id = $1', [first.id])
    expect(await placeOf(first)).toMatch(/^1 of/)
  }
})
