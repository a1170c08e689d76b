import { expect, it } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { rankLabel, ranks, recommendedBoardText } from './rank.ts'

it('lists all ranks from the weakest to the strongest', () => {
  expect(ranks).toHaveLength(39)
  expect([ranks[0], ranks[29], ranks[30], ranks[38]]).toEqual(['30k', '1k', '1d', '9d'])
})

it.each([
  ['30k', '30 kyu', '9×9'],
  ['25k', '25 kyu', '9×9'],
  ['24k', '24 kyu', '13×13'],
  ['16k', '16 kyu', '13×13'],
  ['15k', '15 kyu', '19×19'],
  ['3d', '3 dan', '19×19'],
  ['?k', '0 kyu', '19×19'],
])('%s reads "%s" and plays on %s', (rank, label, board) => {
  expect(rankLabel(en, rank)).toBe(label)
  expect(recommendedBoardText(en, rank)).toBe(`Recommended board: ${board}`)
})
