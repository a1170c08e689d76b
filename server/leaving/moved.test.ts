import { expect, test } from 'vitest'
import { ulid } from '#core/ids.ts'
import { cleanUp } from '../housekeeping.ts'
import { getPlayer } from '../players/players.ts'
import { openSession } from '../players/sessions.ts'
import { solutionOf } from '../problems/test-answers.ts'
import { settleRatings } from '../ranks/strength.ts'
import { keepRecord } from '../records/records.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { startGame } from '../rooms/game/seats.ts'
import { beginGame, newSeatedPlayer } from '../testing/players.ts'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { closeAccount } from './deletion.ts'
import { requestTransfer } from './move.ts'

const server = testServer({ housePlayers: false })

interface Somebody {
  readonly id: string
  readonly device: string
  readonly token: string
}

async function signIn(region: Region, { id, device }: Somebody): Promise<Somebody> {
  const client = { address: '127.0.0.1', host: 'localhost', secure: false, type: 'web', label: 'Test', languages: 'en' }
  const { accessToken } = await openSession(region, id, { ...client, deviceId: device }, 'PASSWORD')
  return { id, device, token: accessToken }
}

/** Moves the account and lets a day go by, after which the old region has erased what was left there. */
async function move(from: Region, to: Region, player: Somebody): Promise<Somebody> {
  await requestTransfer(from, await getPlayer(from, player.id), to.id)
  await expect.poll(async () => (await getPlayer(from, player.id)).state).toBe('MOVED')
  await from.database.query(`update players set closed_at = now() - interval '25 hours' where id = $1`, [player.id])
  await to.database.query(`update players set arrived_at = now() - interval '25 hours' where id = $1`, [player.id])
  await cleanUp(from)
  return signIn(to, player)
}

const pages = `query dailyProblemSetV2 { dailyProblemSetV2 { editionId slots { solved } progress { solvedCount } } }
query myInvite { myInvite { code invitedBy { displayName } invites { totalCount } } }
query notifications { notifications { nodes { title createdAt } unreadCount } }
query membership { membership { quotas { resourceCode used } } }
query myTitles { myTitles { items { titleId progress distinctOpponents } season { games opponentsNeeded } } }
query myRating { myRating { goRank rankPoints ratedGames } }`.split('\n')

async function look(region: Region, player: Somebody) {
  // As on the next day, when titles are counted anew.
  await region.database.query('delete from title_progress where player_id = $1', [player.id])
  const answers = []
  for (const page of pages) answers.push((await ask(region, page, {}, player)).data)
  expect(answers).not.toContain(undefined)
  return answers
}

async function playRated(region: Region, winner: Somebody, loser: Somebody) {
  const sides = [winner, loser].map(async ({ id }, index) => ({
    player: await getPlayer(region, id),
    isHouse: false,
    result: 1 - index,
  }))
  const [won, lost] = await Promise.all(sides)
  const id = ulid()
  const setting = { source: 'ROOM', boardSize: 19, rules: 'chinese', komi: 7.5, sgf: '(;SZ[19])' } as const
  const record = {
    ...setting,
    id,
    blackPlayerId: winner.id,
    whitePlayerId: loser.id,
    moveCount: 120,
    playedAt: new Date(),
  }
  await region.database.transaction(async () => {
    await keepRecord(region, record, [winner.id, loser.id])
    await settleRatings(region, [won!, lost!], { recordId: id, reason: 'RESIGN', moveCount: 120 })
  })
}

