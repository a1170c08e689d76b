import { expect, it } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { estimateLeadText } from './lead-text.ts'
import { ownershipMarkers } from './ownership-markers.ts'

it.each<[lead: number | undefined, blackScore: number, whiteScore: number, text: string]>([
  [0.04, 9, 0, 'Even position'],
  [-0.04, 9, 0, 'Even position'],
  [0.05, 0, 9, 'AI expects Black to lead by about 0.1 points'],
  [-2.54, 9, 0, 'AI expects White to lead by about 2.5 points'],
  [undefined, 7.5, 7.5, 'Even position'],
  [undefined, 7.5, 0, 'AI expects Black to lead by about 7.5 points'],
  [undefined, 0.03, 0, 'AI expects Black to lead by about 0.0 points'],
])('a lead of %s with the scores %s and %s reads "%s"', (lead, blackScore, whiteScore, text) => {
  expect(estimateLeadText({ lead, blackScore, whiteScore }, en)).toBe(text)
})

it('marks what the stones do not show', () => {
  const ownership = [-0.8, 0.8, 0.05, 1.04, 0.05, -0.1, 0, 0, 0]
  const stones = [
    { column: 0, row: 0, color: 'black' },
    { column: 1, row: 0, color: 'black' },
    { column: 1, row: 1, color: 'white' },
  ] as const
  const owned = [
    { column: 0, row: 0, color: 'white', strength: 0.8 },
    { column: 0, row: 1, color: 'black', strength: 1 },
    { column: 2, row: 1, color: 'white', strength: 0.1 },
  ]
  expect(ownershipMarkers(3, false, ownership, stones)).toEqual(owned)
  const neutral = ownershipMarkers(3, true, ownership, stones).filter(({ color }) => !color)
  expect(neutral.map(({ column, row }) => [column, row])).toEqual([
    [2, 0],
    [0, 2],
    [1, 2],
    [2, 2],
  ])
  expect(ownershipMarkers(3, true, ownership.slice(1), stones)).toEqual([])
})
