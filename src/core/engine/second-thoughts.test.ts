import { expect, test } from 'vitest'
import { BoardPosition } from '../go/board-position.ts'
import type { RecordMove } from '../go/game-record.ts'
import { thinkAgain } from './second-thoughts.ts'
import { candidate } from './test-table.ts'

const place = ({ point }: RecordMove) => (point?.row ? undefined : (point?.column ?? -1))

/**
 * Black plays in column 0 and is 10 points behind. `promised` is what the search says of other columns, best first, -1 for a
 * pass; `found` is what follows them. Answers the moves that are left, with their leads, and those that were looked at.
 */
async function secondThoughts(
  promised: readonly (readonly [number, number])[],
  found: Readonly<Record<number, number>>,
) {
  const tried = new Set<number>()
  const outlook = (scoreLeadBlack: number) => ({ winrateBlack: 0.5, scoreLeadBlack })
  const moves = promised.map(([column, lead]) => candidate(column, 0, outlook(lead)))
  const played = { color: 'black', point: { column: 0, row: 0 } } as const
  const before = { ...outlook(12), visits: 50, moves }
  const lines = await thinkAgain(new BoardPosition(9), played, before, outlook(-10), async (instead, visits) => {
    const column = place(instead)
    const lead = column === undefined ? undefined : found[column]
    if (lead === undefined) return undefined
    tried.add(column!)
    return { ...outlook(lead), visits: 50, moves: visits === 8 ? [candidate(8, 8)] : [] }
  })
  // A glance doesn't tell how the game goes on.
  expect(lines.filter(({ points }) => points.length > 1)).toEqual([])
  return {
    tried: [...tried],
    left: lines.map(({ points: [point], scoreLeadBlack }) => [place({ color: 'black', point }), scoreLeadBlack]),
  }
}

test.each([
  [
    'nothing is doubted where several moves are good',
    [
      [1, 12],
      [2, 9],
      [3, -5],
    ],
    {},
    [
      [1, 12],
      [2, 9],
      [3, -5],
    ],
  ],
  [
    'nor where the mistake cost little',
    [
      [1, -4],
      [2, -14],
    ],
    {},
    [
      [1, -4],
      [2, -14],
    ],
  ],
  [
    'where one alone seems good, the next ones show what they are worth',
    [
      [1, 12],
      [2, -9],
      [3, -5],
      [4, -7],
    ],
    { 1: 10, 3: 11, 4: -8 },
    [
      [3, 11],
      [1, 10],
      [4, -8],
      [0, -10],
    ],
  ],
  [
    'nor is one alone good where a move works that the search has not thought of',
    [
      [1, 12],
      [2, -9],
      [3, -5],
    ],
    { 1: 10, 2: -9, 3: -8, 5: 11 },
    [
      [5, 11],
      [1, 10],
      [3, -8],
      [2, -9],
      [0, -10],
    ],
  ],
  [
    'a pass that changes nothing makes way for what is better',
    [
      [-1, 12],
      [1, 12],
      [2, 5],
    ],
    { [-1]: -10, 1: 10, 2: -9 },
    [
      [1, 10],
      [2, -9],
      [-1, -10],
      [0, -10],
    ],
  ],
  [
    'a pass that is better stays',
    [
      [-1, 12],
      [1, 12],
    ],
    { [-1]: 12, 1: -10 },
    [
      [-1, 12],
      [1, -10],
      [0, -10],
    ],
  ],
  [
    'nobody is blamed where nothing was better',
    [
      [-1, 12],
      [1, 12],
    ],
    { [-1]: -10, 1: -9 },
    [
      [0, -10],
      [1, -9],
      [-1, -10],
    ],
  ],
  [
    'the engine takes back its own mistake',
    [
      [0, 12],
      [1, 3],
      [2, 4],
    ],
    { 1: 11, 2: 12 },
    [
      [2, 12],
      [1, 11],
      [0, -10],
    ],
  ],
] as const)('%s', async (_, promised, found, left) => {
  const { tried, ...rest } = await secondThoughts(promised, found)
  expect(rest.left).toEqual(left)
  expect(tried.sort()).toEqual(Object.keys(found).map(Number).sort())
})

test('a decided game is judged as if it were even: else a search cares little for points', async () => {
  const lead = 40
  const columns = [1, 2, 3, 4, 5]
  const guess = (column: number) => candidate(column, 0, { winrateBlack: 0.99, scoreLeadBlack: lead, visits: 5 })
  const before = { winrateBlack: 0.99, scoreLeadBlack: lead, visits: 200, moves: columns.map(guess) }
  const played = { color: 'black', point: { column: 0, row: 0 } } as const
  const after = { winrateBlack: 0.99, scoreLeadBlack: lead - 20 }
  const lines = await thinkAgain(
    new BoardPosition(9),
    played,
    before,
    after,
    async (instead, visits = 0, moreKomi = 0) => {
      // The last columns seem best until one looks as if the game were even.
      const column = place(instead)!
      const won = moreKomi ? -column : column / 10
      return { winrateBlack: moreKomi ? 0.5 : 0.98, scoreLeadBlack: lead + won - moreKomi, visits, moves: [] }
    },
  )
  expect(lines.map(({ points: [point], ...line }) => [point?.column, line.scoreLeadBlack, line.winrateBlack])).toEqual([
    [3, lead - 3, 0.98],
    [4, lead - 4, 0.98],
    [5, lead - 5, 0.98],
    [0, lead - 20, 0.99],
  ])
})
