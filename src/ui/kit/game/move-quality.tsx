import './move-quality.css'
import type { BoardPoint } from '#core/go/stone.ts'
import { useTexts } from '#ui/texts.ts'
import type { BoardEffect } from '../../board/painting/effect.ts'

/** How good a move was. */
export type MoveQuality = 'divine' | 'brilliant' | 'best' | 'book' | 'good' | 'inaccuracy' | 'mistake' | 'blunder'

interface Look {
  readonly color: string
  readonly glyph: string
  /** The size of its dot on a chart. */
  readonly dotRadius: number
  /** What happens on the board where such a move is shown. */
  readonly effect: readonly [name: string, kind: string, durationMs: number, tone: string]
}

const fine = ['good', 'area-glow', 400, 'success'] as const
const grave = ['blunder', 'stone-wobble', 350, 'danger'] as const

const looks: Readonly<Record<MoveQuality, Look>> = {
  divine: { color: '#8b5cf6', glyph: '✦!!', dotRadius: 4, effect: ['divine', 'capture-burst', 500, 'success'] },
  brilliant: { color: '#06b6d4', glyph: '!!', dotRadius: 3.5, effect: ['brilliant', 'capture-burst', 450, 'neutral'] },
  best: { color: '#d97706', glyph: '★', dotRadius: 3, effect: fine },
  book: { color: '#059669', glyph: '📖', dotRadius: 3, effect: fine },
  good: { color: '#22c55e', glyph: '✓', dotRadius: 2.5, effect: fine },
  inaccuracy: { color: '#f59e0b', glyph: '?!', dotRadius: 2.5, effect: ['inaccuracy', 'stone-wobble', 300, 'warning'] },
  mistake: { color: '#f97316', glyph: '?', dotRadius: 3, effect: grave },
  blunder: { color: '#ef4444', glyph: '??', dotRadius: 3.5, effect: grave },
}
const ungraded = { color: '#94a3b8', dotRadius: 2 }

/** Colour and size of a dot; a move that nobody has graded has one, too. */
export function moveQualityDot(quality: MoveQuality | undefined): {
  readonly color: string
  readonly dotRadius: number
} {
  return quality ? looks[quality] : ungraded
}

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
