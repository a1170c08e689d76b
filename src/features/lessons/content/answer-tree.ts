import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { FormatError } from '#core/json.ts'
import type { MoveGraphSolution } from '#core/problems/move-graph.ts'
import { type AnswerNode, childForMove, leadsToSuccess, newAnswerRoot, sameMove } from './answer-node.ts'
import { parseAnswerSgf } from './answer-sgf.ts'
import type { LessonQuestion } from './lesson.ts'

/** What the opponent answers: what the authors prefer, else what refutes the player. */
const replyTo = ({ children }: AnswerNode, player: StoneColor): AnswerNode | undefined =>
  children.some(({ color }) => color === player)
    ? undefined
    : (children.find(({ isPreferred }) => isPreferred) ??
      children.find((child) => !leadsToSuccess(child, player)) ??
      children[0])

/** How far somebody has come with an answer. Each step gives a new one. */
export class AnswerWalk {
  constructor(
    readonly player: StoneColor,
    readonly at: GamePosition,
    readonly node: AnswerNode,
    /** The player has left the right way; nothing that follows is right any more. */
    readonly isWrong = false,
  ) {}

  /** The opponent's next move, while it is the opponent's turn. */
  get reply(): AnswerNode | undefined {
    return replyTo(this.node, this.player)
  }

  get isOver(): boolean {
    return this.node.children.length === 0
  }

  get isSolved(): boolean {
    return this.isOver && !this.isWrong && !this.node.isWrong
  }

  /** What the answer knows after a move of the player; a missing point is a pass. */
  find(point: BoardPoint | undefined): AnswerNode | undefined {
    return this.node.children.find((child) => child.color === this.player && sameMove(child.point, point))
  }

  /** A right way on. */
  get best(): AnswerNode | undefined {
    return this.node.children.find((child) => child.color === this.player && leadsToSuccess(child, this.player))
  }

  after(child: AnswerNode): AnswerWalk {
    const next = this.at.after({ color: child.color!, point: child.point })
    if (!next) throw new FormatError('Published answer contains an illegal move')
    const isWrong = this.isWrong || (child.color === this.player && !leadsToSuccess(child, this.player))
    return new AnswerWalk(this.player, next, child, isWrong)
  }
}

/** Lines may be long, but none is endless. */
const longestLine = 1000
/** Lines that meet again and again could be walked for ever. */
const mostMoves = 100_000

const coordinate = /[A-HJ-T]\d{1,2}/

/** "D4", counted from the bottom, wherever it stands in a text. */
export function parseBoardCoordinate(text: string, size: number): BoardPoint | undefined {
  const [found] = coordinate.exec(text.trim().toUpperCase()) ?? []
  if (!found) return undefined
  const letter = found.charCodeAt(0) - 65
  const column = letter > 8 ? letter - 1 : letter
  const row = size - Number(found.slice(1))
  return column < size && row >= 0 && row < size ? { column, row } : undefined
}

/** Whether a question is answered with a move. */
export function isPointQuestion(question: LessonQuestion): boolean {
  const { correctPoint, correctPoints, answerSgf, answerGraph, correctMoves, choices, correctAnswer } = question
  if (correctPoint || correctPoints.length > 0 || answerSgf || answerGraph || correctMoves.length > 0) return true
  return choices.length === 0 && Boolean(correctAnswer?.trim())
}

/** The point that answers a question, or begins its answer. */
export function expectedPoint(question: LessonQuestion, size: number): BoardPoint | undefined {
  if (question.correctPoint) return question.correctPoint
  for (const text of [...question.correctMoves, question.correctAnswer ?? '']) {
    const point = parseBoardCoordinate(text, size)
    if (point) return point
  }
  return undefined
}

/** Asks for the first move alone, however long the line is that it begins. A graph is always played out. */
export function inOneMove(question: LessonQuestion, size: number): LessonQuestion {
  const correctPoint = expectedPoint(question, size)
  const isAsked = correctPoint && !question.answerGraph && question.choices.length === 0
  return isAsked ? { ...question, correctPoint, correctMoves: [], answerSgf: undefined } : question
}

/**
 * The answer of a question, whichever way it was written down, with the opponent's first moves played. Undefined when the
 * question asks for no move; a faulty answer throws.
 */
