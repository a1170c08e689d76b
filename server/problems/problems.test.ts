/*
 * Plays through the problem API as an app would, with a server for the tests and a new player
 * before each of them. Most requests go through send, which signs them with whatever the shared
 * variable player holds at that moment, so a test changes who is asking by assigning to it.
 * Session tests call start for a session, then answer, which opens a position, works out moves
 * from the solution in the reply and submits them. What the server then says of grades, mistakes,
 * attempts and favourites is compared with what was played.
 */
import { beforeEach, expect, test } from 'vitest'
import { problemContentFields } from '#core/problems/move-graph.ts'
import { parseProblem } from '#core/problems/problem.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { findProblem } from './body.ts'

const server = testServer()
let player: Awaited<ReturnType<typeof newPlayer>>
beforeEach(async () => {
  // The rank matters where a request names no difficulty: nextPracticeProblem hands it to
  // problemsFor.
  player = await newPlayer(server.home, { rank: '12k' })
})

/**
 * Reads player when it is called, not when it is defined, so a test that assigns another player or
 * token speaks as that one from then on.
 */
const send = (query: string, variables: Record<string, unknown> = {}) => ask(server.home, query, variables, player)

/**
 * The fresh key comes before the spread input, so two starts with equal input are separate
 * requests, and a test could still pass a key of its own.
 */
const start = (kind: 'Practice' | 'Review', input: Record<string, unknown>) =>
  send(
    `mutation start${kind}SessionV2($input: Start${kind}SessionV2Input!) {
      start${kind}SessionV2(input: $input) { sessionId sessionKind problemCount expiresAtEpochMs } }`,
    { input: { idempotencyKey: crypto.randomUUID(), ...input } },
  )

/**
 * Drops everything of the reply but its data: a refused request comes back as undefined, which the
 * test with a stranger relies on.
 */
const open = async (sessionId: string, positionNo: number) => {
  const { data } = await send(
    `query practiceSessionProblemV2($sessionId: ID!, $positionNo: Int!) {
      practiceSessionProblemV2(sessionId: $sessionId, positionNo: $positionNo) {
        state problem { ${problemContentFields} } } }`,
    { sessionId, positionNo },
  )
  return data
}

type Node = { id: string; edges: { preferred: boolean; toNodeId: string; move: { point: object } }[]; actor?: string }

/** The player's moves on the main line, or a pass, which never helps. */
// biome-ignore lint/suspicious/noExplicitAny: an answer of the server
function movesFor(problem: any, isRight: boolean): object[] {
  // A pass is sent as the whole answer and is judged WRONG_MOVE, while an empty path counts as
  // INCOMPLETE_PATH.
  if (!isRight) return [{ pass: true }]
  const nodes = new Map<string, Node>(problem.content.solution.nodes.map((node: Node) => [node.id, node]))
  const moves: object[] = []
  // Follows the preferred edges from n0 for both sides but keeps the user's points alone, since
  // the answers of the opponent are not part of an answer path. It ends at a node without an
  // actor. A node that has an actor but no preferred edge makes it throw, so a broken solution
  // fails the test loudly.
  for (let node = nodes.get('n0'); node?.actor; ) {
    const edge = node.edges.find(({ preferred }) => preferred)!
    if (node.actor === 'user') moves.push(edge.move.point)
    node = nodes.get(edge.toNodeId)
  }
  return moves
}

/**
 * Opens the position first because the submission must repeat the revision, variant key and hash
 * of the very problem that was shown. The changes are spread last, so a test can spoil a single
 * field, such as variantKey, and leave the rest valid.
 */
const answer = async (sessionId: string, positionNo: number, isRight: boolean, changes = {}) => {
  const { problem } = await open(sessionId, positionNo)
  const { revision: problemRevision, variantKey, payloadHash } = problem
  const input = {
    sessionId,
    positionNo,
    problemRevision,
    variantKey,
    payloadHash,
    idempotencyKey: crypto.randomUUID(),
    durationMs: 4000,
    answerPath: movesFor(problem, isRight),
    ...changes,
  }
  // Sends the same input with the same key however often it is called. The first call happens
  // below, so a test that calls attempt again is repeating a request, not answering anew.
  const attempt = () =>
    send(
      `mutation submitProblemAttemptV2($input: SubmitProblemAttemptV2Input!) {
        submitProblemAttemptV2(input: $input) { outcome wrongReason reviewRemoved } }`,
      { input },
    )
  return { problemId: problem.problemId as string, attempt, ...(await attempt()) }
}

const grades = async () => {
  const { data } = await send('query problemCatalogByLevel { problemCatalogByLevel(pool: GRADE) }')
  return data as { level: string; totalCount: number; solvedCount?: number }[]
}
/**
 * Undefined for a level that is not in the catalogue, and for guests, whose grades carry no
 * solvedCount.
 */
const solvedAt = async (level: string) => (await grades()).find((grade) => grade.level === level)?.solvedCount

