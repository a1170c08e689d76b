import { expect, test } from 'vitest'
import { digestOf } from '#core/digest.ts'
import {
  featureEvidenceInput,
  type RuntimePosition,
  readFeatureEvidenceInput,
  runtimePositionKey,
  validateRuntimePosition,
} from './runtime-position.ts'

const position: RuntimePosition = {
  size: 9,
  rules: 'japanese',
  komi: -6.5,
  firstStones: [
    { column: 2, row: 6, color: 'black' },
    { column: 6, row: 2, color: 'white' },
  ],
  firstPlayer: 'black',
  moves: [{ color: 'black', point: { column: 2, row: 2 } }, { color: 'white' }],
  candidate: { color: 'black', point: { column: 6, row: 5 } },
}

test('the key of a position names its stones, its past, its rules and the move in question', () => {
  const setup = digestOf('runtime-setup/1|9|WHITE:6:2;BLACK:2:6')
  const history = digestOf(`runtime-history/1|${setup}|BLACK|COMPLETE|BLACK:2:2;WHITE:PASS`)
  const rules = digestOf('runtime-rules/1|japanese|SIMPLE|-6500|suicide=false')
  expect(runtimePositionKey(position)).toBe(digestOf(`runtime-position/1|9|${history}|${rules}|BLACK:6:5`))
  const none = digestOf(`runtime-position/1|9|${history}|${rules}|NONE`)
  expect(runtimePositionKey({ ...position, candidate: undefined })).toBe(none)
})

test('whoever is asked about a position finds the same key, with the ko rule that was told', () => {
  const asked = featureEvidenceInput(position)
  const keyOf = (koRule: string) => runtimePositionKey(readFeatureEvidenceInput({ ...asked, koRule }))
  expect(keyOf('SIMPLE')).toBe(runtimePositionKey(position))
  expect(keyOf('SITUATIONAL')).not.toBe(keyOf('SIMPLE'))
})

test.each([
  ['a pass with a place', { pass: true, x: 6, y: 5 }],
  ['a stone without a row', { pass: false, x: 6, y: null }],
])('nobody guesses what is meant by %s', (_, candidate) => {
  const input = { ...featureEvidenceInput(position), candidate: { color: 'BLACK', ...candidate } }
  expect(() => readFeatureEvidenceInput(input)).toThrow('Invalid move coordinates')
})

test.each([
  ['rules that allow suicide', { rules: 'ing', size: 7 }, 'UNSUPPORTED_CAPABILITY'],
  ['another board', { size: 7 }, 'Invalid replay input'],
  ['an endless game', { moves: Array(4097).fill({ color: 'black' }) }, 'Invalid replay input'],
  ['two stones on a point', { firstStones: [position.firstStones[0]!, position.firstStones[0]!] }, 'Invalid setup'],
  ['a stone beside the board', { firstStones: [{ column: 9, row: 0, color: 'black' }] }, 'Invalid setup'],
] satisfies [string, Partial<RuntimePosition>, string][])('refused: %s', (_, changed, message) => {
  expect(() => validateRuntimePosition({ ...position, ...changed })).toThrow(message)
})