export function buildAnswerWalk(
  size: number,
  stones: readonly Move[],
  question: LessonQuestion | undefined,
): AnswerWalk | undefined {
  if (!question || question.choices.length > 0 || !isPointQuestion(question)) return undefined
  const { root, ...start } = answerOf(question, size, stones)
  if (root.children.length === 0) throw new FormatError('Published answer has no moves')
  const { player } = start
  const begin = new GamePosition(new BoardPosition(start.size, { stones: start.stones, toPlay: player }), player)
  checkMoves(root, begin)
  if (!leadsToSuccess(root, player)) throw new FormatError('Published answer has no successful path')
  let walk = new AnswerWalk(player, begin, root)
  for (let { reply } = walk; reply; { reply } = walk) walk = walk.after(reply)
  if (walk.isOver) throw new FormatError('Published answer has no user move')
  return walk
}

interface Answer {
  readonly size: number
  readonly stones: readonly Move[]
  readonly player: StoneColor
  readonly root: AnswerNode
}

function answerOf(question: LessonQuestion, size: number, stones: readonly Move[]): Answer {
  const player = question.playerColor === 'white' ? 'white' : 'black'
  if (question.answerGraph) return { size, stones, player, root: nodesOfGraph(question.answerGraph) }
  if (question.answerSgf?.trim()) return parseAnswerSgf(question.answerSgf)
  const root = newAnswerRoot()
  for (const line of linesOf(question, size)) {
    let node = root
    line.forEach((point, index) => {
      node = childForMove(node, index % 2 === 0 ? player : opponentOf(player), point)
    })
  }
  return { size, stones, player, root }
}

type Line = readonly (BoardPoint | undefined)[]

function linesOf(question: LessonQuestion, size: number): readonly Line[] {
  const lines = question.correctMoves.map((text) => readLine(text, size))
  const expected = expectedPoint(question, size)
  const points = question.correctPoints.length > 0 ? question.correctPoints : expected ? [expected] : []
  const isOneMove = lines.length === 1 && lines[0]!.length === 1 && points.length > 0
  return lines.length === 0 || isOneMove ? points.map((point) => [point]) : lines
}

const moveInLine = /pass|[A-HJ-T]\d+/g

function readLine(text: string, size: number): Line {
  const moves = text.match(moveInLine) ?? []
  const rest = text.replace(moveInLine, '').replace(/[\s,;>-]/g, '')
  if (moves.length === 0 || rest) throw new FormatError('Invalid published answer line')
  return moves.map((move) => {
    if (move === 'pass') return undefined
    const point = /^[A-HJ-T]\d{1,2}$/.test(move) ? parseBoardCoordinate(move, size) : undefined
    if (!point) throw new FormatError('Published answer coordinate is invalid')
    return point
  })
}

/** Lines that meet share what follows. */
function nodesOfGraph({ rootNodeId, nodes }: MoveGraphSolution): AnswerNode {
  const made = new Map<string, AnswerNode[]>()
  const childrenOf = (id: string, path: ReadonlySet<string>): AnswerNode[] => {
    if (path.has(id)) throw new FormatError('Answer graph contains a cycle')
    const known = made.get(id)
    if (known) return known
    const onPath = new Set(path).add(id)
    const children = nodeOf(id).edges.map(({ move, preferred, toNodeId }): AnswerNode => {
      const isWrong = nodeOf(toNodeId).outcome === 'failed'
      return { ...move, isWrong, isPreferred: preferred, children: childrenOf(toNodeId, onPath) }
    })
    made.set(id, children)
    return children
  }
  const nodeOf = (id: string) => {
    const node = nodes.get(id)
    if (!node) throw new FormatError(`Answer graph has no node ${id}`)
    return node
  }
  return { children: childrenOf(rootNodeId, new Set()), isWrong: nodeOf(rootNodeId).outcome === 'failed' }
}

/** Every move of every line must be possible. Without recursion: a line may be longer than the stack is deep. */
function checkMoves(root: AnswerNode, begin: GamePosition): void {
  const open = [{ node: root, at: begin, depth: 0 }]
  let moves = 0
  for (let next = open.pop(); next; next = open.pop()) {
    const { node, at, depth } = next
    moves += node.children.length
    if (depth > longestLine || moves > mostMoves) throw new FormatError('Published answer is too long')
    for (const child of node.children) {
      const after = at.after({ color: child.color!, point: child.point })
      if (!after) throw new FormatError('Published answer contains an illegal move')
      open.push({ node: child, at: after, depth: depth + 1 })
    }
  }
}
