import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import { beforeAll, expect, test, vi } from 'vitest'
import { currentWeights } from '../tools/engine-weights/current.ts'
import { readRecord } from '../tools/engine-weights/records.ts'
import { Engine } from './engine.ts'
import type { Move } from './game.ts'
import { BLACK, columnOf, rowOf, WHITE } from './points.ts'

let engine: Engine
/** What a playout takes: the engine thinks as much on every machine. */
const playoutMs = 0.4
const clock = { now: 0, step: playoutMs }
beforeAll(async () => {
  vi.spyOn(performance, 'now').mockImplementation(() => (clock.now += clock.step))
  engine = await Engine.load(currentWeights(), 1)
})

const LIMITS = { visits: 64, seconds: 0.2 }

/** An engine with the stones of a drawing (X black, O white) on its board. */
function engineWith(drawing: string, { rules = 'chinese', komi = 7 } = {}): Engine {
  const rows = drawing.trim().split('\n')
  engine.reset(rows.length, komi, rules)
  rows.forEach((row, y) => {
    ;[...row.replaceAll(' ', '')].forEach((mark, x) => {
      if (mark === 'X') engine.play(BLACK, x, y)
      if (mark === 'O') engine.play(WHITE, x, y)
    })
  })
  return engine
}

const SIX_IN_ATARI = `
  . . . . . . . . .
  . . . . . . . . .
  . . X X X . . . .
  . X O O O X . . .
  . X O O O X . O .
  . . X X . . . . .
  . . . . . . O . .
  . . X . . . . . .
  . . . . . . . . .`

test.each([
  ['takes stones that matter', BLACK],
  ['saves its own', WHITE],
])('%s', async (_, colour) => {
  const move = await engineWith(SIX_IN_ATARI).chooseMove(colour, LIMITS)
  expect(move).toEqual({ x: 4, y: 5, resign: false })
})

test('plays on with many stones against it, as in every game that has just begun', async () => {
  const engine = engineWith(`
    . . . . . . . . .
    . . . . . . . . .
    . . X . X . X . .
    . . . . . . . . .
    . . X . X . X . .
    . . . . . . . . .
    . . X . X . X . .
    . . . . . . . . .
    . . . . . . . . .`)
  for (let move = 0; move < 3; move++) {
    expect((await engine.chooseMove(WHITE, LIMITS)).resign).toBe(false)
    await engine.chooseMove(BLACK, LIMITS)
  }
})

test('does not run in a ladder that it loses', async () => {
  const engine = engineWith(`
    . . . . . . . . .
    . . X . . . . O .
    . X O X . . . . .
    . X . . . . . . .
    . . . . . . . . .
    . . . . . . . . .
    . . . . . . . . .
    . . . . . . . . .
    . . . . . . . . .`)
  expect(await engine.chooseMove(WHITE, LIMITS)).not.toMatchObject({ x: 2, y: 3 })
})

const SETTLED = `
  . X . X O . O . X
  X X X X O O O O O
  . X . X O . O . .
  X X X X O O O O O
  . X . X X O . O .
  X X X X X O O O O
  . X O . X O . O .
  X X X X X O O O O
  . X . X X O . O .`

test.each(['chinese', 'japanese'])('passes when nothing is left to gain: %s', async (rules) => {
  const engine = engineWith(SETTLED, { rules })
  expect(await engine.chooseMove(BLACK, LIMITS)).toEqual({ x: -1, y: -1, resign: false })
  expect(await engine.chooseMove(WHITE, LIMITS)).toEqual({ x: -1, y: -1, resign: false })
})

test.each([
  { movesBefore: 0, passes: true },
  { movesBefore: 40, passes: false },
])(
  'on 19 lines too it knows whether a game is over: $movesBefore moves before its end',
  async ({ movesBefore, passes }) => {
    const [record] = gunzipSync(readFileSync('engine/fixtures/counted-games.sgf.gz')).toString().split('\n')
    const moves = readRecord(record!).moves.slice(0, -movesBefore || undefined)
    engine.reset(19, 6.5, 'japanese')
    for (const { colour, point } of moves) engine.play(colour, columnOf(point), rowOf(point))
    const colour = BLACK + WHITE - moves.at(-1)!.colour
    const candidates = (await engine.analyse(colour, { visits: 32, seconds: 0 }, 8)).moves
    expect(candidates.findIndex(({ x }) => x < 0) === 0).toBe(passes)
    expect(candidates.some(({ x }) => x < 0)).toBe(true)
    expect((await engine.chooseMove(colour, { visits: 20, seconds: 0 })).x < 0).toBe(passes)
  },
)

