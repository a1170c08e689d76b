import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'

/** A move of an answer with what may follow. The root has no colour, a pass no point. */
export interface AnswerNode {
  readonly color?: StoneColor
  readonly point?: BoardPoint | undefined
  readonly children: AnswerNode[]
  /** A line ends here, and it is refuted. */
  isWrong: boolean
  /** What the opponent plays first. */
  readonly isPreferred?: boolean
}

export const newAnswerRoot = (): AnswerNode => ({ children: [], isWrong: false })

/** Two passes are the same. */
export const sameMove = (a: BoardPoint | undefined, b: BoardPoint | undefined): boolean =>
  a && b ? samePoint(a, b) : a === b

/** Lines that begin alike share their nodes. */
export function childForMove(node: AnswerNode, color: StoneColor, point: BoardPoint | undefined): AnswerNode {
  const known = node.children.find((child) => child.color === color && sameMove(child.point, point))
  if (known) return known
  const child: AnswerNode = { color, point, children: [], isWrong: false }
  node.children.push(child)
  return child
}

/** Whether a side can force a line that ends well for it. */
export function leadsToSuccess(node: AnswerNode, player: StoneColor, known = new Map<AnswerNode, boolean>()): boolean {
  const { children } = node
  if (children.length === 0) return !node.isWrong
  const found = known.get(node)
  if (found !== undefined) return found
  const leads = (child: AnswerNode) => leadsToSuccess(child, player, known)
  const result = children[0]!.color === player ? children.some(leads) : children.every(leads)
  known.set(node, result)
  return result
}
