import { expect, test } from 'vitest'
import { stones } from '#core/go/fixtures/board-picture.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { FeatureAssertionRecord } from './assertion.ts'
import { computeRuleFeatures } from './rule-features.ts'
import type { RuntimePosition } from './runtime-position.ts'
import { computeTechniqueFeatures } from './technique-features.ts'

/** X black, O white; b is the black stone in question, w a white one. The drawing starts in the top left corner. */
function positionIn(drawing: string, size = 9): RuntimePosition {
  const rows = drawing.split('/')
  const row = rows.findIndex((line) => /[bw]/.test(line))
  const column = rows[row]!.search(/[bw]/)
  const color: StoneColor = rows[row]![column] === 'b' ? 'black' : 'white'
  const start = {
    size,
    rules: 'japanese',
    komi: 6.5,
    firstStones: stones(...rows),
    firstPlayer: color,
    moves: [],
  } as const
  return { ...start, candidate: { color, point: { column, row } } }
}

const summary = ({ color, stones: { length }, parameters }: FeatureAssertionRecord) =>
  [color, length, ...Object.values(parameters)].join(' ')

test.each([
  ['takes two stones', 'XOOb/.XX', 'capture', ['white 2 2']],
  ['leaves one liberty', '.X./XO./.b.', 'gives_atari', ['white 1 1']],
  ['leaves two', '..../XO../.b..', 'gives_atari', []],
  ['joins two groups, one of them in atari', 'OXbX/OO', 'connects_groups', ['black 3 2']],
  ['and saves it', 'OXbX/OO', 'escapes_atari', ['black 3 3']],
])('by the rules, a move that %s', (_, drawing, feature, found) => {
  const { facts } = computeRuleFeatures(positionIn(drawing))
  const present = facts.filter((fact) => fact.featureKey === `go.move.${feature}` && fact.assertion === 'present')
  expect(present.map(summary)).toEqual(found)
})

const open = '././.'

test.each([
  ['double_atari', './..X.X/.XObOX', ['white 2 2 2']],
  ['two ataris that one connection answers', './.X.X/XObOX/..O', []],
  ['snapback', 'O.bOO/OOOXO/XXXX', ['white 4 4']],
  ['connect_and_die', 'XO.OX/.bX', ['white 1 1']],
  ['ladder', `${open}/...X/..XO/...bX`, ['white 1 1 8']],
  ['ladder_broken', '......O/././...X/..XO/...bX', ['white 1 1']],
  ['caught', 'XO/Xb', ['white 1 1']],
  ['can_extend', `${open}/...X/..XO/...b`, ['white 1 1 3']],
  ['net', `${open}/...XX/..XO/..X.b/./.....O`, ['white 1 1']],
  ['threatened', `${open}/...XX/..XOO/...b.X`, ['white 2 2']],
  ['cut', `${open}/...Ob/...XO`, ['white 2 2']],
  ['eye_taken', '.b.OX/OOOOX/XXXXX', ['white 5 5']],
  ['missed_capture', `${open}/...X....b/..XO/...X`, ['white 1 1']],
  ['ko', '.XO/XObO/.XO', ['black 1 1']],
  ['ponnuki', `${open}/...X/..XOb/...X`, ['black 1 1']],
  ['cutting_stones_taken', '.XOX/..b', ['black 1 1 2']],
  ['taken', 'Ob/XX', ['black 3 1 1']],
  ['saved', `${open}/...O/..OXb/...O`, ['black 2 1']],
  ['saved_in_vain', 'OXb/OO', ['black 2 1']],
  ['left_in_atari', `${open}/...O....b/..OX/...O`, ['black 1 1']],
  ['self_atari', 'bO', ['black 1 1']],
  ['cut_prevented', `${open}/...Xb/...OX`, ['black 3 3 2']],
  ['two_eyes', '.b.XO/XXXXO/OOOOO', ['black 6 6']],
  ['own_eye_filled', 'bX/XX', ['black 4 4']],
  ['can_be_taken', 'bO', ['black 1 1']],
  ['can_be_taken', '.XO/XObO/.XO', []],
  ['in_danger', `${open}/...XX/..XOO/...b.X`, ['white 2 2']],
  ['can_be_caught', `${open}/...OO/..OXX/...O.O/b`, ['black 2 2']],
  ['first_line', '....b', ['black 1']],
  ['empty_triangle', `${open}/...X/...Xb`, ['black 3']],
  ['bamboo_joint', `${open}/...X.b/...X.X`, ['black 2']],
  ['tigers_mouth', `${open}/...X/....X/...b`, ['black 1']],
  ['head_of_two', '././...b/...OX/...OX', ['black 1']],
  ['jump', '././..O.X/./....b', ['black 1']],
  ['extension', '././..X..b', ['black 1']],
])('techniques: %s', (name, drawing, found) => {
  const facts = computeTechniqueFeatures(positionIn(drawing))
  const own = facts.filter(({ featureKey, timing }) => featureKey === `go.tactic.${name}` && timing === 'afterMove')
  expect(own.map(summary)).toEqual(found)
})
