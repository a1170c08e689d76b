import { beforeEach, expect, test, vi } from 'vitest'
import { parseKeptGame, toneFor } from './kept-game.ts'

const reported = vi.fn()
beforeEach(() => {
  reported.mockClear()
  vi.stubGlobal('reportError', reported)
})

test('a game is read as the backend keeps it', () => {
  const read = parseKeptGame({
    boardSize: 19.0,
    presentationKind: 'ai_rank_assessment',
    createdAt: '2027-01-01T10:00:00Z',
  })
  expect(read).toMatchObject({ id: '', boardSize: 19, isAssessment: true, playedAt: new Date('2027-01-01T10:00:00Z') })
  // An analysis names the text that it belongs to by its digest.
  expect([' ', '(;SZ[9])\n'].map((sgf) => parseKeptGame({ sgf, presentationKind: 'STANDARD' }).sgf)).toEqual([
    undefined,
    '(;SZ[9])\n',
  ])
  expect(() => parseKeptGame({ blackPlayer: 7 })).toThrow()
  expect(reported).toHaveBeenCalledTimes(1)
})

test.each([
  ['b+r', 'ann', 'win'],
  ['B+3.5', 'bob', 'loss'],
  ['W+T', ' bob ', 'win'],
  ['Jigo', 'ann', 'draw'],
  ['W+T', 'eve', 'neutral'],
  ['W+T', undefined, 'neutral'],
  ['?', 'ann', 'neutral'],
])('%s is for %s a %s', (result, viewer, tone) => {
  expect(toneFor(parseKeptGame({ blackPlayerId: 'ann', whitePlayerId: 'bob', result }), viewer)).toBe(tone)
})
