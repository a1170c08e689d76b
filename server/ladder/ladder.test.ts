import { beforeEach, expect, test } from 'vitest'
import { problemContentFields } from '#core/problems/move-graph.ts'
import { findProblem, gradeOfId, grades } from '../problems/body.ts'
import { handedOut } from '../problems/document.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { currentRelease } from './release.ts'

const server = testServer()
let player: Awaited<ReturnType<typeof newPlayer>>
beforeEach(async () => {
  player = await newPlayer(server.home)
})

const send = (query: string, variables: Record<string, unknown> = {}, by = player) =>
  ask(server.home, query, variables, by)

interface Slot {
  readonly slotNo: number
  readonly problem: {
    problemId: string
    revision: number
    variantOrdinal: number
    variantKey: string
    payloadHash: string
  }
}

const start = async (groupNo: number, by = player) => {
  const { data, code } = await send(
    `mutation startLadderGroup($groupNo: Int!) { startLadderGroup(groupNo: $groupNo) {
      sessionId playPreferences { advanceMode countdownSeconds } hintQuota { mode limit used remaining }
      group { totalGroups groupNo requiredMask progress { solvedMask passed version }
        slots { slotNo problem { ${problemContentFields} } } } } }`,
    { groupNo },
    by,
  )
  return data ?? code
}

function solutionOf({ problem }: Slot) {
  const { solutionTree } = handedOut(findProblem(problem.problemId)!, problem.variantOrdinal)
  const path = []
  for (let node = solutionTree.children.find(({ preferred }) => preferred); node; ) {
    path.push({ row: node.move!.row, col: node.move!.column, pass: false })
    node = node.children[0]?.children.find(({ preferred }) => preferred)
  }
  return path
}

const complete = async (sessionId: string, slot: Slot, changes = {}, by = player) => {
  const { slotNo, problem } = slot
  const answerPath = solutionOf(slot)
  const idempotencyKey = `${sessionId}-${slotNo}`
  const input = { sessionId, slotNo, problemRevision: problem.revision, idempotencyKey, durationMs: 1, answerPath }
  const { data, code } = await send(
    `mutation completeLadderProblem($input: CompleteLadderProblemInput!) { completeLadderProblem(input: $input) {
      groupNo groupJustPassed highestPassed currentGroup progress { solvedMask passed version } } }`,
    { input: { ...input, ...changes } },
    by,
  )
  return data ?? code
}

const pass = async (groupNo: number, by = player) => {
  const { sessionId, group } = await start(groupNo, by)
  let last: { groupJustPassed: boolean; currentGroup: number } | undefined
  for (const slot of group.slots) last = await complete(sessionId, slot, {}, by)
  return last!
}

test('the published ladder rises through all grades, and asks nothing twice', () => {
  const { groups } = currentRelease()
  expect(groups.length).toBeGreaterThanOrEqual(60)
  const ids = groups.flat()
  expect(new Set(ids).size).toBe(ids.length)
  expect(ids.filter((id) => !findProblem(id))).toEqual([])
  const steps = ids.map((id) => grades.indexOf(gradeOfId(id)))
  expect(steps).toEqual([...steps].sort((a, b) => a - b))
  expect(Math.max(...groups.map(({ length }) => length))).toBeLessThanOrEqual(31)
})

test('a group opens when the one before it is passed', async () => {
  expect(await start(2)).toBe('LADDER_GROUP_LOCKED')
  const { sessionId, group, playPreferences } = await start(1)
  expect(playPreferences).toEqual({ advanceMode: 'AUTO_COUNTDOWN', countdownSeconds: 3 })
  expect(group).toMatchObject({ groupNo: 1, requiredMask: 31, progress: { solvedMask: 0, passed: false } })
  expect(await complete(sessionId, group.slots[0], { answerPath: [{ pass: true }] })).toBe('LADDER_PROBLEM_NOT_SOLVED')
  const changed = await complete(sessionId, group.slots[0], { problemRevision: 2 })
  expect(changed).toBe('LADDER_PROBLEM_REVISION_MISMATCH')

  const first = await complete(sessionId, group.slots[3])
  expect(first).toMatchObject({ groupJustPassed: false, currentGroup: 1, progress: { solvedMask: 8, version: 1 } })
  expect(await complete(sessionId, group.slots[3])).toEqual(first)
  expect(await pass(1)).toMatchObject({ groupJustPassed: true, highestPassed: 1, currentGroup: 2 })
  expect((await start(2)).group.groupNo).toBe(2)

  const { data } = await send(
    `query ladderOverviewV2 { ladderOverviewV2(before: 4, after: 15) {
      totalGroups highestPassed currentGroup lastPlayedGroup nearbyGroups { groupNo passed unlocked } } }`,
  )
  expect(data).toMatchObject({ highestPassed: 1, currentGroup: 2, lastPlayedGroup: 2 })
  expect(data.nearbyGroups).toHaveLength(17)
  expect(data.nearbyGroups.slice(0, 3)).toEqual([
    { groupNo: 1, passed: true, unlocked: true },
    { groupNo: 2, passed: false, unlocked: true },
    { groupNo: 3, passed: false, unlocked: false },
  ])
})

