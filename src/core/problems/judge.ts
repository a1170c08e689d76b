import type { RecordMove } from '../go/game-record.ts'
import { type BoardPoint, opponentOf, type StoneColor, samePoint } from '../go/stone.ts'
import type { MoveGraphSolution } from './move-graph.ts'
import type { Problem } from './problem.ts'
import { type BranchOutcome, followPath, pickHintMove, type SolutionNode } from './solution.ts'

/** The player's own moves from the start of a question on; a missing point is a pass. */
export type AnswerPath = readonly (BoardPoint | undefined)[]

export interface Judgement {
  /** `broken`: the question itself knows no way on. */
  readonly outcome: BranchOutcome | 'broken'
  /** The opponent's answers to the last move, in their order. */
  readonly replies: readonly RecordMove[]
  /** The player has left the right way; until the line ends, the opponent shows why. */
  readonly refuted?: boolean
}

/** Knows whether an answer is right. Each move is judged once, with all that came before it. */
export interface Judge {
  /** Where it throws, the last move comes back off the board, and the player may play again. */
  answer(path: AnswerPath): Judgement | Promise<Judgement>
  /** A right way on; without this there are no hints. */
  hint?(path: AnswerPath): BoardPoint | undefined
  /** The whole answer, of both sides; without this it is not shown. */
  solution?(): readonly RecordMove[]
}

const mostSolutionMoves = 255

/** Judges by the solution that came with the problem. */
export function solutionJudge({ solutionTree: root, playerToMove: player }: Problem): Judge {
  if (!root) return { answer: () => ({ outcome: 'failed', replies: [] }) }
  const moveOf = ({ move, color }: SolutionNode): RecordMove => ({ point: move!, color: color ?? opponentOf(player) })
  const follow = (path: AnswerPath) => followPath(root, player, path)
  return {
    answer(path) {
      const step = follow(path)
      if (!step) return { outcome: 'failed', replies: [] }
      return { outcome: step.outcome, refuted: step.refuted, replies: step.replies.map(moveOf) }
    },
    hint(path) {
      const node = path.length > 0 ? follow(path)?.reached : root
      return node && pickHintMove(node, player)?.move
    },
    solution() {
      return wholeAnswer(this, player)
    },
  }
}

/** What comes of following every hint. */
function wholeAnswer({ hint, answer }: Judge, player: StoneColor): readonly RecordMove[] {
  const path: BoardPoint[] = []
  const moves: RecordMove[] = []
  while (moves.length < mostSolutionMoves) {
    const best = hint!(path)
    if (!best) break
    path.push(best)
    const { outcome, replies } = answer(path) as Judgement
    moves.push({ point: best, color: player }, ...replies)
    if (outcome !== 'continuePlay') break
  }
  return moves
}

/** Judges by the graph that the solution came as, which must know an answer to every move that it knows. */
export function graphJudge({ rootNodeId, nodes }: MoveGraphSolution, player: StoneColor): Judge {
  /** Where the last of these moves leads, before it is answered; undefined where the graph doesn't know one of them. */
  const follow = (path: AnswerPath) => {
    let node = nodes.get(rootNodeId)
    let isRefuted = false
    let replies: RecordMove[] = []
    for (const point of path) {
      const edge = node?.edges.find(
        ({ move }) => move.color === player && point && move.point && samePoint(move.point, point),
      )
      if (!edge || node?.actor !== 'user') return undefined
      isRefuted ||= edge.evaluation === 'refutation'
      node = nodes.get(edge.toNodeId)
      replies = []
      while (node?.actor === 'auto') {
        const reply = node.edges.find(({ preferred }) => preferred)
        if (!reply?.move.point) return { node: undefined, isRefuted, replies }
        replies.push({ point: reply.move.point, color: reply.move.color })
        node = nodes.get(reply.toNodeId)
      }
    }
    return { node, isRefuted, replies }
  }
  return {
    answer(path) {
      const step = follow(path)
      if (!step) return { outcome: 'failed', replies: [] }
      const { node, isRefuted: refuted, replies } = step
      const goesOn = node?.actor === 'user' ? 'continuePlay' : 'broken'
      const outcome = node?.outcome ? (refuted ? 'failed' : node.outcome) : goesOn
      return { outcome, refuted, replies }
    },
    hint(path) {
      const node = follow(path)?.node
      if (node?.actor !== 'user') return undefined
      return node.edges.find(({ preferred, evaluation }) => preferred && evaluation !== 'refutation')?.move.point
    },
    solution() {
      return wholeAnswer(this, player)
    },
  }
}

/** What a server answers that keeps the solution to itself. */
export interface AnswerFeedback {
  readonly correct: boolean
  readonly wrongReason?: string | undefined
  /** Every answer of the opponent to the whole path, not only the newest. */
  readonly autoReplies: readonly RecordMove[]
}

/** Has the server judge, which is sent the whole path with each move. */
export function serverJudge(submit: (path: AnswerPath) => Promise<AnswerFeedback>): Judge {
  /** How many answers of the opponent lay on the board after so many moves. */
  const known = [0]
  return {
    async answer(path) {
      const { correct, wrongReason, autoReplies } = await submit(path)
      const before = known[path.length - 1] ?? 0
      known[path.length] = Math.max(before, autoReplies.length)
      const isUnfinished = wrongReason === 'INCOMPLETE_PATH'
      return {
        outcome: correct ? 'solved' : isUnfinished ? 'continuePlay' : 'failed',
        replies: autoReplies.slice(before),
      }
    },
  }
}
