import { fewestInGroup } from '#core/engine/fates.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { attacksOf } from './techniques/attacks.ts'
import { isCatchable, isSafe, movesBeforeTaken, savingMove } from './techniques/chase.ts'
import { effectsOn } from './techniques/own-stones.ts'
import { type Chain, ReadingBoard } from './techniques/reading-board.ts'
import { isInAtari, type SeenMove, seeMove } from './techniques/seen-move.ts'

/** A mistake, and what should have been played. */
export interface Compared {
  /** Before either. */
  readonly board: BoardPosition
  /** Before the move that the same side had made last. */
  readonly earlier?: BoardPosition | undefined
  readonly color: StoneColor
  /** Undefined for a pass. */
  readonly played: BoardPoint | undefined
  readonly better: BoardPoint
  /** What the mistake cost, in points. */
  readonly cost: number
}

/** What makes one move better than another, with the stones that it is about. */
export interface Reason {
  readonly code: string
  readonly stones: readonly BoardPoint[]
  readonly libertyCount?: number
}

interface Found extends Omit<Reason, 'stones'> {
  readonly stones: readonly number[]
}

interface Seen {
  readonly better: SeenMove
  readonly played: number | undefined
  /** The board that the mistake has left, its opponent to move. */
  readonly left: ReadingBoard
  readonly cost: number
}

/** All that reading ahead can prove, the plainest first. */
export function reasonsOnBoard({ board, earlier, color, played, better, cost }: Compared): readonly Reason[] {
  const before = ReadingBoard.of(board)
  const own = ReadingBoard.colorOf(color)
  const left = played ? before.play(before.numberOf(played), own, true) : before
  if (!left) return []
  const seen: Seen = {
    better: seeMove(before, before.numberOf(better), own, earlier && ReadingBoard.of(earlier)),
    played: played && before.numberOf(played),
    left,
    cost,
  }
  return [ownGroupDies, missedKill, attacks, ladderAgainst, rescues, shortOfLiberties, rightAtari, ko].flatMap((find) =>
    find(seen).map((found) => ({ ...found, stones: found.stones.map((stone) => before.pointAt(stone)) })),
  )
}

/** What a mistake must cost at least if a group hung on it: its stones, and some of what lies below them. */
const isWorth = ({ cost }: Seen, stones: readonly number[]) =>
  stones.length >= fewestInGroup && cost >= 1.5 * stones.length

/** The better move would have made the second eye; now the opponent takes its place. */
function ownGroupDies(seen: Seen): readonly Found[] {
  const { better, left } = seen
  const { point, color } = better
  const wouldLive = effectsOn(better).some(({ technique }) => technique === 'two_eyes')
  if (!wouldLive || !left.play(point, 3 - color, true)) return []
  return attacksOf(seeMove(left, point, 3 - color, undefined)).flatMap(({ technique, stones }) =>
    technique === 'eye_taken' && isWorth(seen, stones) ? { code: 'OWN_GROUP_DIES', stones } : [],
  )
}

function missedKill(seen: Seen): readonly Found[] {
  return attacksOf(seen.better).flatMap(({ technique, stones }) =>
    technique === 'eye_taken' && isWorth(seen, stones) && stones.every((stone) => seen.left.at(stone) !== 0)
      ? { code: 'MISSED_KILL', stones }
      : [],
  )
}

/** Stones of the opponent that the mistake lets go. */
const getsAway = ({ left, better }: Seen, stone: number) =>
  left.at(stone) === 3 - better.color && (!isCatchable(left, stone) || savingMove(left, stone) !== undefined)

const attackCodes: Readonly<Record<string, string>> = { double_atari: 'BEST_DOUBLE_ATARI', ladder: 'TACTIC_LADDER' }

function attacks(seen: Seen): readonly Found[] {
  return attacksOf(seen.better).flatMap(({ technique, stones }) => {
    const code = attackCodes[technique]
    return code && stones.some((stone) => getsAway(seen, stone)) ? { code, stones } : []
  })
}

/** So many moves of a flight make it a ladder. */
const ladderLength = 5

/** The mistake runs with stones that a ladder catches. */
function ladderAgainst({ better, left, played }: Seen): readonly Found[] {
  const { before, after, color } = better
  return before
    .chainsOf(color)
    .filter((chain) => isInAtari(chain) && isInAtari(after.chainAt(chain.stones[0]!)))
    .flatMap(({ stones }) => {
      const moves = movesBeforeTaken(before, stones[0]!)
      const isOnEdge = stones.some((stone) => before.neighboursOf(stone).length < 4)
      const isLadder = !isOnEdge && moves >= ladderLength && moves < Number.POSITIVE_INFINITY
      const hasRun = played !== undefined && left.chainAt(played).stones.includes(stones[0]!)
      return isLadder && hasRun ? { code: 'TACTIC_LADDER_AGAINST', stones } : []
    })
}

/** Own stones that the opponent can take, unless the better move is played. */
function savedBy({ better, left }: Seen): readonly Chain[] {
  const { before, after, color } = better
  const isInReach = (board: ReadingBoard, stone: number) => board.at(stone) === color && isCatchable(board, stone)
  return before
    .chainsOf(color)
    .filter(({ stones: [stone] }) => [before, left].every((board) => isInReach(board, stone!)))
    .filter(({ stones: [stone] }) => isSafe(after, stone!))
}

/** Linked to stones that were in no danger themselves. */
function rescues(seen: Seen): readonly Found[] {
  const saved = savedBy(seen).filter(({ stones }) => seen.better.own.stones.includes(stones[0]!))
  const inDanger = saved.flatMap(({ stones }) => stones)
  const hasLink = seen.better.joined.some(({ stones }) => !inDanger.includes(stones[0]!))
  return hasLink ? saved.map(({ stones }) => ({ code: 'BEST_RESCUES', stones })) : []
}

function shortOfLiberties(seen: Seen): readonly Found[] {
  const { after } = seen.better
  return savedBy(seen)
    .filter((chain) => !isInAtari(chain) && chain.stones.length > 1)
    .filter(({ stones: [stone], liberties }) => after.chainAt(stone!).liberties.length > liberties.length)
    .map(({ stones, liberties }) => ({ code: 'SHORT_LIBERTY_GROUP', stones, libertyCount: liberties.length }))
}

/** An atari that catches stones; one from the other side would let them go. */
function rightAtari(seen: Seen): readonly Found[] {
  const { before, after, point, color } = seen.better
  return before.chainsBeside([point], 3 - color).flatMap(({ stones, liberties }) => {
    const [stone] = stones as [number]
    if (liberties.length !== 2 || !isInAtari(after.chainAt(stone))) return []
    const other = before.play(liberties.find((liberty) => liberty !== point)!, color)
    const wouldRun = other?.at(stone) === 3 - color && savingMove(other, stone) !== undefined
    const isCaught = movesBeforeTaken(after, stone) < Number.POSITIVE_INFINITY
    return wouldRun && isCaught && getsAway(seen, stone) ? { code: 'BEST_ATARI', stones } : []
  })
}

function ko({ better }: Seen): readonly Found[] {
  return effectsOn(better).flatMap(({ technique, stones }) => (technique === 'ko' ? { code: 'TACTIC_KO', stones } : []))
}
