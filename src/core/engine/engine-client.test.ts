import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import * as realEngine from '#engine/index.ts'
import { currentWeights } from '../../../tools/engine-weights/current.ts'
import type { EngineClient } from './engine-client.ts'
import { KatagoEngineException, KatagoUnavailableException } from './exceptions.ts'
import { opcodes } from './messages.ts'
import { spawnEngine } from './spawn-engine.ts'
import { type StandInEngine, StandInWorker, standInEngine } from './test-engine.ts'

const weights = new Blob(['weights'])

async function spawn(behaviour?: StandInEngine) {
  const { library, calls } = standInEngine(behaviour)
  const worker = new StandInWorker(library)
  return { calls, worker, engine: await spawnEngine(() => worker, weights) }
}

/** Why a promise rejects, or that it is still open. */
const reasonOf = (promise: Promise<unknown>) => {
  let reason = 'pending'
  promise.then(
    () => {
      reason = 'fulfilled'
    },
    (error) => {
      reason = String(error)
    },
  )
  return () => reason
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('a request', () => {
  it.each<[string, (engine: EngineClient) => Promise<unknown>, unknown[], unknown]>([
    ['reset', (engine) => engine.reset(9, 'trompTaylor', 7.5), ['reset', 9, 7.5, 'tromp-taylor'], undefined],
    ['a stone', (engine) => engine.play('white', { column: 2, row: 5 }), ['play', 2, 2, 5], undefined],
    ['a pass', (engine) => engine.play('black'), ['play', 1, -1, -1], undefined],
    ['a move', (engine) => engine.chooseMove('black', 400), ['genmove', 1, 400, 0], { x: 3, y: 3, resign: false }],
    ['one visit', (engine) => engine.chooseMove('black', 1), ['genmove', 1, 2, 0], expect.anything()],
    ['no visits', (engine) => engine.chooseMove('black', -5), ['genmove', 1, 0, 0], expect.anything()],
    [
      'an analysis',
      (engine) => engine.analyse('white', 2, { seconds: 3, moves: 3 }),
      ['analyze', 2, 2, 3, 3, 5632],
      { visits: 0, moves: [] },
    ],
    [
      'ownership',
      (engine) => engine.ownership(9, 'white'),
      ['ownership', 2, 80, 8, 81],
      { size: 9, values: Array(81).fill(0), winrateBlack: 0.625, scoreLeadBlack: 2.5 },
    ],
    ['the state', (engine) => engine.request(opcodes.debugState), [], 'on the first move'],
  ])('for %s reaches the engine', async (_, ask, call, answer) => {
    const { engine, calls } = await spawn()
    const asked = ask(engine)
    await vi.advanceTimersByTimeAsync(1)
    expect(await asked).toEqual(answer)
    if (call.length > 0) expect(calls).toEqual([call])
  })

  it('fails with what the engine says, and the engine goes on', async () => {
    const { engine } = await spawn({ lastError: 'occupied' })
    await expect(engine.play('black')).rejects.toThrow('原生调用失败(code=7): occupied')
    await expect(engine.request(9)).rejects.toThrow('原生调用失败(code=4): 未知操作码 9')
    expect(await engine.request(opcodes.debugState)).toBe('on the first move')
  })

  it('is answered in its turn', async () => {
    const { engine, calls } = await spawn({ searchMs: 500 })
    const ends = [reasonOf(engine.chooseMove('black', 9)), reasonOf(engine.undo())]
    await vi.advanceTimersByTimeAsync(400)
    expect(ends.map((end) => end())).toEqual(['pending', 'pending'])
    engine.interrupt()
    await vi.advanceTimersByTimeAsync(0)
    expect(ends.map((end) => end())).toEqual(['fulfilled', 'fulfilled'])
    expect(calls.map(([name]) => name)).toEqual(['genmove', 'interrupt', 'undo'])
  })
})

describe('an analysis', () => {
  it('may leave out what it does not know', async () => {
    const analysis = JSON.stringify({
      visits: 9.7,
      moves: [
        { pv: [3, 4, 5], winrateBlack: null },
        { x: 1, y: 2 },
      ],
    })
    const { engine } = await spawn({ analysis })
    const asked = engine.analyse('black', 5)
    await vi.advanceTimersByTimeAsync(1)
    expect(await asked).toEqual({
      visits: 9,
      moves: [
        { points: [undefined], visits: 0 },
        { points: [{ column: 1, row: 2 }], visits: 0 },
      ],
    })
  })

  it.each(['[1]', 'no JSON'])('that is no object fails: %s', async (analysis) => {
    const { engine } = await spawn({ analysis })
    const end = reasonOf(engine.analyse('black', 5))
    await vi.advanceTimersByTimeAsync(1)
    expect(end()).toBe(`KatagoEngineException: 分析结果不是 JSON 对象: ${analysis}`)
  })
})

describe('an engine that is released', () => {
  it('leaves at once, even out of a search', async () => {
    const { engine, worker } = await spawn({ searchMs: 60_000 })
    const search = reasonOf(engine.chooseMove('black', 9))
    await vi.advanceTimersByTimeAsync(10)
    await engine.dispose()
    expect(search()).toBe('fulfilled')
    expect(worker.terminations).toBe(1)
    await expect(engine.undo()).rejects.toThrow('引擎已释放')
    await engine.dispose()
    expect(worker.terminations).toBe(1)
  })

  it('is not waited for when it hangs', async () => {
    const { engine, worker } = await spawn()
    worker.isSilent = true
    const search = reasonOf(engine.chooseMove('black', 9))
    const ended = reasonOf(engine.dispose())
    await vi.advanceTimersByTimeAsync(2000)
    expect([ended(), search()]).toEqual(['fulfilled', 'KatagoEngineException: 引擎已释放'])
    expect(worker.terminations).toBe(1)
  })
})

describe('a worker', () => {
  it('that crashes fails its requests', async () => {
    const { engine, worker } = await spawn({ searchMs: 5000 })
    const ends = [reasonOf(engine.chooseMove('black', 9)), reasonOf(engine.undo())]
    worker.crash('out of memory')
    await vi.advanceTimersByTimeAsync(0)
    expect(ends.map((end) => end())).toEqual(Array(2).fill('KatagoEngineException: 引擎已停止: out of memory'))
    await expect(engine.undo()).rejects.toThrow('引擎已释放')
  })

  it('that falls silent fails its requests within seconds', async () => {
    const { engine, worker } = await spawn({ searchMs: 60_000 })
    const end = reasonOf(engine.chooseMove('black', 9))
    await vi.advanceTimersByTimeAsync(30_000)
    expect(end()).toBe('pending')
    worker.isSilent = true
    await vi.advanceTimersByTimeAsync(7000)
    expect(end()).toBe('KatagoEngineException: 引擎没有响应')
    expect(worker.terminations).toBe(1)
  })
})

describe('a start', () => {
  it.each<[string, StandInEngine, (worker: StandInWorker, leave: AbortController) => void, unknown]>([
    ['is refused', { refusal: 'damaged' }, () => {}, new KatagoEngineException('KatagoEngineException: damaged')],
    [
      'finds no library',
      { startMs: 50 },
      (worker) => worker.crash('404'),
      new KatagoUnavailableException('无法加载原生库: 404'),
    ],
    ['takes too long', { startMs: 60_000 }, () => {}, new KatagoEngineException('引擎启动超时')],
    ['is not wanted any more', { startMs: 50 }, (_, leave) => leave.abort('gone'), 'gone'],
  ])('that %s leaves no worker behind', async (_, behaviour, happen, reason) => {
    const worker = new StandInWorker(standInEngine(behaviour).library)
    const leave = new AbortController()
    const start = spawnEngine(() => worker, weights, leave.signal).catch((error) => error)
    happen(worker, leave)
    await vi.advanceTimersByTimeAsync(20_000)
    expect(await start).toEqual(reason)
    expect(worker.terminations).toBe(1)
  })
})

test('our own engine answers through the same line', async () => {
  vi.useRealTimers()
  const file = new Blob([currentWeights()])
  const engine = await spawnEngine(() => new StandInWorker(realEngine), file)
  await engine.reset(9, 'chinese', 7.5)
  await engine.play('black', { column: 4, row: 4 })
  const { x, y } = await engine.chooseMove('white', 2)
  await expect(engine.play('black', { column: x, row: y })).rejects.toThrow('原生调用失败')
  await engine.undo()
  const { moves } = await engine.analyse('white', 64, { moves: 2 })
  expect(moves).toHaveLength(2)
  const { values } = await engine.ownership(9, 'white')
  expect(values).toHaveLength(81)
  await engine.dispose()
})
