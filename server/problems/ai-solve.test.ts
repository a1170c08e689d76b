import { beforeAll, expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { findProblem } from './body.ts'
import { pointOf, turned } from './document.ts'

const server = testServer({ engineThreads: 1 })
let player: Awaited<ReturnType<typeof newPlayer>>
beforeAll(async () => {
  player = await newPlayer(server.home)
})

const analyze = async (problemId: string, ordinal: number, moves: readonly string[], confirmUnlock = false) => {
  const input = {
    problemId,
    problemRevision: findProblem(problemId)!.revision ?? 1,
    variantKey: `${problemId}:${ordinal}`,
    requestId: 'r1',
    moves: moves.map(pointOf).map(({ row, column }) => ({ row, col: column, pass: false })),
    confirmUnlock,
  }
  const { data, code } = await ask(
    server.home,
    `mutation analyzeProblemWithAi($input: AnalyzeProblemWithAiInput!) { analyzeProblemWithAi(input: $input) {
      outcome unlockedToday newlyUnlocked analysesLeft toPlay quota { remaining }
      candidates { order row col visitShare pv { color row col pass } } } }`,
    { input },
    player,
  )
  return data ?? code
}

test.each(['30k-001', '30k-102', '20k-060', '15k-040', '12k-005', '5k-001', '1k-185', '4-6d-077'])(
  'the engine finds what solves %s, however it lies on the board',
  async (id) => {
    player = await newPlayer(server.home)
    const problem = turned(findProblem(id)!, 5)
    const { outcome, candidates } = await analyze(id, 5, [], true)
    expect(outcome).toBe('ANALYZED')
    const right = problem.tree.filter(([, verdict]) => verdict !== '-').map(([move]) => pointOf(move))
    expect(right).toContainEqual({ row: candidates[0].row, column: candidates[0].col })
    expect(candidates[0].pv[0]).toMatchObject({ row: candidates[0].row, col: candidates[0].col })
  },
)

test('a problem is unlocked once a day, then its positions are free', async () => {
  player = await newPlayer(server.home)
  expect(await analyze('12k-001', 0, [])).toMatchObject({ outcome: 'NEEDS_CONFIRM', unlockedToday: false })
  const [move, , reply] = findProblem('12k-001')!.tree[0]!
  const first = await analyze('12k-001', 0, [], true)
  expect(first).toMatchObject({ outcome: 'ANALYZED', newlyUnlocked: true, analysesLeft: 39, quota: { remaining: 4 } })
  const next = await analyze('12k-001', 0, [move, reply!])
  expect(next).toMatchObject({ outcome: 'ANALYZED', newlyUnlocked: false, analysesLeft: 38, quota: { remaining: 4 } })
  expect(await analyze('12k-001', 0, [move, move])).toBe('VALIDATION_FAILED')
  for (const id of ['12k-002', '12k-003', '12k-004', '12k-005']) await analyze(id, 0, [], true)
  expect(await analyze('12k-006', 0, [], true)).toMatchObject({ outcome: 'QUOTA_EXHAUSTED', candidates: [] })
})

test('the engine also looks at a problem whose stones have been caught', async () => {
  player = await newPlayer(server.home)
  const [move] = findProblem('30k-003')!.tree[0]!
  expect(await analyze('30k-003', 0, [move], true)).toMatchObject({ outcome: 'ANALYZED', toPlay: 'white' })
})

test('who asks many times at once gets one answer, and leaves the engines to others', async () => {
  player = await newPlayer(server.home)
  const ends: (() => void)[] = []
  const held = server.home.engines.run('game', () => new Promise<void>((end) => ends.push(end)))
  await expect.poll(() => ends.length).toBe(1)
  const outcomes: string[] = []
  const asked = Array.from({ length: 10 }, async () => outcomes.push((await analyze('12k-001', 0, [], true)).outcome))
  await expect.poll(() => outcomes).toEqual(Array(9).fill('ENGINE_BUSY'))
  // What is not answered does not count, and the one answer counts once.
  const used = async () =>
    (await server.home.database.query('select 1 from resource_uses where player_id = $1', [player.id])).length
  expect(await used()).toBe(0)
  ends[0]!()
  await Promise.all([held, ...asked])
  expect(outcomes.at(-1)).toBe('ANALYZED')
  expect(await used()).toBe(2)
})
