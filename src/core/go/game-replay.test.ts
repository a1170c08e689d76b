import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { describe, expect, it } from 'vitest'
import expected from './fixtures/digests.json' with { type: 'json' }
import { realGames } from './fixtures/records.ts'
import { readAndReplaySgf, snapshotAt, stonesOfCells } from './game-replay.ts'

describe('position digests', () => {
  it.each([
    ['(;SZ[9])', ['40408a921f6dc3efe589e4db79f818b277149a304c0ef362f893da9773cc967c']],
    [
      '(;SZ[9]RU[ing]HA[2]AB[cc][gg];W[ee];B[])',
      [
        '60793203fb04e7c1540ce847918ce9cec33e34a684a98357f462d54902b6c572',
        'cff74df98def987c0671ad6ac9dceb3f24376af7959cd0e58dec11716ead8f9b',
        '3c2d0623f72ef4a34d1c688c71cc873fd0b77729695e1a6cb7f6b060ad712bf8',
      ],
    ],
    ['(;SZ[13]RU[tt]KM[-3.25])', ['0ac9f1989e4634f8635e23fa2139a3322ae0224c6a4f06e87877e70c40337570']],
    ['(;SZ[13]RU[Japanese]KM[0])', ['1b0af8a6d269029138d59450e578aaee06c0e457514df3ebf0123a9d540081e3']],
  ])('of %s', (sgf, digests) => {
    expect(readAndReplaySgf(sgf).snapshots.map((snapshot) => snapshot.digest)).toEqual(digests)
  })

  it.each(Object.entries(expected))('of a real game, move by move: %s', (name, { moves, captures, digests }) => {
    const game = readAndReplaySgf(realGames.get(name)!)
    const last = snapshotAt(game, 1000)
    expect(last.moveNumber).toBe(moves)
    expect([last.capturesByBlack, last.capturesByWhite]).toEqual(captures)
    const all = game.snapshots.map((snapshot) => snapshot.digest).join('\n')
    expect(bytesToHex(sha256(utf8ToBytes(all)))).toBe(digests)
  })
})

it.each([
  ['(;SZ[9];B[aa];B[bb])', 2, 'Color order does not match to-play'],
  ['(;SZ[9];B[aa];W[cb];B[ab];W[cb])', 4, 'Illegal move at 2,1'],
])('tells which move is illegal: %s', (sgf, moveNumber, message) => {
  expect(() => readAndReplaySgf(sgf)).toThrowError(
    expect.objectContaining({ kind: 'illegalMove', moveNumber, message }),
  )
})

it('clamps the move number that is asked for', () => {
  const game = readAndReplaySgf('(;SZ[9];B[ba])')
  expect(snapshotAt(game, -1).cells.every((cell) => cell === 0)).toBe(true)
  expect(stonesOfCells(snapshotAt(game, 7).cells, 9)).toEqual([{ column: 1, row: 0, color: 'black' }])
})
