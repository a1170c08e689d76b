import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newSeatedPlayer } from '../../testing/players.ts'
import { ask, newPlayer } from '../../testing/server.ts'
import { testServer } from '../../testing/test-server.ts'
import { medalKinds, scenes } from './catalogue.ts'

const server = testServer({ housePlayers: false })

test('the lands of the path and the medals belong together, and each has its picture', () => {
  const { nodes } = JSON.parse(readFileSync('content/lessons/map.json', 'utf8')) as { nodes: { scope: string }[] }
  expect([...new Set(nodes.map(({ scope }) => scope))]).toEqual(Object.keys(scenes))
  for (const { id } of medalKinds) expect(readFileSync(`public/assets/medals/${id}.webp`).length).toBeGreaterThan(0)
})

test('medals are won by what the server has counted, once, and stay when a streak ends', async () => {
  const { home } = server
  const ann = await newSeatedPlayer(home)
  const fields = '{ earnedCount totalCount medals { id category current state awardId isNew } }'
  const send = async (command: string) =>
    (await ann.ask(`mutation ${command.split('(')[0]} { ${command} ${fields} }`)).data
  const won = (snapshot: { medals: { id: string; state: string; isNew: boolean }[] }) =>
    snapshot.medals.filter(({ state }) => state === 'EARNED').map(({ id, isNew }) => `${id}${isNew ? ' new' : ''}`)

  await send('recordMedalActiveDay')
  const first = await send('recordMedalActiveDay')
  expect(first).toMatchObject({ earnedCount: 0, totalCount: 38 })
  expect(first.medals.find(({ id }: { id: string }) => id === 'login_days_10').current).toBe(1)

  const { database } = home
  await database.query(
    `insert into active_days (player_id, day) select $1, current_date - n from generate_series(1, 10) as n`,
    [ann.id],
  )
  for (const [number, outcome] of ['WIN', 'WIN', 'WIN', 'LOSS', 'WIN'].entries()) {
    await database.query(
      `insert into rating_changes (id, player_id, kind, rating_after, game) values ($1, $2, 'GAME', 100, $3)`,
      [`${number}`, ann.id, JSON.stringify({ outcome })],
    )
  }
  const second = await send('syncMedalProgress(includeLearningStreak: true)')
  expect(second.totalCount).toBe(46)
  expect(won(second)).toEqual(['login_days_10 new', 'win_streak_3 new'])
  const { awardId } = second.medals.find(({ id }: { id: string }) => id === 'win_streak_3')
  expect(won(await send(`acknowledgeMedalAwards(awardIds: ["${awardId}"])`))).toEqual([
    'login_days_10 new',
    'win_streak_3',
  ])
})

test('a day on which a player was here is one by their own clock', async () => {
  const player = await newPlayer(server.home)
  const daysAfter = async (zone: string) => {
    const record = 'mutation recordMedalActiveDay { recordMedalActiveDay { medals { category current } } }'
    const { data } = await ask(server.home, record, {}, { ...player, headers: { 'X-Client-Time-Zone': zone } })
    return data.medals.find(({ category }: { category: string }) => category === 'LOGIN').current
  }
  // It is never the same day on both sides of the date line.
  expect([await daysAfter('Etc/GMT+12'), await daysAfter('Etc/GMT-14')]).toEqual([1, 2])
  expect(await daysAfter('Moon/Crater')).toBeGreaterThan(1)
})

test.each(['Pacific/Honolulu', 'America/New_York', 'Europe/Berlin', 'Asia/Singapore', 'Pacific/Auckland'])(
  'the first of those days has the same name in %s',
  async (timeZone) => {
    const player = { ...(await newPlayer(server.home)), headers: { 'X-Client-Time-Zone': timeZone } }
    await server.home.database.query('insert into active_days (player_id, day) values ($1, $2)', [
      player.id,
      '2026-07-09',
    ])
    const sync = 'mutation syncMedalProgress { syncMedalProgress { loginStatisticsSince } }'
    const since = new Date((await ask(server.home, sync, {}, player)).data.loginStatisticsSince)
    expect(since.toLocaleDateString('sv', { timeZone })).toBe('2026-07-09')
  },
)