test('does not pass for want of time', async () => {
  const { moves } = readRecord(readFileSync('src/core/go/fixtures/records/game-003.sgf', 'utf8'))
  engine.reset(19, 7.5, 'chinese')
  for (const { colour, point } of moves.slice(0, 148)) engine.play(colour, columnOf(point), rowOf(point))
  expect((await engine.chooseMove(BLACK, { visits: 8, seconds: 0.001 })).x).toBeGreaterThanOrEqual(0)
})

test('does not pass when it is interrupted before it has thought', async () => {
  for (let game = 0; game < 60; game++) {
    engine.reset(9, 7.5, 'chinese')
    for (const [colour, x] of [
      [BLACK, 4],
      [WHITE, 2],
      [BLACK, 6],
    ] as const) {
      engine.play(colour, x, 4)
    }
    clock.step = 12 / (2 + (game % 12))
    const choice = engine.chooseMove(WHITE, { visits: 64, seconds: 0 })
    clock.step = playoutMs
    engine.interrupt()
    expect((await choice).x).toBeGreaterThanOrEqual(0)
  }
})

test('plays where the life of a group hangs on it', async () => {
  const engine = engineWith(`
    . . . O X . . . .
    O O O O X . . . .
    O O O O X . . . .
    X X X X X . . . .
    . . . . . . . O .
    . . . . . . . . .
    . . X . . . O . .
    . . . . . . . . .
    . . . . . . . . .`)
  expect(await engine.chooseMove(BLACK, LIMITS)).toMatchObject({ x: 1, y: 0 })
})

test.each([
  [
    'an eye on each side and a liberty that both share',
    '. X . O . O X . X',
    'X X O O O O X X .',
    'O O X X X X X . X',
    4,
  ],
  ['three stones that nobody can take', '. X X X . O X . X', 'O O O O O O X X .', 'X X X X X X X . X', -7],
])('calls no group dead that lives in seki: %s', async (_, first, second, third, lead) => {
  const below = {
    4: `
    . O O O O X . X X
    O . O . O X X . X
    O O . O O X . X .
    . O O . O X X X X
    O . O O O X . X .
    . O . O X X X . X`,
    [-7]: `
    . X . X . X . X .
    X X X X X X X X X
    O O O O O O O O O
    . O . O . O . O .
    O O O O O O O O O
    O . O . O . O . O`,
  }[lead]
  const engine = engineWith(`${first}\n${second}\n${third}${below}`, { komi: 0 })
  const { ownership, scoreLeadBlack } = await engine.estimate(BLACK, { visits: 80, seconds: 8 })
  expect(ownership[1]).toBeGreaterThan(0)
  expect(scoreLeadBlack).toBe(lead)
})

test('tells dead stones and territory, and who leads', async () => {
  const { ownership, scoreLeadBlack, winrateBlack } = await engineWith(SETTLED).estimate(BLACK, LIMITS)
  const at = (x: number, y: number) => ownership[y * 9 + x]!
  expect(at(2, 6)).toBeGreaterThan(0.9)
  expect(at(8, 0)).toBeLessThan(-0.9)
  expect(at(0, 0)).toBeGreaterThan(0.9)
  expect(at(8, 8)).toBeLessThan(-0.9)
  expect(scoreLeadBlack).toBeCloseTo(41 - 40 - 7, 0)
  expect(winrateBlack).toBeLessThan(0.05)
})

test('resigns when it has lost beyond doubt, but not at the first sign of it', async () => {
  const engine = engineWith(`
    . . . . . . . . .
    . X X X X X X X .
    . X . . . . . X .
    . X . X X X . X .
    . X . . . . . X .
    . X X X X X X X .
    . . . . . . . . .
    . X X . X . X X .
    . . X . X . X . .`)
  expect((await engine.chooseMove(WHITE, LIMITS)).resign).toBe(false)
  engine.play(BLACK, 0, 0)
  expect((await engine.chooseMove(WHITE, LIMITS)).resign).toBe(true)
})

