import { expect, test } from 'vitest'
import { digestOf } from '#core/digest.ts'
import { readSgf } from '#core/go/sgf-reader.ts'
import { escapeSgfText } from '#core/go/sgf-text.ts'
import { getPlayer } from '../players/players.ts'
import { settleRatings } from '../ranks/strength.ts'
import { keepRecord } from '../records/records.ts'
import { roomsOf } from '../rooms/all.ts'
import { concludeGame } from '../rooms/conclude.ts'
import { startGame } from '../rooms/game/seats.ts'
import { Rooms } from '../rooms/store.ts'
import { watchToken } from '../rooms/watching/watching.ts'
import { beginGame, newSeatedPlayer } from '../testing/players.ts'
import { ask, follow, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { closeAccount } from './deletion.ts'

const server = testServer({ housePlayers: false, watchDelayMs: 100 })

const records = 'query gameRecords { gameRecords { blackPlayer whitePlayer sgf } }'
const analysis = `query gameAnalysisForRecord {
  gameAnalysisForRecord(recordId: "game", spec: REVIEW_FULL_V1) { status result { sourceHash } } }`

test.each([
  ['black', 'the same region'],
  ['white', 'another region'],
])('who played %s and deletes the account leaves no name with an opponent in %s', async (color, where) => {
  const { home } = server
  const abroad = where === 'another region' ? server.regions[1]! : home
  const [ann, ben] = [await newPlayer(home, { name: 'PW[A] \\' }), await newPlayer(abroad, { name: 'PB[Ben]' })]
  const [black, white] = color === 'black' ? [ann, ben] : [ben, ann]
  const names = { [ann.id]: 'PW[A] \\', [ben.id]: 'PB[Ben]' }
  const [blackPlayer, whitePlayer] = [names[black.id]!, names[white.id]!]
  const sgf = `(;GM[1]SZ[9]PB[${escapeSgfText(blackPlayer)}]BR[5k]PW[${escapeSgfText(whitePlayer)}]C[PW[A\\] PB[A\\]];B[ee])`
  const record = {
    ...{
      id: 'game',
      source: 'ROOM' as const,
      boardSize: 9,
      rules: 'chinese',
      komi: 7,
      moveCount: 1,
      sgf,
      playedAt: new Date(),
    },
    ...{ blackPlayer, blackPlayerId: black.id, whitePlayer, whitePlayerId: white.id },
  }
  await home.database.transaction(async () => {
    await keepRecord(home, record, [ann.id])
    await keepRecord(abroad, record, [ben.id])
    await settleRatings(
      home,
      [
        { player: await getPlayer(home, ann.id), isHouse: false, result: 1 },
        { player: await getPlayer(abroad, ben.id), isHouse: false, result: 0, home: abroad },
      ],
      { recordId: 'game', reason: 'RESIGN', margin: 0, moveCount: 1 },
    )
  })
  await abroad.database.query(
    `insert into game_analyses (id, player_id, record_id, spec, source_hash, status, result)
     values ($1, $1, 'game', 'REVIEW_FULL_V1', $2, 'SUCCEEDED', $3)`,
    [ben.id, digestOf(sgf), JSON.stringify({ sourceHash: digestOf(sgf) })],
  )

  await closeAccount(home, ann.id)
  const [game] = (await ask(abroad, records, {}, ben)).data
  expect(game).toMatchObject({
    blackPlayer: black === ben ? blackPlayer : null,
    whitePlayer: white === ben ? whitePlayer : null,
  })
  // All else in the record stays, word for word.
  const name = `${color === 'black' ? 'PB' : 'PW'}[${escapeSgfText('PW[A] \\')}]`
  expect(game.sgf).toBe(sgf.replace(name, ''))
  expect(readSgf(game.sgf).moves).toHaveLength(1)
  expect((await ask(abroad, analysis, {}, ben)).data).toEqual({
    status: 'SUCCEEDED',
    result: { sourceHash: digestOf(game.sgf) },
  })
  const changes = await abroad.database.query<{ game: object }>(
    `select game from rating_changes where player_id = $1 and kind = 'GAME'`,
    [ben.id],
  )
  expect(changes).toEqual([{ game: expect.objectContaining({ opponentUserId: ann.id }) }])
  expect(changes[0]!.game).not.toHaveProperty('opponentDisplayName')
})

const share = 'mutation createGameShare($input: CreateGameShareInput!) { createGameShare(input: $input) { shortUrl } }'
const shared = 'query sharedGame($token: String!) { sharedGame(token: $token) { blackPlayer } }'
const watched = `query spectateGame($roomId: ID!, $token: String!) {
  spectateGame(roomId: $roomId, token: $token) { session { seats { displayName } } } }`
const news = `subscription RoomChannel($roomId: ID!, $after: Long) {
  roomChannel(roomId: $roomId, afterSequence: $after) { sequence snapshot { moves { vertex } seats { displayName } } } }`
const rematch = 'query rematchState($roomId: ID!) { rematchState(roomId: $roomId) { available reasonCode } }'

test.each(['', ', though they have moved since'])(
  'everybody who looks at a finished game sees the name go with the player%s',
  async (moved) => {
    const { home } = server
    const name = '"Ann" \\'
    const [ann, ben] = [await newSeatedPlayer(home, { name }), await newSeatedPlayer(home, { name: 'Ben' })]
    const roomId = await beginGame(ann, ben)
    await roomsOf(home).change(roomId, startGame)
    for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
      await [ann, ben][index % 2]!.play(roomId, vertex)
    }
    await ben.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'enough' })
    const input = { recordId: roomId, kind: 'GAME_RECORD', scopes: ['SUMMARY'], idempotencyKey: 'share' }
    const link = { token: (await ann.ask(share, { input })).data.shortUrl.split('/').at(-1) }
    expect((await ask(home, shared, link)).data).toEqual({ blackPlayer: name })
    expect((await ben.ask(rematch, { roomId })).data.available).toBe(true)

    const otherProcess = new Rooms(home, concludeGame)
    const { sequence } = await otherProcess.get(roomId)
    const channel = await follow(home, news, { roomId, after: sequence }, ben)
    const watch = async () =>
      (await ben.ask(watched, { roomId, token: watchToken(home, roomId) })).data.session.seats as unknown
    expect(await watch()).toEqual([{ displayName: name }, { displayName: 'Ben' }])
    if (moved) await home.database.query('delete from room_seats where player_id = $1', [ann.id])

    await closeAccount(home, ann.id)
    const seats = [{ displayName: null }, { displayName: 'Ben' }]
    const moves = { length: 11 }
    expect(await channel.next()).toMatchObject({ sequence: sequence + 1, snapshot: { moves, seats } })
    channel.close()
    expect(await ben.session(roomId)).toMatchObject({
      status: 'FINISHED',
      lastEventSequence: sequence + 1,
      moves,
      seats,
    })
    expect((await otherProcess.get(roomId)).seats.map((seat) => seat.name)).toEqual([null, 'Ben'])
    await expect.poll(watch).toEqual(seats)
    expect((await ask(home, shared, link)).code).toBe('GAME_SHARE_NOT_FOUND')
    expect((await ben.ask(rematch, { roomId })).data).toEqual({ available: false, reasonCode: 'OPPONENT_AWAY' })
  },
)
