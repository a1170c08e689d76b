import { memo, useId } from 'react'
import { starPointsFor } from '#core/go/star-points.ts'

export type StoneMood = 'calm' | 'glad' | 'asleep' | 'puzzled'

/** A stone on a drawn board; with a mood it has a face. */
export interface DrawnStone {
  /** Counted in lines; it may lie between two. */
  readonly column: number
  readonly row: number
  readonly black: boolean
  readonly mood?: StoneMood
  /** Where it looks: from -1 to 1, to the right and down. */
  readonly look?: readonly [x: number, y: number]
}

interface SmallBoardProps {
  /** How many lines it has each way. */
  readonly lines: number
  /** Only its upper left corner is in the picture. */
  readonly corner?: boolean
  readonly stones?: readonly DrawnStone[]
  /** A free point that somebody should look at. */
  readonly wanted?: readonly [column: number, row: number]
  readonly className?: string
}

/** The opening moves of a game as stones: points by column and row, black first, as "cc dd". */
export function stonesOf(moves: string): DrawnStone[] {
  const line = (point: string, at: number) => point.charCodeAt(at) - 97
  return moves.split(' ').map((point, turn) => ({ column: line(point, 0), row: line(point, 1), black: turn % 2 === 0 }))
}

/** A wooden board on its ledge, drawn for pictures and not to play on. */
export const SmallBoard = memo(function SmallBoard({
  lines,
  corner = false,
  stones = [],
  wanted,
  className,
}: SmallBoardProps) {
  const id = useId()
  const edge = corner ? 17 : 9
  const gap = corner ? (100 - edge) / (lines - 0.55) : (100 - 2 * edge) / (lines - 1)
  const at = (line: number) => round(edge + line * gap)
  const end = corner ? 100 : at(lines - 1)
  const grid = Array.from({ length: lines }, (_, line) => `M${edge} ${at(line)}H${end}M${at(line)} ${edge}V${end}`)
  return (
    <svg aria-hidden viewBox="0 0 100 106" className={`small-board ${className ?? ''}`}>
      <defs>
        <linearGradient id={`${id}wood`} x2=".35" y2="1">
          <stop className="wood-lit" />
          <stop offset="1" className="wood-shaded" />
        </linearGradient>
        <radialGradient id={`${id}slate`} cx=".34" cy=".28" r=".8">
          <stop stopColor="#727a86" />
          <stop offset=".4" stopColor="#2d3138" />
          <stop offset="1" stopColor="#0f1114" />
        </radialGradient>
        <radialGradient id={`${id}shell`} cx=".36" cy=".3" r=".8">
          <stop stopColor="#fff" />
          <stop offset=".55" stopColor="#f6f3ea" />
          <stop offset="1" stopColor="#cbc6ba" />
        </radialGradient>
        <radialGradient id={`${id}drop`}>
          <stop offset=".45" stopColor="#2a1604" stopOpacity=".42" />
          <stop offset="1" stopColor="#2a1604" stopOpacity="0" />
        </radialGradient>
      </defs>
      <rect y="6" width="100" height="100" rx="9" className="ledge" />
      <rect width="100" height="100" rx="9" fill={`url(#${id}wood)`} />
      <path d={grid.join('')} className="lines" strokeWidth={Math.min(0.9, gap / 8)} />
      {!corner &&
        starPointsFor(lines).map(({ column, row }) => (
          <circle key={`${column} ${row}`} cx={at(column)} cy={at(row)} r={gap / 8} className="point" />
        ))}
      {wanted && <circle cx={at(wanted[0])} cy={at(wanted[1])} r={gap * 0.42} className="wanted" />}
      {stones.map((stone) => {
        const radius = gap * (stone.mood ? 0.6 : 0.47)
        return (
          <g
            key={`${stone.column} ${stone.row}`}
            transform={`translate(${at(stone.column)} ${at(stone.row)}) scale(${round(radius / 88)})`}
          >
            <ellipse cx="9" cy="21" rx="102" ry="97" fill={`url(#${id}drop)`} />
            <circle r="88" fill={`url(#${id}${stone.black ? 'slate' : 'shell'})`} />
            {stone.mood && <Face {...stone} mood={stone.mood} />}
          </g>
        )
      })}
    </svg>
  )
})

/** On a stone of 88 units around the middle. */
function Face({ black, mood, look = [0, 0] }: DrawnStone & { mood: StoneMood }) {
  const ink = black ? '#fffcf0' : '#141c29'
  const closed = { asleep: 'm-10 -3q10 12 21 0', glad: 'm-10 4q10 -16 21 0', calm: undefined, puzzled: undefined }[mood]
  return (
    <g
      transform={`translate(${look[0] * 16} ${look[1] * 12 - 7}) scale(1.16)`}
      fill="none"
      stroke={ink}
      strokeLinecap="round"
    >
      {[-24, 24].map((x) =>
        closed ? (
          <path key={x} d={`M${x} 0${closed}`} strokeWidth="5" />
        ) : (
          <g key={x} stroke="none">
            <ellipse cx={x} cy="-6" rx="9.5" ry="13.5" fill={ink} />
            {black && <ellipse cx={x + look[0] * 3} cy={-5 + look[1] * 3} rx="5.5" ry="8" fill="#0a111a" />}
            <circle cx={x - 3} cy="-11" r="2.8" fill="#fff" />
          </g>
        ),
      )}
      {mood === 'puzzled' ? (
        <ellipse cy="22" rx="5" ry="6" fill={ink} stroke="none" />
      ) : (
        <path d="M-12 16q12 12 24 0" strokeWidth="4" />
      )}
    </g>
  )
}

const round = (value: number) => Number(value.toFixed(3))
