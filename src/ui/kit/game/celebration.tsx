import './celebration.css'
import type { CSSProperties } from 'react'
import { randomFrom } from '#core/random.ts'
import { useMotionAllowed } from '../motion.ts'

/** A piece that flies away from the middle. */
interface Piece {
  /** In radians, clockwise from the right. */
  readonly angle: number
  /** CSS lengths; `cqmin` is a hundredth of the shorter side. */
  readonly distance: string
  readonly size: string
  readonly color: string
}

const chance = randomFrom(14)

const winPieces = Array.from({ length: 48 }, (_, index): Piece => {
  const [reach, tone, size] = [chance(), chance(), chance()]
  return {
    angle: (index / 48) * 2 * Math.PI,
    distance: `${12 * (reach + 0.6)}cqmin`,
    size: `${4 * size + 6}px`,
    color: `color-mix(in srgb, var(--primary), var(--wood) ${Math.round(100 * tone)}%)`,
  }
})

const [yellow, amber, green] = ['#ffd54f', '#f59e0b', '#81b64c'] as const

const starPieces = Array.from({ length: 12 }, (_, index): Piece => {
  const isEven = index % 2 === 0
  return {
    angle: (index * Math.PI) / 6,
    distance: isEven ? '44cqmin' : '36cqmin',
    size: '4.8cqmin',
    color: isEven ? yellow : amber,
  }
})

const confettiPieces = (
  [
    [0.2, yellow, 90, 5],
    [0.6, amber, 110, 4],
    [1.1, green, 95, 6],
    [1.5, yellow, 120, 4.5],
    [2, amber, 100, 5.5],
    [2.4, green, 85, 4],
    [2.9, yellow, 115, 5],
    [3.4, amber, 90, 4.5],
    [3.8, green, 105, 6],
    [4.3, yellow, 125, 4],
    [4.7, amber, 95, 5.5],
    [5.2, green, 110, 4.5],
    [5.6, yellow, 85, 5],
    [6, amber, 115, 4],
  ] as const
).map(
  ([angle, color, distance, radius]): Piece => ({ angle, color, distance: `${distance}px`, size: `${2 * radius}px` }),
)

/** Lies over a game that was won or drawn, for a second. Another result, by its id, plays it anew. */
export function Celebration({
  outcome,
  resultId,
  label,
}: {
  outcome: 'win' | 'draw'
  resultId: string
  label: string
}) {
  const moves = useMotionAllowed() && outcome === 'win'
  return (
    <div role="img" aria-label={label} className="burst" data-key={`celebration.${resultId}`}>
      {moves ? (
        <Pieces key={resultId} pieces={winPieces} ms={1000} />
      ) : (
        <span className="burst-still" data-draw={outcome === 'draw' || undefined} />
      )}
    </div>
  )
}

/** Something new is there: a ring and twelve sparks. A new `key` plays it again. */
export function Starburst({ ms = 700 }: { ms?: number }) {
  return (
    <div aria-hidden className="burst">
      <span className="burst-ring" style={{ animationDuration: `${ms}ms` }} />
      <Pieces pieces={starPieces} ms={ms} />
    </div>
  )
}

/** A stage is reached. A new `key` plays it again. */
export function Confetti({ ms = 900 }: { ms?: number }) {
  return (
    <div aria-hidden className="burst">
      <Pieces pieces={confettiPieces} ms={ms} />
    </div>
  )
}

function Pieces({ pieces, ms }: { pieces: readonly Piece[]; ms: number }) {
  return pieces.map(({ angle, distance, size, color }) => {
    const place = {
      '--x': `calc(${Math.cos(angle).toFixed(4)} * ${distance})`,
      '--y': `calc(${Math.sin(angle).toFixed(4)} * ${distance})`,
      width: size,
      height: size,
      background: color,
      animationDuration: `${ms}ms`,
    }
    return <i key={angle} style={place as CSSProperties} />
  })
}
