import { expect, test } from 'vitest'
import { housePlayers } from '#core/house-players.ts'
import { ranks } from '#core/rating/ranks.ts'
import { keepRecord } from '../records/records.ts'
import { roomsOf } from '../rooms/all.ts'
import { abort } from '../rooms/game/finish.ts'
import { newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { rangeOf } from './assessment-range.ts'

const server = testServer({ engineThreads: 1 })

const at = (rank: string) => housePlayers.find((player) => player.rank === rank)!

test('a lost game closes the way up until it is made good, and what counts tells a range', async () => {
  const { home } = server
  const ann = await newSeatedPlayer(home)
  let keys = 0
  const start = (rank: string, key = `key-${++keys}`) =>
    ann.send(
      'startAiRankAssessmentChallenge',
      { opponentId: at(rank).id, idempotencyKey: key },
      '{ game { roomId boardSize } idempotentReplay opponent { outcomeState } }',
    )
  /** Ends the game that runs, as if it had been played out. */
  const end = async (roomId: string, rank: string, outcome?: 'WIN' | 'LOSS') => {
    await roomsOf(home).change(roomId, (room, now) => abort(room, 'CLOCK_TIMEOUT', now))
    if (!outcome) return
    const [black, white] = outcome === 'WIN' ? [ann.id, at(rank).id] : [at(rank).id, ann.id]
    const game = {
      boardSize: 9,
      rules: 'chinese',
      komi: 7.5,
      result: 'B+R',
      moveCount: 50,
      sgf: '',
      playedAt: new Date(),
    }
    await keepRecord(home, { ...game, id: roomId, source: 'ROOM', blackPlayerId: black, whitePlayerId: white }, [
      ann.id,
    ])
  }
  const catalog = async () =>
    (
      await ann.ask(`query aiRankAssessmentCatalog { aiRankAssessmentCatalog { completedCount evidenceOpponentCount
        opponents { rank outcomeState availabilityState retryState { retryAvailable promotionAvailable } }
        result { minRank maxRank sampleSufficient } } }`)
    ).data
  const stateOf = async (rank: string) => {
    const { opponents } = await catalog()
    const { outcomeState, availabilityState, retryState } = opponents.find((one: { rank: string }) => one.rank === rank)
    return [outcomeState, availabilityState, retryState.retryAvailable, retryState.promotionAvailable].join(' ')
  }

  const first = await start('28k', 'same')
  expect(first.data.opponent.outcomeState).toBe('IN_PROGRESS')
  // As if the server had died before it could note that the player sat down.
  await home.database.query('update assessment_challenges set is_begun = false')
  expect((await start('28k', 'same')).data).toEqual({ ...first.data, idempotentReplay: true })
  await end(first.data.game.roomId, '28k', 'WIN')
  expect((await catalog()).result).toEqual({ minRank: '28k', maxRank: null, sampleSufficient: false })

  await end((await start('25k')).data.game.roomId, '25k', 'LOSS')
  expect(await stateOf('25k')).toBe('FAILED OPEN true false')
  expect(await stateOf('24k')).toBe('UNTRIED LOCKED false false')
  expect((await start('24k')).code).toBe('CHALLENGE_NOT_AVAILABLE')

  await end((await start('26k')).data.game.roomId, '26k', 'WIN')
  expect(await stateOf('25k')).toBe('FAILED OPEN true true')
  await end((await start('25k')).data.game.roomId, '25k', 'WIN')
  expect(await stateOf('24k')).toBe('UNTRIED OPEN false false')

  await end((await start('24k')).data.game.roomId, '24k')
  expect(await stateOf('24k')).toBe('UNTRIED OPEN false false')
  expect(await catalog()).toMatchObject({ completedCount: 3, evidenceOpponentCount: 3, result: { minRank: '25k' } })

  const { data: history } = await ann.ask(
    'query aiRankAssessmentChallenges { aiRankAssessmentChallenges(first: 20) { nodes { status result counted opportunitySource } } }',
  )
  expect(history.nodes.map((node: object) => Object.values(node).join(' '))).toEqual([
    'FINISHED  false FIRST',
    'FINISHED WIN true PROMOTION',
    'FINISHED WIN true FIRST',
    'FINISHED LOSS true FIRST',
    'FINISHED WIN true FIRST',
  ])

  // What has been won stays won.
  await end((await start('27k')).data.game.roomId, '27k', 'LOSS')
  expect([await stateOf('26k'), await stateOf('24k')]).toEqual([
    'PASSED OPEN false false',
    'UNTRIED LOCKED false false',
  ])
})

test.each([
  ['beat 15k and 13k, lost to 11k and 9k', [15, 13], [11, 9], '14k', '10k'],
  ['only won', [20, 18], [], '18k', undefined],
  ['only lost', [], [8, 5], undefined, '8k'],
])('who %s looks about so strong', (_, beaten, lostTo, weakest, strongest) => {
  const games = (kyus: readonly number[], result: number) =>
    kyus.map((kyu) => ({ rank: ranks.indexOf(`${kyu}k`), result }))
  expect(rangeOf([...games(beaten, 1), ...games(lostTo, 0)])).toMatchObject({ minRank: weakest, maxRank: strongest })
})
