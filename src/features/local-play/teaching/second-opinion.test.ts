import { expect, test } from 'vitest'
import { testTable } from '#core/engine/test-table.ts'
import { LocalGame } from '#core/go/local-game.ts'
import { opinions } from './second-opinion.ts'

test.each([
  ['are lost', -1, false],
  ['may live', 0, true],
])('of a good move whose stones %s', async (_, owner, isPraised) => {
  const game = new LocalGame({ size: 9, handicap: 0, rules: 'chinese', komi: 7.5 })
  const own = { column: 4, row: 4 }
  game.play(own)
  game.play({ column: 2, row: 2 })
  const { newTable } = testTable({ owner, judge: () => ({ winrateBlack: 0.5, scoreLeadBlack: 0 }) })
  expect(await opinions.praise(newTable(), game, [own])).toBe(isPraised)
  expect(await opinions.praise(newTable(), game, [{ column: 2, row: 2 }])).toBe(true)
})
