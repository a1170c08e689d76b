import { afterEach, expect, test } from 'vitest'
import { boardPointOf } from '#core/engine/analysis.ts'
import { EnginePool, type Purpose } from './pool.ts'
import { setUp } from './position.ts'

let pool: EnginePool
afterEach(() => pool.close())

test('an engine of the pool knows the position that it is given', async () => {
  pool = new EnginePool(1)
  // Black can take the whole of white's stones, or lose his own.
  const stones = [
    { column: 1, row: 0, color: 'black' },
    { column: 0, row: 0, color: 'white' },
    { column: 0, row: 1, color: 'white' },
    { column: 1, row: 1, color: 'black' },
  ] as const
  const analysis = await pool.run('help', async (engine) => {
    await setUp(engine, {
      size: 9,
      rules: 'chinese',
      komi: 7.5,
      stones,
      moves: [{ color: 'black' }, { color: 'white' }],
    })
    return engine.analyse('black', 100)
  })
  expect(analysis.moves.length).toBeGreaterThan(0)
  const choice = await pool.run('game', (engine) => engine.chooseMove('black', 8))
  expect(boardPointOf(choice)).toMatchObject({ column: expect.any(Number), row: expect.any(Number) })
})

test('live games go first, and analyses leave a thread to them', async () => {
  pool = new EnginePool(2)
  const order: string[] = []
  const ends = new Map<string, () => void>()
  const start = (name: string, purpose: Purpose) =>
    pool.run(purpose, () => {
      order.push(name)
      return new Promise<void>((end) => ends.set(name, end))
    })
  const begun = (count: number) => expect.poll(() => order.length).toBe(count)
  const jobs = [start('review 1', 'analysis'), start('review 2', 'analysis')]
  await begun(1)
  jobs.push(start('game 1', 'game'))
  await begun(2)
  jobs.push(start('help', 'help'), start('game 2', 'game'))
  for (const [name, count] of [
    ['review 1', 3],
    ['game 1', 4],
    ['help', 5],
  ] as const) {
    ends.get(name)!()
    await begun(count)
  }
  for (const end of ends.values()) end()
  await Promise.all(jobs)
  expect(order).toEqual(['review 1', 'game 1', 'game 2', 'help', 'review 2'])
})

test('who gives up waiting leaves the queue', async () => {
  pool = new EnginePool(1)
  const given = new AbortController()
  const first = pool.run('game', async () => 'done')
  const second = pool.run('game', async () => 'never', { signal: given.signal })
  given.abort(new Error('left'))
  await expect(second).rejects.toThrow('left')
  expect(await first).toBe('done')
})