const mistakes = async () => {
  const { data } = await send(
    `query reviewProblemsV2($filter: ReviewProblemFilterV2) {
      reviewProblemsV2(filter: $filter, first: 20) { edges { node { problemId wrongCount } } } }`,
  )
  return data.edges.map(({ node }: { node: { problemId: string } }) => node.problemId)
}

test('a session gives problems of its grade, and the server judges what comes back', async () => {
  const { data: session } = await start('Practice', { difficulty: '15k', pool: 'GRADE', count: 5 })
  expect(session).toMatchObject({ sessionKind: 'PRACTICE', problemCount: 5 })

  const right = await answer(session.sessionId, 0, true)
  expect(right.problemId).toMatch(/^15k-/)
  expect(right.data).toEqual({ outcome: 'CORRECT', wrongReason: null, reviewRemoved: false })
  // The repeat must give the first outcome again and must not count twice: solvedAt is still 1
  // further down.
  expect((await right.attempt()).data).toEqual(right.data)
  expect((await open(session.sessionId, 0)).state).toBe('CORRECT')
  const wrong = await answer(session.sessionId, 1, false)
  expect(wrong.data).toEqual({ outcome: 'WRONG', wrongReason: 'WRONG_MOVE', reviewRemoved: false })
  const unfinished = await answer(session.sessionId, 2, true, { answerPath: [] })
  expect(unfinished.data).toMatchObject({ outcome: 'WRONG', wrongReason: 'INCOMPLETE_PATH' })
  // A variant key that does not belong to the opened problem is refused with a code, not judged as
  // a wrong answer.
  const other = await answer(session.sessionId, 3, true, { variantKey: '15k-001:9' })
  expect(other.code).toBe('PROBLEM_PRESENTATION_MISMATCH')

  expect(await solvedAt('15k')).toBe(1)
  const { data: attempts } = await send('query problemAttempts { problemAttempts }')
  // Newest first, so the wrong answer stands before the right one. The comparison is exact:
  // neither the unfinished path nor the refused submission appears as an attempt.
  expect(attempts.map(({ problemId, result }: Record<string, string>) => [problemId, result])).toEqual([
    [wrong.problemId, 'failed'],
    [right.problemId, 'solved'],
  ])
})

test('nobody plays in the session of somebody else', async () => {
  const { data } = await start('Practice', { difficulty: '20k' })
  // The session belongs to the player before, while open now asks as the new one.
  player = await newPlayer(server.home)
  expect(await open(data.sessionId, 0)).toBeUndefined()
})

test('a mistake comes back until it is solved at another time', async () => {
  const { data: practice } = await start('Practice', { difficulty: '20k', count: 3 })
  const failed = await answer(practice.sessionId, 0, false)
  expect(await mistakes()).toEqual([failed.problemId])
  // Solved in the same session, with the answer still in mind.
  expect((await answer(practice.sessionId, 0, true)).data).toMatchObject({ outcome: 'CORRECT', reviewRemoved: false })
  // In reviewAfter a mistake made today stays as it was when it is solved outside a review.
  expect(await mistakes()).toEqual([failed.problemId])

  const { data: review } = await start('Review', {})
  expect(review).toMatchObject({ sessionKind: 'REVIEW', problemCount: 1 })
  expect((await answer(review.sessionId, 0, true)).data).toMatchObject({ outcome: 'CORRECT', reviewRemoved: true })
  // For a mistake made today, reviewAfter moves review_at to the next reset when it is solved in a
  // review. The step stays as it was, so the problem rests for the day and is not yet learnt.
  expect(await mistakes()).toEqual([])
  // With nothing to review a session still starts, with no problems in it, and is not refused.
  expect((await start('Review', {})).data.problemCount).toBe(0)
})

test('new problems come first, then mistakes, then what the player knows', async () => {
  const total = (await grades()).find(({ level }) => level === '1d')!.totalCount
  const { data: first } = await start('Practice', { difficulty: '1d', count: 2 })
  const known = await answer(first.sessionId, 0, true)
  const failed = await answer(first.sessionId, 1, false)
  const { data: rest } = await start('Practice', { difficulty: '1d', count: 50 })
  const seen = new Set<string>()
  for (let position = 0; position < rest.problemCount; position++) {
    seen.add((await open(rest.sessionId, position)).problem.problemId)
  }
  // The set would be smaller than 50 if a problem came twice.
  expect(seen.size).toBe(50)
  expect(seen.has(known.problemId) || seen.has(failed.problemId)).toBe(false)

  // Sized to leave room for exactly one problem already seen. With 200 in the grade, 2 were
  // answered and 50 opened, so 148 are new; 200 - 50 - 1 asks for 149, and the last place must go
  // to the mistake before the known one.
  const { data: last } = await start('Practice', { difficulty: '1d', count: total - 50 - 1 })
  const ids = []
  for (let position = 0; position < last.problemCount; position++) {
    ids.push((await open(last.sessionId, position)).problem.problemId)
  }
  expect(ids).toContain(failed.problemId)
  expect(ids).not.toContain(known.problemId)
})

