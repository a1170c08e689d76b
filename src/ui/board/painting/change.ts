import type { BoardPoint, Move } from '#core/go/stone.ts'
import type { BoardEffect } from './effect.ts'
import type { BoardMark } from './mark.ts'

/** The part of a board's inputs that can set something in motion. */
export interface BoardPosture {
  readonly stones: readonly Move[]
  readonly marks: readonly BoardMark[]
  readonly lastMove: BoardPoint | null
  readonly layers: readonly BoardEffect[]
  readonly layersKey: string | undefined
  readonly placementAnimation: string
  readonly removalAnimation: string
}

/** What happens between two postures. */
export interface BoardChange {
  readonly added: readonly Move[]
  readonly removed: readonly Move[]
  readonly effects: readonly BoardEffect[]
  readonly placement: string | null
  readonly removal: string | null
  /** In milliseconds; 0 when all stands still. */
  readonly duration: number
}

/** How long a stone takes to come or go. */
export const stoneMotionMs = 420

/** Most boards stand still, whatever changes. */
export function canMove({ layers, placementAnimation, removalAnimation }: BoardPosture): boolean {
  return layers.length > 0 || moving(placementAnimation) !== null || moving(removalAnimation) !== null
}

export function isNewPosture(before: BoardPosture, after: BoardPosture): boolean {
  return (
    before.layersKey !== after.layersKey ||
    before.placementAnimation !== after.placementAnimation ||
    before.removalAnimation !== after.removalAnimation ||
    !sameContent(before.stones, after.stones) ||
    !sameContent(before.marks, after.marks) ||
    !sameContent(before.layers, after.layers)
  )
}

/** Screens make new lists for each build; only what is in them counts. */
function sameContent(before: readonly object[], after: readonly object[]): boolean {
  return before === after || (before.length === after.length && JSON.stringify(before) === JSON.stringify(after))
}

export function boardChange(before: readonly Move[], after: BoardPosture): BoardChange {
  const earlier = new Map(before.map((stone) => [pointKey(stone), stone]))
  const later = new Map(after.stones.map((stone) => [pointKey(stone), stone]))
  const added = [...later.values()].filter((stone) => !earlier.has(pointKey(stone)))
  const removed = [...earlier.values()].filter((stone) => !later.has(pointKey(stone)))

  const targets: Readonly<Record<string, readonly BoardPoint[]>> = {
    'added-stones': added,
    'removed-stones': removed,
    marks: after.marks,
    'last-move': after.lastMove ? [after.lastMove] : [],
  }
  const effects = after.layers.map((effect) => ({ ...effect, points: targets[effect.target] ?? effect.points }))
  const placement = added.length > 0 ? moving(after.placementAnimation) : null
  const removal = removed.length > 0 ? moving(after.removalAnimation) : null
  return {
    added,
    removed,
    effects,
    placement,
    removal,
    duration: Math.max(
      placement || removal ? stoneMotionMs : 0,
      ...effects.map(({ delayMs, durationMs, repeat }) => delayMs + durationMs * repeat),
    ),
  }
}

function moving(animation: string): string | null {
  return animation === 'current' || animation === 'none' ? null : animation
}

function pointKey({ column, row }: BoardPoint): string {
  return `${column}:${row}`
}
