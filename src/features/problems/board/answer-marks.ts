import type { BoardPoint } from '#core/go/stone.ts'
import type { BoardEffect, BoardMark } from '#ui/board/board-view.tsx'

/** What the board tells about an answer, without words. */
export interface ShownAnswer {
  readonly hint?: BoardPoint | undefined
  /** A wrong or forbidden move. */
  readonly wrong?: BoardPoint | undefined
  /** A chosen point that waits for its confirmation. */
  readonly pending?: BoardPoint | undefined
  readonly solved: boolean
}

export function answerMarks({ hint, wrong, pending }: ShownAnswer): readonly BoardMark[] {
  return [
    ...(hint ? [{ ...pointOf(hint), type: 'circle' } as const] : []),
    ...(wrong ? [{ ...pointOf(wrong), type: 'cross' } as const] : []),
    ...(pending ? [{ ...pointOf(pending), type: 'triangle' } as const] : []),
  ]
}

const pointOf = ({ column, row }: BoardPoint): BoardPoint => ({ column, row })

const effect = { target: 'explicit', delayMs: 0 } as const

/** The stones that leave the board, and what hint, mistake and solution add; `screen` names whose board it is. */
export function answerEffects(screen: string, { hint, wrong, solved }: ShownAnswer): readonly BoardEffect[] {
  const effects: BoardEffect[] = [
    {
      id: 'problem-capture',
      kind: 'capture-burst',
      target: 'removed-stones',
      points: [],
      delayMs: 0,
      durationMs: 420,
      repeat: 1,
      tone: 'warning',
      intensity: 'normal',
    },
  ]
  const pulse = (name: string, point: BoardPoint, look: Pick<BoardEffect, 'durationMs' | 'tone' | 'intensity'>) => ({
    ...effect,
    ...look,
    id: `${screen}-${name}-${point.column}-${point.row}`,
    kind: 'point-pulse',
    points: [point],
    repeat: 2,
  })
  if (hint) effects.push(pulse('hint', hint, { durationMs: 900, tone: 'warning', intensity: 'subtle' }))
  if (wrong) effects.push(pulse('wrong', wrong, { durationMs: 420, tone: 'danger', intensity: 'strong' }))
  if (solved) {
    const celebration = { kind: 'celebrate-small', durationMs: 720, repeat: 1, tone: 'success', intensity: 'normal' }
    effects.push({ ...effect, ...celebration, id: `${screen}-solved`, points: [] })
  }
  return effects
}
