import { lastStoneMove } from '#core/go/stone.ts'
import type { BoardEffect } from '#ui/board/painting/effect.ts'
import type { GameMove } from '../session/game-session.ts'

/** What the last stone took flies up, and the stone itself draws the eye of whoever has not played it. */
export function moveEffects(name: string, moves: readonly GameMove[], isSeen: (move: GameMove) => boolean) {
  const move = lastStoneMove(moves)
  if (!move) return []
  const once = { target: 'explicit', delayMs: 0, repeat: 1 }
  const effects: BoardEffect[] = []
  if (move.captured.length > 0) {
    effects.push({
      ...once,
      id: `${name}-capture-${move.number}`,
      kind: 'capture-burst',
      points: move.captured,
      durationMs: 460,
      tone: 'warning',
      intensity: 'strong',
    })
  }
  if (isSeen(move)) {
    effects.push({
      ...once,
      id: `${name}-move-${move.number}`,
      kind: 'point-pulse',
      points: [move.point],
      durationMs: 400,
      tone: 'neutral',
      intensity: 'subtle',
    })
  }
  return effects
}
