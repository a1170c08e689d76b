import { expect, test } from 'vitest'
import { pause } from '#core/alarm.ts'
import { openTestDatabase } from '../testing/database.ts'
import { ThreadTime } from './thread-time.ts'

/** Keeps the thread, as a large answer does. */
function work(milliseconds: number) {
  const end = performance.now() + milliseconds
  while (performance.now() < end);
}

test('whoever keeps the thread busy has to wait, also for work after a look at the database; others go on', async () => {
  const time = new ThreadTime(400)
  const ask = (who: string, milliseconds: number) =>
    time.run(who, async () => {
      await pause(1)
      work(milliseconds)
      return 'answer'
    })
  expect(await ask('greedy', 200)).toBe('answer')
  expect(await ask('greedy', 300)).toBe('answer')
  await expect(ask('greedy', 1)).rejects.toThrow('Too much')
  expect(await ask('other', 1)).toBe('answer')
})

test('whoever asks a hundred things at once waits for their own answers, and nobody else does', async () => {
  const time = new ThreadTime()
  const order: string[] = []
  const ask = (who: string) =>
    time.run(who, async () => {
      await pause(5)
      order.push(who)
    })
  await Promise.all([...Array.from({ length: 100 }, () => ask('greedy')), ask('other')])
  expect(order.indexOf('other')).toBeLessThanOrEqual(8)
  expect(order).toHaveLength(101)
})

test('between two answers that need nothing else, others are heard', async () => {
  const time = new ThreadTime()
  let answers = 0
  const greedy = Array.from({ length: 50 }, () =>
    time.run('greedy', async () => {
      work(4)
      answers++
    }),
  )
  await new Promise((heard) => setImmediate(heard))
  expect(answers).toBeLessThan(5)
  await Promise.all(greedy)
})

test('after a long answer the short ones of a whole class follow together', async () => {
  const time = new ThreadTime()
  let rounds = 0
  let round = setImmediate(function next() {
    rounds++
    round = setImmediate(next)
  })
  await Promise.all(Array.from({ length: 60 }, (_, n) => time.run(`player ${n}`, async () => work(n === 0 ? 10 : 0))))
  clearImmediate(round)
  expect(rounds).toBeLessThan(10)
})

test.runIf(process.env.TEST_DATABASE_URL)('nobody pays for what others read over a connection', async () => {
  const time = new ThreadTime(100)
  const server = await openTestDatabase()
  const database = server.schema('public')
  const read = (rows: number) => database.query('select n from generate_series(1, $1::int) as n', [rows])
  const openFirst = () => time.run('first', () => read(1))
  await openFirst()
  await read(500_000)
  expect(await openFirst()).toHaveLength(1)
  await server.close()
})
