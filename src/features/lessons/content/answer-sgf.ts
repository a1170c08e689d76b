import { parseSgfTree, type SgfNode } from '#core/go/sgf-tree.ts'
import { type BoardPoint, type Move, pointNumber, type StoneColor } from '#core/go/stone.ts'
import { FormatError } from '#core/json.ts'
import { type AnswerNode, childForMove, newAnswerRoot } from './answer-node.ts'

interface AnswerSgf {
  readonly size: number
  readonly stones: readonly Move[]
  readonly player: StoneColor
  readonly root: AnswerNode
}

const fail = (message: string): never => {
  throw new FormatError(message)
}

const colors = { B: 'black', W: 'white' } as const
const sides = ['B', 'W'] as const

/** An answer that was written as a record: its branches are the lines, and comments say which of them fail. */
export function parseAnswerSgf(text: string): AnswerSgf {
  const game = parseSgfTree(text)
  const valuesOf = (node: SgfNode, name: string) => node.properties.get(name) ?? []
  const [written = ''] = valuesOf(game, 'SZ')
  const size = /^[+-]?\d+$/.test(written.trim()) ? Number(written) : 19
  if (size < 2 || size > 25) fail('Invalid SGF size')
  const stones = setupStones(game, size)
  const [turn] = valuesOf(game, 'PL')
  const player = turn === 'W' ? 'white' : turn === 'B' ? 'black' : (firstMoveColor(game) ?? 'black')
  const root = newAnswerRoot()
  const outcomes = new Map<AnswerNode, boolean>()

  const walk = (node: SgfNode, before: AnswerNode, isInheritedWrong: boolean): void => {
    const isSetup = valuesOf(node, 'AB').length + valuesOf(node, 'AW').length > 0
    if ((isSetup && node !== game) || valuesOf(node, 'AE').length > 0) fail('Unsupported SGF setup edit')
    let isWrong = isInheritedWrong || isLabelledWrong([...valuesOf(node, 'N'), ...valuesOf(node, 'C')])
    let at = before
    if (sides.every((side) => valuesOf(node, side).length > 0)) fail('Multiple SGF moves in one node')
    for (const side of sides) {
      const [value, ...more] = valuesOf(node, side)
      if (value === undefined) continue
      if (more.length > 0) fail('Invalid SGF move')
      at = childForMove(at, colors[side], parseSgfPoint(value, size))
      if (node.properties.has('BM') && colors[side] === player) isWrong = true
    }
    if (node.children.length === 0 && at !== root) {
      if (outcomes.has(at) && outcomes.get(at) !== isWrong) fail('Conflicting answer outcomes')
      outcomes.set(at, isWrong)
      at.isWrong = isWrong
    }
    for (const child of node.children) walk(child, at, isWrong)
  }
  walk(game, root, false)
  checkEnds(root, outcomes)
  return { size, stones, player, root }
}

const wrongLabel = /^(失败|失敗|错误|錯誤|WRONG\b|INCORRECT\b)/i
const rightLabel = /^(正解|答对|答對|恭喜答对|恭喜答對|RIGHT\b|CORRECT\b)/i

function isLabelledWrong(values: readonly string[]): boolean {
  const labels = values.map((value) => value.trim())
  if (labels.some((label) => label.startsWith('@i18n:'))) fail('Answer SGF contains unresolved source labels')
  const isWrong = labels.some((label) => wrongLabel.test(label))
  if (isWrong && labels.some((label) => rightLabel.test(label))) fail('Conflicting source result labels')
  return isWrong
}

/** Where one line ends and another goes on, both must end alike. */
function checkEnds(node: AnswerNode, outcomes: ReadonlyMap<AnswerNode, boolean>): readonly boolean[] {
  if (node.children.length === 0) return [node.isWrong]
  const ends = node.children.flatMap((child) => checkEnds(child, outcomes))
  const outcome = outcomes.get(node)
  if (outcome !== undefined && ends.some((isWrong) => isWrong !== outcome)) {
    fail('Terminal answer conflicts with its continuations')
  }
  return ends
}

function setupStones(game: SgfNode, size: number): Move[] {
  const taken = new Set<number>()
  return sides.flatMap((side) =>
    (game.properties.get(`A${side}`) ?? []).flatMap((value) => {
      const corners = value.split(':').map((corner) => parseSgfPoint(corner, size))
      const [from, to = from] = corners
      if (corners.length > 2 || !from || !to || to.column < from.column || to.row < from.row) fail('Invalid SGF setup')
      const stones: Move[] = []
      for (let { column } = from!; column <= to!.column; column++) {
        for (let { row } = from!; row <= to!.row; row++) {
          const number = pointNumber({ column, row }, size)
          if (taken.has(number)) fail('Overlapping SGF setup')
          taken.add(number)
          stones.push({ column, row, color: colors[side] })
        }
      }
      return stones
    }),
  )
}

function firstMoveColor({ properties, children }: SgfNode): StoneColor | undefined {
  for (const side of sides) if (properties.has(side)) return colors[side]
  for (const child of children) {
    const color = firstMoveColor(child)
    if (color) return color
  }
  return undefined
}

/** Undefined for a pass. */
export function parseSgfPoint(text: string, size: number): BoardPoint | undefined {
  if (text === '' || (text === 'tt' && size <= 19)) return undefined
  if (text.length !== 2) fail('Invalid SGF coordinate')
  const column = text.charCodeAt(0) - 97
  const row = text.charCodeAt(1) - 97
  if (column < 0 || row < 0 || column >= size || row >= size) fail('SGF coordinate outside board')
  return { column, row }
}

/** Every point that an answer touches; none for one that cannot be read. */
export function answerSgfPoints(text: string | undefined): readonly BoardPoint[] {
  if (!text?.trim()) return []
  try {
    const { stones, root } = parseAnswerSgf(text)
    const pointsBelow = ({ point, children }: AnswerNode): BoardPoint[] => [
      ...(point ? [point] : []),
      ...children.flatMap(pointsBelow),
    ]
    return [...stones, ...pointsBelow(root)]
  } catch {
    return []
  }
}