test('guests get one problem after the other, none twice, and lists know no progress', async () => {
  const { data: guest } = await ask(
    server.home,
    'mutation issueGuestToken($input: IssueGuestTokenInput!) { issueGuestToken(input: $input) { guestToken } }',
    { input: { installId: 'the-tablet-in-the-kitchen' } },
  )
  // Only the token changes, so send goes on working, now as a guest.
  player = { ...player, token: guest.guestToken }
  const seen = new Set<string>()
  for (let count = 0; count < 10; count++) {
    const { data } = await send(
      'mutation nextPracticeProblem($input: PracticeProblemInput!) { nextPracticeProblem(input: $input) }',
      { input: { difficulty: '30k', reviewedOnly: true } },
    )
    // Parsed with the app's own reader, so a document that the app could not read fails here.
    const problem = parseProblem(data.problem)
    expect(problem).toMatchObject({ difficulty: '30k', problemType: 'capture' })
    expect(problem.solutionTree?.children.some((child) => child.preferred)).toBe(true)
    seen.add(problem.id)
  }
  // Ten different ones, because nextPracticeProblem notes each as shown and later calls prefer
  // others.
  expect(seen.size).toBe(10)
  // The field has to be missing altogether, not zero: the catalogue adds progress for players
  // alone.
  expect((await grades())[0]).not.toHaveProperty('solvedCount')
})

test('the ideas of problems can be practised, and tell how well it went', async () => {
  const { data: session } = await start('Practice', { knowledgeTag: 'ladder', count: 5 })
  for (let position = 0; position < 5; position++) {
    const { problem } = await open(session.sessionId, position)
    expect(problem.content.meta.knowledgeTags).toContain('ladder')
    // Position 0 is answered wrongly and the other four rightly, which gives 4 / 5 = 0.8 below.
    // Five attempts are also the fewest for which the catalogue gives an accuracy; with four it
    // would be null.
    await answer(session.sessionId, position, position > 0)
  }
  const { data } = await send(
    `query knowledgePracticeCatalog($appLocale: AppLocale!) { knowledgePracticeCatalog(appLocale: $appLocale) {
       tags { slug name practiceProblemCount recentAttemptCount recentAccuracy } } }`,
    { appLocale: 'JA' },
  )
  const ladder = data.tags.find(({ slug }: { slug: string }) => slug === 'ladder')
  expect(ladder).toMatchObject({ name: 'シチョウ', recentAttemptCount: 5, recentAccuracy: 0.8 })
  const { data: stats } = await send(
    'query reviewProblemStatsV2 { reviewProblemStatsV2 { activeCount totalWrongCount byTag { tagSlug count } } }',
  )
  expect(stats).toMatchObject({ activeCount: 1, totalWrongCount: 1 })
  expect(stats.byTag).toContainEqual({ tagSlug: 'ladder', count: 1 })
})

test('favourites are kept, by whichever name of the problem', async () => {
  const favorite = (name: string, problem: string) =>
    send(`mutation ${name}($problem: ID!) { ${name}(problem: $problem) { ok } }`, { problem })
  // The variant and the plain id mean one problem, so the second call adds no row and the list
  // below has two entries, not three.
  await favorite('addFavorite', '12k-003:5')
  await favorite('addFavorite', '12k-003')
  await favorite('addFavorite', '9k-001')
  const list = async () => (await send('query favoriteProblems { favoriteProblems }')).data
  expect((await list()).map(({ id }: { id: string }) => id)).toEqual(['9k-001', '12k-003'])
  await favorite('removeFavorite', '9k-001')
  expect(await list()).toHaveLength(1)
  expect((await favorite('addFavorite', 'nothing')).code).toBe('PROBLEM_NOT_FOUND')
})

test('a list begins with what is not solved yet', async () => {
  // Asks for 100, the most that a page of this query can hold.
  const list = async () => {
    const { data } = await send('query problems($filter: ProblemFilterInput) { problems(filter: $filter) }', {
      filter: { difficulty: '25k', reviewedOnly: true, page: 0, size: 100 },
    })
    return data.map(({ id }: { id: string }) => id)
  }
  expect((await list())[0]).toBe('25k-001')
  const attempt = { problemIdOrSlug: '25k-001', result: 'solved', moveCount: 1, durationMs: 900 }
  await send(
    'mutation submitProblemAttempt($input: SubmitProblemAttemptInput!) { submitProblemAttempt(input: $input) { ok } }',
    { input: attempt },
  )
  expect((await list())[0]).toBe('25k-002')
})

test('pictures of problems are served under any of their names', async () => {
  const picture = (key: string) =>
    fetch(`http://localhost:${server.home.port}/api/problems/${encodeURIComponent(key)}/thumbnail`)
  const response = await picture('12k-003:5')
  expect(response.headers.get('content-type')).toBe('image/svg+xml')
  const stones = findProblem('12k-003')!
  // Black and white hold two characters for each stone, so half their joint length is the number
  // of circles: 12 characters make 6.
  expect((await response.text()).match(/<circle/g)).toHaveLength((stones.black + stones.white).length / 2)
  expect((await picture('nothing')).status).toBe(404)
})