test('a review tells a blunder of thirty points from the move of the game', async () => {
  const { moves } = readRecord(readFileSync('src/core/go/fixtures/records/game-003.sgf', 'utf8'))
  engine.reset(19, 7.5, 'chinese')
  const play = ({ colour, point }: Move) => engine.play(colour, columnOf(point), rowOf(point))
  const lossAfter = async (change: () => void) => {
    const before = await engine.analyse(BLACK, { visits: 50, seconds: 0 }, 1)
    change()
    const after = await engine.analyse(WHITE, { visits: 50, seconds: 0 }, 1)
    return { chance: before.winrateBlack - after.winrateBlack, points: before.scoreLeadBlack - after.scoreLeadBlack }
  }
  moves.slice(0, 148).forEach(play)
  const pass = await lossAfter(() => engine.play(BLACK, -1, -1))
  expect(pass.chance).toBeGreaterThan(0.2)
  expect(pass.points).toBeGreaterThan(20)
  engine.undo()
  const real = await lossAfter(() => play(moves[148]!))
  expect(real.chance).toBeLessThan(0.1)
})

test.each([
  { count: 0, x: -1, y: -1 },
  { count: 40, x: -1, y: -1 },
  { count: 80, x: -1, y: -1 },
  { count: 20, x: 9, y: 0 },
  { count: 40, x: 9, y: 0 },
])('a wasted move costs what it is worth, and the answer nothing: $count moves, $x, $y', async ({ count, x, y }) => {
  const { moves } = readRecord(readFileSync('src/core/go/fixtures/records/game-003.sgf', 'utf8'))
  engine.reset(19, 7.5, 'chinese')
  for (const { colour, point } of moves.slice(0, count)) engine.play(colour, columnOf(point), rowOf(point))
  const look = (colour: number) => engine.analyse(colour, { visits: 50, seconds: 0 }, 1)
  const before = await look(BLACK)
  engine.play(BLACK, x, y)
  const after = await look(WHITE)
  expect(before.scoreLeadBlack - after.scoreLeadBlack).toBeGreaterThan(8)
  expect(before.winrateBlack - after.winrateBlack).toBeGreaterThan(0.04)
  engine.play(WHITE, after.moves[0]!.x, after.moves[0]!.y)
  const answered = await look(BLACK)
  expect(answered.scoreLeadBlack - after.scoreLeadBlack).toBeLessThan(4)
})

test('opens in the corners of a large board', async () => {
  engine.reset(19, 7.5, 'chinese')
  const fromEdge = (n: number) => Math.min(n, 18 - n)
  for (let move = 0; move < 4; move++) {
    const { x, y } = await engine.chooseMove(move % 2 === 0 ? BLACK : WHITE, LIMITS)
    const [near, far] = [fromEdge(x), fromEdge(y)].sort()
    expect([2, 3]).toContain(near)
    expect([2, 3, 4, 5]).toContain(far)
  }
})

test.each([13, 19])('beginners too go to the corners first, on %i lines', async (size) => {
  engine.reset(size, 7.5, 'chinese')
  const third = Math.floor(size / 3)
  const corners = new Set<string>()
  for (let move = 0; move < 20; move++) {
    const { x, y } = await engine.chooseMove(move % 2 === 0 ? BLACK : WHITE, { visits: 2, seconds: 0 })
    const isInCorner = [x, y].every((line) => line < third || line >= size - third)
    if (isInCorner) corners.add(`${x < third},${y < third}`)
  }
  expect(corners.size).toBeGreaterThanOrEqual(3)
})

test('on nine lines beginners leave the edge for later', async () => {
  const lines: number[] = []
  for (let game = 0; game < 20; game++) {
    engine.reset(9, 7.5, 'chinese')
    for (const colour of [BLACK, WHITE]) {
      const { x, y } = await engine.chooseMove(colour, { visits: 2, seconds: 0 })
      lines.push(Math.min(x, y, 8 - x, 8 - y))
    }
  }
  expect(Math.min(...lines)).toBeGreaterThanOrEqual(2)
})

test('the same seed gives the same game', async () => {
  const few = { visits: 20, seconds: 0 }
  const play = async () => {
    const engine = await Engine.load(currentWeights(), 5)
    engine.reset(9, 7, 'chinese')
    const moves = []
    for (let move = 0; move < 6; move++) moves.push(await engine.chooseMove(move % 2 === 0 ? BLACK : WHITE, few))
    return moves
  }
  expect(await play()).toEqual(await play())
})
