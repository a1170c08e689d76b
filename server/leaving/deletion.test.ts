import { expect, test } from 'vitest'
import { digestOf } from '#core/digest.ts'
import { readSgf } from '#core/go/sgf-reader.ts'
import { escapeSgfText } from '#core/go/sgf-text.ts'
import { getPlayer } from '../players/players.ts'
import { settleRatings } from '../ranks/strength.ts'
import { keepRecord } from '../records/records.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { closeAccount } from './deletion.ts'

const server = testServer()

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
