import './move-quality.css'
import type { BoardPoint } from '#core/go/stone.ts'
import { useTexts } from '#ui/texts.ts'
import type { BoardEffect } from '../../board/painting/effect.ts'

/** How good a move was. */
export type MoveQuality = 'divine' | 'brilliant' | 'best' | 'book' | 'good' | 'inaccuracy' | 'mistake' | 'blunder'

interface Look {
  readonly color: string
  readonly glyph: string
  /** Of its dot on a curve. */
  readonly radius: number
  /** What happens on the board where such a move is shown. */
  readonly effect: readonly [name: string, kind: string, durationMs: number, tone: string]
}

const fine = ['good', 'area-glow', 400, 'success'] as const
const grave = ['blunder', 'stone-wobble', 350, 'danger'] as const

const looks: Readonly<Record<MoveQuality, Look>> = {
  divine: { color: '#8b5cf6', radius: 4, glyph: '✦!!', effect: ['divine', 'capture-burst', 500, 'success'] },
  brilliant: { color: '#06b6d4', radius: 3.5, glyph: '!!', effect: ['brilliant', 'capture-burst', 450, 'neutral'] },
  best: { color: '#d97706', radius: 3, glyph: '★', effect: fine },
  book: { color: '#059669', radius: 3, glyph: '📖', effect: fine },
  good: { color: '#22c55e', radius: 2.5, glyph: '✓', effect: fine },
  inaccuracy: { color: '#f59e0b', radius: 2.5, glyph: '?!', effect: ['inaccuracy', 'stone-wobble', 300, 'warning'] },
  mistake: { color: '#f97316', radius: 3, glyph: '?', effect: grave },
  blunder: { color: '#ef4444', radius: 3.5, glyph: '??', effect: grave },
}

/** A dot on the curve of a game. */
export const moveQualityDot = (quality: MoveQuality | undefined): Pick<Look, 'color' | 'radius'> =>
  quality ? looks[quality] : { color: '#94a3b8', radius: 2 }

/** Also the label of its point on the board. */
export function moveQualityGlyph(quality: MoveQuality): string {
  return looks[quality].glyph
}

/** Plays once where the move stands. */
export function moveQualityEffect(quality: MoveQuality, moveNumber: number, point: BoardPoint): BoardEffect {
  const [name, kind, durationMs, tone] = looks[quality].effect
  return {
    id: `${name}-${moveNumber}`,
    kind,
    target: 'analysis',
    points: [point],
    delayMs: 0,
    durationMs,
    repeat: 1,
    tone,
    intensity: 'normal',
  }
}

/** A grade as a badge: with its name on cards, the glyph alone in tight places. */
export function MoveQualityBadge({
  quality,
  compact = false,
  animate = false,
}: {
  quality: MoveQuality
  compact?: boolean
  animate?: boolean
}) {
  const texts = useTexts()
  const { color, glyph } = looks[quality]
  return (
    <span
      title={texts[quality]}
      className="quality-badge"
      data-compact={compact || undefined}
      data-divine={quality === 'divine' || undefined}
      data-animate={animate || undefined}
      style={{ '--quality': color } as React.CSSProperties}
    >
      <span aria-hidden>{glyph}</span>
      <span className={compact ? 'sr-only' : undefined}>{texts[quality]}</span>
    </span>
  )
}
