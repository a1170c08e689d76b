import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { evaluateCombatTargets, type RpgTargetBoard } from './combat.ts'
import type { RpgBranch, RpgFrame, RpgStage } from './stage.ts'

/** How the fight stands, and how it came to that. */
export interface BattlePosition {
  readonly at: GamePosition
  readonly combat: RpgTargetBoard
  readonly lastMove?: BoardPoint | undefined
  /** By "column,row". */
  readonly moveNumbers: ReadonlyMap<string, number>
  /** The last move took stones. */
  readonly hasCaptured: boolean
}

export function firstPositionOf({ boardSize, initialStones, playerColor, combatTargets }: RpgStage): BattlePosition {
  const board = new BoardPosition(boardSize, { stones: initialStones, toPlay: playerColor })
  const at = new GamePosition(board, playerColor)
  const combat = evaluateCombatTargets(boardSize, combatTargets, at.stones)
  return { at, combat, moveNumbers: new Map(), hasCaptured: false }
}

/** Everything that is played on the way to a frame, from the first position on. */
function framesTo(stage: RpgStage, branch: RpgBranch, index: number): readonly RpgFrame[] {
  const parent = stage.branches.find(({ id }) => id === branch.parentId && id !== branch.id)
  const before = parent ? framesTo(stage, parent, Math.min(branch.forkMoveIndex, parent.frames.length) - 1) : []
  return [...before, ...branch.frames.slice(0, index + 1)]
}

/** The fight as one of its frames shows it. Hearts are counted on the way, so that what was lost is known. */
export function positionAt(stage: RpgStage, branch: RpgBranch, index: number): BattlePosition {
  let position = firstPositionOf(stage)
  for (const [number, frame] of framesTo(stage, branch, index).entries()) {
    position = afterFrame(stage, position, frame, number + 1)
  }
  return position
}

function afterFrame(stage: RpgStage, before: BattlePosition, frame: RpgFrame, number: number): BattlePosition {
  const { move, stones, moveNumber = number } = frame
  const { boardSize, combatTargets } = stage
  const played = move && before.at.after({ point: { column: move.column, row: move.row }, color: move.color })
  const captured = played?.move?.captured ?? []
  const at = stones
    ? new GamePosition(new BoardPosition(boardSize, { stones, toPlay: before.at.toPlay }), before.at.toPlay)
    : (played ?? before.at)
  const moveNumbers = new Map(before.moveNumbers)
  for (const { column, row } of captured) moveNumbers.delete(`${column},${row}`)
  if (move) moveNumbers.set(`${move.column},${move.row}`, moveNumber)
  return {
    at,
    combat: evaluateCombatTargets(boardSize, combatTargets, at.stones, before.combat),
    lastMove: move ?? before.lastMove,
    moveNumbers,
    hasCaptured: captured.length > 0,
  }
}

/** The player tries a move of their own; undefined where the rules refuse it. */
export function afterTry(stage: RpgStage, before: BattlePosition, point: BoardPoint): BattlePosition | undefined {
  if (!before.at.after({ point, color: stage.playerColor })) return undefined
  const frame = { move: { ...point, color: stage.playerColor }, marks: [], narration: '' }
  return afterFrame(stage, before, frame, 2)
}
