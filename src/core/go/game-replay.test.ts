import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { describe, expect, it } from 'vitest'
import expected from './fixtures/digests.json' with { type: 'json' }
import { realGames } from './fixtures/records.ts'
import { stonesLost } from './game-position.ts'
import { digestAt, type ReplayedGame, readAndReplaySgf } from './game-replay.ts'

const digestsOf = (game: ReplayedGame) => game.positions.map((_, moveNumber) => digestAt(game, moveNumber))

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
    expect(digestsOf(readAndReplaySgf(sgf))).toEqual(digests)
  })

  it.each(Object.entries(expected))('of a real game, move by move: %s', (name, { moves, captures, digests }) => {
    const game = readAndReplaySgf(realGames.get(name)!)
    const played = game.positions.at(-1)!.moves
    expect(played).toHaveLength(moves)
    expect([stonesLost(played, 'white'), stonesLost(played, 'black')]).toEqual(captures)
    expect(bytesToHex(sha256(utf8ToBytes(digestsOf(game).join('\n'))))).toBe(digests)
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
