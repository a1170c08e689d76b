import { expect, test } from 'vitest'
import { boardScreenHeights } from './board-screen-layout.tsx'

const phone = { width: 400, height: 800 }

test.each([
  ['without a drawer the board has all that is free', undefined, { board: 640 }],
  ['a small drawer keeps its least height', 20, { board: 508, drawer: [132, 400] }],
  ['a drawer grows at the cost of the board', 300, { board: 340, drawer: [132, 400] }],
  ['but not without end', 900, { board: 240, drawer: [132, 400] }],
])('%s', (_what, drawer, heights) => {
  expect(boardScreenHeights(phone, 160, drawer)).toEqual(heights)
})