test('hints are counted by the problem', async () => {
  const { sessionId, group, hintQuota } = await start(1)
  expect(hintQuota).toEqual({ mode: 'LIMITED', limit: 10, used: 0, remaining: 10 })
  const hint = async (slotNo: number, session = sessionId) => {
    const { data } = await send(
      `mutation requestLadderHint($input: RequestLadderHintInput!) { requestLadderHint(input: $input) {
        granted alreadyGranted quota { remaining } } }`,
      { input: { sessionId: session, slotNo, problemRevision: 1 } },
    )
    return data
  }
  expect(await hint(0)).toEqual({ granted: true, alreadyGranted: false, quota: { remaining: 9 } })
  expect(await hint(0)).toEqual({ granted: true, alreadyGranted: true, quota: { remaining: 9 } })
  for (const { slotNo } of group.slots.slice(1)) await hint(slotNo)
  const { sessionId: second } = await start(1)
  for (const { slotNo } of group.slots) await hint(slotNo, second)
  const { sessionId: third } = await start(1)
  expect(await hint(0, third)).toEqual({ granted: false, alreadyGranted: false, quota: { remaining: 0 } })
})

test('who climbs farther stands higher, and among equals who was there first', async () => {
  const fields =
    'rank participantKey displayName highestPassed currentGroup currentGroupSolvedCount currentGroupProblemCount'
  const [ann, ben, cho] = [
    await newPlayer(server.home, { name: 'Ann' }),
    await newPlayer(server.home, { name: 'Ben' }),
    await newPlayer(server.home, { name: 'Cho' }),
  ]
  await pass(1, ben)
  await pass(1, ann)
  await pass(1, cho)
  await pass(2, cho)
  const { sessionId, group } = await start(3, cho)
  await complete(sessionId, group.slots[0], {}, cho)
  const { data: mine } = await send(`query myLadderRankV2 { myLadderRankV2 { ${fields} } }`, {}, cho)
  expect(mine).toMatchObject({ displayName: 'Cho', highestPassed: 2, currentGroup: 3, currentGroupSolvedCount: 1 })
  expect((await send(`query myLadderRankV2 { myLadderRankV2 { ${fields} } }`)).data).toBeNull()

  const names: string[] = []
  for (let after: string | null = null, more = true; more; ) {
    const { data } = await send(
      `query ladderLeaderboardV2($after: String) { ladderLeaderboardV2(first: 2, after: $after) {
        edges { node { ${fields} } } pageInfo { hasNextPage endCursor } } }`,
      { after },
    )
    names.push(...data.edges.map(({ node }: { node: { displayName: string } }) => node.displayName))
    after = data.pageInfo.endCursor
    more = data.pageInfo.hasNextPage
  }
  expect(names.filter((name) => name !== 'Ken')).toEqual(['Cho', 'Ben', 'Ann'])
  const odd = '{ ladderLeaderboardV2(first: 1, after: "1e999") { edges { cursor } } }'
  expect((await send(`query ladderLeaderboardV2 ${odd}`)).data.edges).toHaveLength(1)

  const rankOfAnn = async () => (await send('query myLadderRankV2 { myLadderRankV2 { rank } }', {}, ann)).data.rank
  const before = await rankOfAnn()
  await server.home.database.query(`update players set state = 'DELETED' where id = $1`, [cho.id])
  expect(await rankOfAnn()).toBe(before - 1)
})

test('staff can take a problem off the ladder; who has solved the rest of its group has passed it', async () => {
  const { sessionId, group } = await start(1)
  const [broken, ...others] = group.slots as Slot[]
  for (const slot of others) await complete(sessionId, slot)
  const input = { sessionId, slotNo: broken!.slotNo, problemRevision: 1 }
  const withdraw = (reason = 'Incorrect answer') =>
    send(
      `mutation offlineCurrentLadderProblem($input: OfflineCurrentLadderProblemInput!) {
        offlineCurrentLadderProblem(input: $input) { problemId disabledSlotCount autoPassedProgressCount } }`,
      { input: { ...input, reason, idempotencyKey: `offline_${reason}` } },
    )
  expect((await withdraw()).code).toBe('INTERNAL_CAPABILITY_REQUIRED')
  await server.home.database.query('update players set internal_capabilities = $2 where id = $1', [
    player.id,
    ['LADDER_PROBLEM_OFFLINE'],
  ])
  const preview = await send(
    `query previewCurrentLadderProblemOffline($input: LadderProblemOfflineTargetInput!) {
      previewCurrentLadderProblemOffline(input: $input) { problemId canOffline wouldEmptyServingGroup } }`,
    { input },
  )
  const { problemId } = broken!.problem
  expect(preview.data).toEqual({ problemId, canOffline: true, wouldEmptyServingGroup: false })
  expect((await withdraw(' ')).code).toBe('VALIDATION_FAILED')
  const { data } = await withdraw()
  expect(data).toMatchObject({ problemId, disabledSlotCount: 1 })
  expect(data.autoPassedProgressCount).toBeGreaterThanOrEqual(1)
  expect((await withdraw('again')).code).toBe('PROBLEM_ALREADY_OFFLINE')
  expect((await start(2)).group.groupNo).toBe(2)
  expect((await start(1)).group).toMatchObject({ requiredMask: 30, progress: { passed: true } })
})

test('a failed ladder problem lands among the mistakes', async () => {
  const { sessionId, group } = await start(1)
  const { slotNo, problem } = group.slots.at(-1) as Slot
  const { data } = await send(
    `mutation submitSourceWrongProblem($input: SubmitSourceWrongProblemInput!) {
      submitSourceWrongProblem(input: $input) { alreadyProcessed outcome } }`,
    {
      input: {
        source: 'LADDER',
        referenceId: sessionId,
        slotNo,
        problemRevision: problem.revision,
        variantKey: problem.variantKey,
        payloadHash: problem.payloadHash,
        idempotencyKey: 'k',
        durationMs: 1,
        answerPath: [{ pass: true }],
      },
    },
  )
  expect(data).toEqual({ alreadyProcessed: false, outcome: 'WRONG' })
  const mistakes = await send('query reviewProblemStatsV2 { reviewProblemStatsV2 { activeCount } }')
  expect(mistakes.data.activeCount).toBe(1)
})
