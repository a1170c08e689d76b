import { expect, test } from 'vitest'
import { getPlayer } from '../../players/players.ts'
import { newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { testServer } from '../../testing/test-server.ts'
import { settleRatings } from '../strength.ts'
import { type CountedGame, progressOf } from './lifetime.ts'
import { keepRaces } from './races.ts'

const server = testServer({ housePlayers: false })

const day = (number: number) => new Date(Date.UTC(2027, 0, number))

/** One game a day against new people, all of them won by resignation after 100 moves. */
const wins = (count: number, about: Partial<CountedGame> = {}): CountedGame[] =>
  Array.from({ length: count }, (_, index) => ({
    at: day(index),
    opponentId: `${index}`,
    outcome: 'WIN',
    moveCount: 100,
    rankGap: 0,
    mostTaken: 0,
    ...about,
  }))

test.each<[string, CountedGame[], string, string]>([
  ['ten games against ten people', wins(10), 'T_REGULAR', '10 of 10, 10 of 5'],
  ['ten games against one friend in a month', wins(10, { opponentId: 'ben' }), 'T_REGULAR', '2 of 10, 1 of 5'],
  [
    'one a month against a friend',
    wins(4).map((game, month) => ({ ...game, opponentId: 'ben', at: day(31 * month) })),
    'T_REGULAR',
    '4 of 10, 1 of 5',
  ],
  [
    'five wins, a loss, three wins',
    [...wins(5), ...wins(1, { outcome: 'LOSS' }), ...wins(3)],
    'T_UNSTOPPABLE',
    '5 of 10, 5 of 6',
  ],
  ['wins after a few moves', wins(5, { moveCount: 30 }), 'T_UNSTOPPABLE', '0 of 10, 0 of 6'],
  [
    'wins against lost connections',
    wins(5, { finishReason: 'DISCONNECT_FORFEIT', rankGap: 3 }),
    'T_GIANT_SLAYER',
    '0 of 5, 0 of 3',
  ],
  ['wins against two ranks more', wins(4, { rankGap: 2 }), 'T_GIANT_SLAYER', '4 of 5, 4 of 3'],
  ['wins by 2.5 and by 3.5', [...wins(2, { margin: 2.5 }), ...wins(1, { margin: 3.5 })], 'T_CLOSE_GAME', '2 of 5'],
  [
    'large groups taken',
    [...wins(2, { mostTaken: 12 }), ...wins(2, { mostTaken: 9 })],
    'T_DRAGON_SLAYER',
    '2 of 5, 2 of 3',
  ],
])('%s', (_, games, titleId, expected) => {
  const { progress, target, distinctOpponents, distinctTarget } = progressOf(games, 0).find(
    (item) => item.titleId === titleId,
  )!
  const people = distinctTarget ? `, ${distinctOpponents} of ${distinctTarget}` : ''
  expect(`${progress} of ${target}${people}`).toBe(expected)
})

const selection = `{ worn { titleId kind division current } items { titleId kind awardId progress }
  season { eligible position netWins } unseenAwardIds championCount }`

/** Somebody's games against these, each won after 120 moves. */
async function beat(winnerId: string, loserIds: readonly string[]) {
  const { home } = server
  for (const id of loserIds) {
    const sides = [winnerId, id].map(async (playerId, index) => ({
      player: await getPlayer(home, playerId),
      isHouse: false,
      result: 1 - index,
    }))
    const [winner, loser] = await Promise.all(sides)
    await settleRatings(home, [winner!, loser!], { recordId: id, reason: 'RESIGN', moveCount: 120 })
  }
}

async function titlesOf(player: SeatedPlayer) {
  // The server has counted this day's race already.
  await server.home.database.query('delete from title_days')
  await keepRaces(server.home)
  return (await player.ask(`query myTitles { myTitles ${selection} }`)).data
}

test('who plays ten people wins a title, wears it, and is the champion when the month is over', async () => {
  const { home } = server
  const ann = await newSeatedPlayer(home, { rank: '12k' })
  const others = await Promise.all(Array.from({ length: 10 }, () => newSeatedPlayer(home, { rank: '12k' })))
  await home.database.query('update players set rated_games = 5')
  const newcomer = await newSeatedPlayer(home, { rank: '12k' })
  await beat(
    ann.id,
    [...others, newcomer].map(({ id }) => id),
  )

  const first = await titlesOf(ann)
  const won = first.items.filter((item: { awardId?: string }) => item.awardId)
  expect(won.map((item: { titleId: string }) => item.titleId)).toEqual(['T_REGULAR', 'T_UNSTOPPABLE'])
  expect(first.unseenAwardIds).toHaveLength(2)
  const { awardId } = won[0]
  expect(first.season).toEqual({ eligible: true, position: 1, netWins: 10 })

  const wear = (id: string | null, player = ann) =>
    player.ask(`mutation wearTitle($id: ID) { wearTitle(awardId: $id) ${selection} }`, { id })
  expect((await wear(awardId, others[0]!)).code).toBe('TITLE_NOT_OWNED')
  expect((await wear(awardId)).data.worn.titleId).toBe('T_REGULAR')
  const seen = await ann.ask(
    `mutation acknowledgeTitleAwards($ids: [ID!]!) { acknowledgeTitleAwards(awardIds: $ids) ${selection} }`,
    { ids: first.unseenAwardIds },
  )
  expect(seen.data.unseenAwardIds).toEqual([])

  // As if all of it had been last month.
  await home.database.query(`update rating_changes set occurred_at = date_trunc('month', now()) - interval '10 days'`)
  const next = await titlesOf(ann)
  expect(next.championCount).toBe(1)
  expect((await wear(next.unseenAwardIds[0])).data.worn).toMatchObject({ kind: 'CHAMPION', current: true })
  expect((await wear(null)).data.worn).toBeNull()
})

test('nobody takes wins along into a division by choosing its rank, and friends praise nobody into a title', async () => {
  const { home } = server
  const ann = await newSeatedPlayer(home, { rank: '30k' })
  const others = await Promise.all(Array.from({ length: 10 }, () => newSeatedPlayer(home, { rank: '30k' })))
  const ids = others.map(({ id }) => id)
  await home.database.query('update players set rated_games = 5 where id = any($1)', [ids])
  await beat(ann.id, ids)
  const choose = (selectedRank: string, expectedRankVersion: number) =>
    ann.send(
      'confirmSelfSelectedRank',
      { selectedRank, expectedRankVersion, idempotencyKey: selectedRank },
      '{ consumedSlot }',
    )
  await choose('1d', 1)
  await beat(ann.id, ids.slice(0, 1))
  await home.database.query(
    `insert into opponent_feedback (id, player_id, giver_id, room_id, kind, game)
     select giver, $1, giver, case when giver = $2 then giver else 'friends ' || giver end, 'PRAISE', '{"result": "B+R"}'
     from unnest($3::text[]) as giver`,
    [ann.id, ids[0], ids],
  )
  const { season, items } = await titlesOf(ann)
  expect(season).toEqual({ eligible: true, position: 1, netWins: 1 })
  expect(items.find(({ titleId }: { titleId: string }) => titleId === 'T_GOOD_SPORT').progress).toBe(1)

  // It may have been a slip.
  await choose('30k', 2)
  expect((await titlesOf(ann)).season.netWins).toBe(10)
})
