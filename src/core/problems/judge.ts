import type { RecordMove } from '../go/game-record.ts'
import { type BoardPoint, opponentOf } from '../go/stone.ts'
import type { Problem } from './problem.ts'
import { type BranchOutcome, followPath, pickHintMove, type SolutionNode } from './solution.ts'

/** The player's own moves from the start of a question on; a missing point is a pass. */
export type AnswerPath = readonly (BoardPoint | undefined)[]

export interface Judgement {
  readonly outcome: BranchOutcome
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
      const path: BoardPoint[] = []
      const moves: RecordMove[] = []
      while (moves.length < mostSolutionMoves) {
        const best = this.hint!(path)
        const step = best && follow([...path, best])
        if (!step) break
        path.push(best)
        moves.push({ point: best, color: player }, ...step.replies.map(moveOf))
        if (step.outcome !== 'continuePlay') break
      }
      return moves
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