test('whoever moves away and back finds all as it was, and so do their friends and opponents', async () => {
  const [home, away] = server.regions as readonly [Region, Region]
  const [mia, bo, cy] = [
    await newSeatedPlayer(home, { name: 'Mia' }),
    await newSeatedPlayer(home, { name: 'Bo' }),
    await newSeatedPlayer(home, { name: 'Cy' }),
  ]
  await home.database.query('update players set rated_games = 5')
  await playRated(home, mia, bo)
  await playRated(home, cy, mia)
  await home.database.query(
    `with award as (insert into title_awards (id, player_id, title_id) values ('award', $1, 'T_REGULAR') returning id)
     update players set worn_award = (select id from award) where id = $1`,
    [mia.id],
  )

  const roomId = await beginGame(mia, bo)
  await roomsOf(home).change(roomId, startGame)
  for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
    await [mia, bo][index % 2]!.play(roomId, vertex)
  }
  await bo.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'enough' })
  const share = { recordId: roomId, kind: 'GAME_RECORD', scopes: ['SUMMARY'], idempotencyKey: 'share' }
  const link = (await mia.send('createGameShare', share, '{ shortUrl }')).data.shortUrl.split('/').at(-1)
  const claim = async (player: typeof mia, inviter: typeof mia) => {
    const { code } = (await inviter.ask('query myInvite { myInvite { code } }')).data
    await player.ask('mutation claimInvite($code: String!) { claimInvite(code: $code) { code } }', { code })
  }
  await claim(mia, bo)
  await claim(cy, mia)
  await bo.ask('mutation followUser($userId: ID!) { followUser(userId: $userId) { target { userId } } }', {
    userId: mia.id,
  })

  // Some of today's problems are solved; others, a group of the climb and a game lie open on a device without a network.
  const { editionId } = (await mia.ask('query dailyProblemSetV2 { dailyProblemSetV2 { editionId } }')).data
  const problem = 'problem { problemId revision variantOrdinal }'
  const slots = `query dailyProblemSlotV2($editionId: ID!, $slotNo: Int!) {
    dailyProblemSlotV2(editionId: $editionId, slotNo: $slotNo) { slotNo ${problem} } }`
  const [first, second] = [
    (await mia.ask(slots, { editionId, slotNo: 0 })).data,
    (await mia.ask(slots, { editionId, slotNo: 1 })).data,
  ]
  const solved = ({ slotNo, problem }: typeof first, about: object) => ({
    slotNo,
    problemRevision: problem.revision,
    idempotencyKey: `${JSON.stringify(about)}${slotNo}`,
    durationMs: 9000,
    answerPath: solutionOf(problem.problemId, problem.variantOrdinal),
    ...about,
  })
  await mia.send('completeDailyProblemSlot', solved(first, { editionId }), '{ alreadyCompleted }')
  const climb = await mia.ask(
    `mutation startLadderGroup { startLadderGroup(groupNo: 1) { sessionId group { slots { slotNo ${problem} } } } }`,
  )
  const { sessionId } = climb.data
  const clientSessionId = ulid()
  const coach = { coachSlug: 'atlas', strengthTier: 'ENTRY', humanColor: 'BLACK' }
  const started = { ...coach, clientSessionId, boardSize: 9, handicap: 0, rules: 'chinese' }
  expect((await mia.send('startCoachGame', started, '{ replayed }')).data).toEqual({ replayed: false })

  const mute = `mutation setGameChatMuted($roomId: ID!) { setGameChatMuted(roomId: $roomId, muted: true) { mutedByMe } }`
  for (const player of [mia, bo]) await player.ask(mute, { roomId })

  const [before, friend] = [await look(home, mia), await look(home, bo)]
  const there = await move(home, away, mia)
  expect(await look(away, there)).toEqual(before)
  expect(await look(home, bo)).toEqual(friend)
  const profile = `query publicPlayerProfile($userId: ID!) {
    publicPlayerProfile(userId: $userId) { displayName title { titleId } canFollow } }`
  const seen = (await bo.ask(profile, { userId: mia.id })).data
  expect(seen).toEqual({ displayName: 'Mia', title: { titleId: 'T_REGULAR' }, canFollow: false })
  const intel = 'query opponentIntel($roomId: ID!) { opponentIntel(roomId: $roomId) { predictedWinRate } }'
  expect((await bo.ask(intel, { roomId })).data).toEqual({ predictedWinRate: expect.any(Number) })
  const shown = 'query sharedGame($token: String!) { sharedGame(token: $token) { blackPlayer } }'
  for (const region of [home, away]) expect((await ask(region, shown, { token: link })).code).toBeUndefined()

  // Whoever cheats is not rid of it by moving.
  const report = { roomId, kind: 'REPORT', reason: 'STALLING', idempotencyKey: 'k' }
  for (const _ of ['told', 'told again']) {
    expect((await bo.send('submitOpponentFeedback', report, '{ kind }')).data).toEqual({ kind: 'REPORT' })
  }
  const reports = ({ database }: Region) =>
    database.query('select giver_id, reason from opponent_feedback where player_id = $1', [mia.id])
  expect(await reports(away)).toEqual([{ giver_id: bo.id, reason: 'STALLING' }])

  const send = (name: string, input: object, selection: string) =>
    ask(
      away,
      `mutation ${name}($input: ${name[0]!.toUpperCase()}${name.slice(1)}Input!) { ${name}(input: $input) ${selection} }`,
      { input },
      there,
    )
  const daily = await send('completeDailyProblemSlot', solved(second, { editionId }), '{ progress { solvedCount } }')
  expect(daily.data.progress).toEqual({ solvedCount: 2 })
  const group = climb.data.group.slots[0]
  const climbed = await send('completeLadderProblem', solved(group, { sessionId }), '{ progress { solvedMask } }')
  expect(climbed.data.progress).toEqual({ solvedMask: 1 })
  const end = { clientSessionId, resultCode: 'LOSS', moveCount: 1, hintUsed: 0, undoUsed: 0 }
  const sgf = '(;GM[1]SZ[9]RU[chinese]KM[7.5]RE[W+R];B[ee])'
  const ended = await send('endCoachGame', { ...end, sgf }, '{ gameRecordId }')
  expect(ended.data).toEqual({ gameRecordId: clientSessionId })

  const later = await look(away, there)
  const back = await move(away, home, there)
  expect(await look(home, back)).toEqual(later)
  expect(await look(home, bo)).toEqual(friend)
  expect(await reports(home)).toHaveLength(1)
  const chat = 'query gameChatCapability($roomId: ID!) { gameChatCapability(roomId: $roomId) { mutedByMe } }'
  for (const player of [back, bo]) expect((await ask(home, chat, { roomId }, player)).data).toEqual({ mutedByMe: true })
})

test('games count for titles as before when an opponent has left for good', async () => {
  const { home } = server
  const [ann, old, young] = [await newSeatedPlayer(home), await newSeatedPlayer(home), await newSeatedPlayer(home)]
  await home.database.query('update players set rated_games = 5 where id = $1', [old.id])
  for (const opponent of [old, young]) await playRated(home, ann, opponent)
  const regular = async () => {
    await home.database.query('delete from title_progress where player_id = $1', [ann.id])
    const { items } = (await ann.ask('query myTitles { myTitles { items { titleId progress } } }')).data
    return items[0]
  }
  expect(await regular()).toEqual({ titleId: 'T_REGULAR', progress: 1 })
  for (const { id } of [old, young]) await closeAccount(home, id)
  expect(await regular()).toEqual({ titleId: 'T_REGULAR', progress: 1 })
  await home.database.query(`update players set closed_at = now() - interval '8 days' where state = 'DELETED'`)
  await cleanUp(home)
  expect(await regular()).toEqual({ titleId: 'T_REGULAR', progress: 1 })
})
