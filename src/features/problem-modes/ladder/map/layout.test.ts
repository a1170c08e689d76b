import { expect, test } from 'vitest'
import { jumpBetween, layLadderMap, sectionOf, sectionsOf, wayAlong } from './layout.ts'

test.each([
  [1, 1, [1, 1]],
  [7, 7, [7, 7]],
  [25, 9, [25, 25]],
  [136, 10, [127, 136]],
  [1000, 10, [901, 1000]],
])('%i groups lie in %i sections', (count, sections, [first, last]) => {
  const all = sectionsOf(count)
  expect(all).toHaveLength(sections)
  expect(all.at(-1)).toEqual({ index: sections - 1, first, last })
  for (const { index, first, last } of all) {
    expect([sectionOf(first, count), sectionOf(last, count)]).toEqual([index, index])
  }
})

test('the way repeats after twelve groups, and is drawn as wide as a phone or a small tablet', () => {
  const { nodes, height } = layLadderMap(13, { width: 800, height: 600 })
  const scale = 690 / 625
  expect(nodes[0]).toEqual({ groupNo: 1, x: 55 + 456 * scale, y: height - 288 - 60 * scale })
  expect(nodes[0]!.y - nodes[12]!.y).toBeCloseTo(1640 * scale)
  expect(nodes[12]!.x).toBe(nodes[0]!.x)
  expect(layLadderMap(13, { width: 320, height: 600 }).nodes[0]!.x).toBeCloseTo(456 * 0.576)
})

test('the sections cover the whole map without a gap', () => {
  for (const count of [1, 25, 300]) {
    const { bands, height } = layLadderMap(count, { width: 412, height: 915 })
    expect(bands.reduce((sum, band) => sum + band.height, 0)).toBeCloseTo(height)
    expect(bands.at(-1)!.top).toBe(0)
  }
})

test('the way winds, goes straight on and turns a corner', () => {
  const places = [0, 1, 2, 3].map((step) => ({ x: 0, y: -100 * step }))
  expect(wayAlong(places)).toEqual(['C16 -18 -16 -82 0 -100', 'L0 -200', 'L-18 -258L0 -300'])
  expect(wayAlong(places.slice(0, 1))).toEqual([])
})

test.each([
  [3, 4, false, 'scroll'],
  [3, 5, false, 'fade'],
  [3, 5, true, 'direct'],
] as const)('from section %i to %i', (from, to, wantsCalm, how) => {
  expect(jumpBetween(from, to, wantsCalm)).toBe(how)
})
