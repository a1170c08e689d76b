import { beforeEach, expect, test, vi } from 'vitest'
import type { GameRecord, RecordMove } from '../go/game-record.ts'
import { EngineTable } from './table.ts'
import { testTable } from './test-table.ts'

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})

const moves = Array.from(
  { length: 12 },
  (_, index): RecordMove => ({
    color: index % 2 ? 'white' : 'black',
    point: { column: index % 9, row: Math.floor(index / 9) * 3 + 1 },
  }),
)
const game: GameRecord = { size: 9, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: 'black', moves: [] }

test('the engine is told only what it does not know of a game', async () => {
  const { calls, newTable } = testTable({ choose: () => ({ x: 3, y: 1 }) })
  const table = newTable()
  const told = async (count: number, changes: Partial<GameRecord> = {}) => {
    calls.length = 0
    await table.ask({ ...game, moves: moves.slice(0, count), ...changes }, async () => {})
    return calls
  }
  expect(await told(2)).toEqual(['reset 9 chinese 7.5', 'black 0,1', 'white 1,1'])
  expect(await told(3)).toEqual(['black 2,1'])
  // Its own move stands on its board already.
  await table.ask({ ...game, moves: moves.slice(0, 3) }, (engine) => engine.chooseMove('white', 8))
  expect(await told(5)).toEqual(['black 4,1'])
  expect(await told(4)).toEqual(['undo'])
  await told(12)
  expect(await told(4)).toEqual(Array(8).fill('undo'))
  await told(12)
  expect((await told(3))[0]).toBe('reset 9 chinese 7.5')
  const firstStones = [{ column: 6, row: 2, color: 'black' }] as const
  expect(await told(0, { komi: 0.5, firstStones })).toEqual(['reset 9 chinese 0.5', 'black 6,2'])
  expect(await told(0, { komi: 0.5, firstStones: [...firstStones] })).toEqual([])
})

test('a question that fails is asked once more of a new engine; what is abandoned comes to nothing', async () => {
  const { find, newTable } = testTable()
  let opened = 0
  const table = new EngineTable((wish) => {
    opened++
    return find(wish)
  })
  let tries = 0
  const fail = async () => {
    tries++
    throw new Error('The engine is gone')
  }
  expect(await table.ask(game, fail)).toBeUndefined()
  expect([tries, opened, table.failure]).toEqual([2, 2, new Error('The engine is gone')])
  expect(await table.ask(game, fail, { attempts: 1 })).toBeUndefined()
  expect(tries).toBe(3)

  const other = newTable()
  const waiting = other.ask(game, async () => 'too late')
  other.abandon()
  expect(await waiting).toBeUndefined()
  expect(await other.ask(game, async () => 'in time')).toBe('in time')
})

test('who leaves waits for no engine; without one there is no answer', async () => {
  const waiting = new EngineTable(
    ({ signal }) => new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  )
  const isReady = waiting.prepare()
  await Promise.resolve()
  await waiting.close()
  expect(await isReady).toBe(false)

  const empty = new EngineTable(() => Promise.reject(new Error('No weights')))
  expect(await empty.prepare()).toBe(false)
  expect(empty.failure).toEqual(new Error('No weights'))
})
