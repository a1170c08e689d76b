import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { OvertakenRecord, TeachingJournal } from './teaching-journal.ts'
import {
  gameOf,
  readTeachingRecord,
  type TeachingRecord,
  teachingPositionKey,
  writeTeachingRecord,
} from './teaching-record.ts'
import { hintMoveNumbers, withEndReport, writeTeachingSgf } from './teaching-report.ts'
import { movesOf, testRecord } from './test-game.ts'

const scope = 'user:mei'

/** Changes what a file holds, and makes it look whole again. */
function forge(record: TeachingRecord, changes: JsonMap): string {
  const payload = JSON.stringify({ ...JSON.parse(JSON.parse(writeTeachingRecord(record)).payload), ...changes })
  return JSON.stringify({ payload, sha256: bytesToHex(sha256(utf8ToBytes(payload))) })
}

test('a game is read as it was written', () => {
  const position = teachingPositionKey(testRecord().settings, movesOf('ee'))
  const record = testRecord({
    moves: movesOf('ee cc -- gg'),
    resignedBy: 'black',
    hints: 1,
    hintPositions: [position],
    hintedPositions: [teachingPositionKey(testRecord().settings, movesOf('ee cc --'))],
    remindedGroups: ['4,4'],
    featureEvents: [{ event: 'userMove', revision: 1 }],
    pacer: {
      ...testRecord().pacer,
      spoken: 2,
      lastByCode: { cut: new Date(1_700_000_000_000) },
      lastGroupMove: { 'cut@1,1': 4 },
    },
    pendingHintId: '01JD0000000000000000000000',
    endVariables: { input: { resultCode: 'ABORTED' } },
  })
  const read = readTeachingRecord(writeTeachingRecord(record), scope)
  expect(JSON.parse(JSON.stringify(read))).toEqual(JSON.parse(JSON.stringify(record)))
})

test.each<[string, JsonMap]>([
  ['Invalid teaching record identity', { scope: 'user:ken' }],
  ['Invalid teaching record identity', { id: 'iiiiiiiiiiiiiiiiiiiiiiiiii' }],
  ['Invalid teaching record identity', { schema: 3 }],
  ['Invalid teaching configuration', { color: 'random' }],
  ['Invalid teaching configuration', { color: 'white', handicap: 2 }],
  ['Invalid teaching configuration', { handicap: 10 }],
  ['Invalid teaching engine profile', { grade: { id: 'x', weight: '../x', elo: 1, visits: 8 } }],
  ['Invalid teaching engine profile', { grade: { id: 'x', weight: 'x', elo: 1, visits: 1 } }],
  ['Invalid coach identity', { coach: 'A Stranger' }],
  ['Invalid teaching counter', { undos: -1 }],
  ['Invalid pacer', { pacer: { spoken: -1 } }],
  ['Invalid hint position', { hintPositions: ['A'.repeat(64)] }],
  [
    'Invalid teaching move',
    {
      moves: [
        ['black', 4, 4, false],
        ['white', 4, 4, false],
      ],
    },
  ],
  ['Invalid teaching game turn', { moves: [['white', 4, 4, false]] }],
])('%s: %j', (message, changes) => {
  expect(() => readTeachingRecord(forge(testRecord(), changes), scope)).toThrow(
    message.replace('teaching move', 'teaching game move'),
  )
})

test('a file of the first form counts its hints, but of no move it is known that one had shown it', () => {
  const old = { schema: 1, reminderCount: 3, hints: 2, hintPositions: undefined, hintMode: undefined, pacer: undefined }
  const record = readTeachingRecord(forge(testRecord({ moves: movesOf('ee cc gg') }), old), scope)
  expect(record).toMatchObject({ pacer: { spoken: 3 }, hintMode: 'NONE', untrackedHints: 2, endDelivered: false })
  expect([...hintMoveNumbers(record)]).toEqual([])
})

test('a journal lists the games of one player, newest first, and leaves out what was cut or changed', async () => {
  const files = memoryFiles()
  const journal = new TeachingJournal(files)
  const [older, newer] = ['01JD0000000000000000000001', '01JD0000000000000000000002'].map((id) => testRecord({ id }))
  await journal.commitTeachingRecord(newer!)
  await journal.commitTeachingRecord(older!)
  await journal.commitTeachingRecord(testRecord({ scope: 'user:ken' }))
  const ids = async () => (await journal.listTeachingRecords(scope)).records.map(({ id }) => id)
  expect(await ids()).toEqual([newer!.id, older!.id])

  const folder = `support/coach_play/${bytesToHex(sha256(utf8ToBytes(scope)))}`
  const path = `${folder}/${newer!.id}.journal`
  await files.write(path, (await files.readText(path))!.replace('beginner', 'advanced'))
  await files.write(`${folder}/huge.journal`, new Uint8Array(2 ** 21 + 1))
  await files.write(`${folder}/notes.txt`, 'Not a game')
  expect(await journal.listTeachingRecords(scope)).toMatchObject({ records: [{ id: older!.id }], skipped: 2 })
  await expect(journal.commitTeachingRecord(testRecord({ id: 'short' }))).rejects.toThrow('Invalid record ID')
})

test('moves made in another window are not written over', async () => {
  const files = memoryFiles()
  const [here, there] = [new TeachingJournal(files), new TeachingJournal(files)]
  const record = testRecord({ revision: 2 })
  await here.commitTeachingRecord(record)
  await there.commitTeachingRecord({ ...record, moves: movesOf('ee cc'), revision: 4 })
  await expect(here.commitTeachingRecord({ ...record, moves: movesOf('gg'), revision: 3 })).rejects.toThrow(
    OvertakenRecord,
  )
  expect((await here.findTeachingRecord(scope, record.id))?.moves).toHaveLength(2)
})

test('a game is told as SGF, with its handicap and who gave up', () => {
  const settings = { size: 9, handicap: 2, rules: 'ing', komi: 8 } as const
  const turned = movesOf('ee').map(({ point }) => ({ color: 'white' as const, point }))
  expect(writeTeachingSgf(testRecord({ settings, moves: turned }))).toBe(
    '(;GM[1]FF[4]CA[UTF-8]SZ[9]RU[stone-scoring]KM[8.0]HA[2]AB[cc][gc]PL[W]C[Teaching game; hints=0; undos=0];W[ee])',
  )
  const given = testRecord({ moves: movesOf('ee cc gc cg gg ce ed ef fe de hh'), resignedBy: 'white' })
  expect(writeTeachingSgf(given)).toContain('KM[7.5]RE[B+R]C[')
})

test('only a game that the server granted is reported, and once', () => {
  const ended = testRecord({ moves: movesOf('-- --') })
  const reported = withEndReport(ended, gameOf(ended))
  expect(reported.endVariables).toEqual({
    input: { clientSessionId: ended.id, resultCode: 'ABORTED', moveCount: 2, hintUsed: 0, undoUsed: 0 },
  })
  expect(withEndReport(reported, gameOf(ended))).toBe(reported)
  const own = { ...ended, sessionKey: undefined }
  expect(withEndReport(own, gameOf(own))).toBe(own)
})
