import { memo } from 'react'

interface SmallBoardProps {
  /** How many lines it has each way. */
  readonly lines: number
  /** Points by column and row, black first: "cc dd". */
  readonly moves?: string
  readonly className?: string
}

const room = 100
const edge = 9

const starLines: Readonly<Record<number, readonly number[]>> = { 9: [2, 4, 6], 13: [3, 6, 9], 19: [3, 9, 15] }

/** A drawn board, to show its size and how far a game has come. */
export const SmallBoard = memo(function SmallBoard({ lines, moves, className }: SmallBoardProps) {
  const gap = (room - 2 * edge) / (lines - 1)
  const at = (line: number) => Number((edge + line * gap).toFixed(2))
  const grid = Array.from(
    { length: lines },
    (_, line) => `M${edge} ${at(line)}H${at(lines - 1)}M${at(line)} ${edge}V${at(lines - 1)}`,
  )
  const stars = starLines[lines] ?? []
  return (
    <svg aria-hidden viewBox="0 0 100 106" className={`board-corner flex-none ${className}`}>
      <rect y="6" width="100" height="100" rx="8" className="ledge" />
      <rect width="100" height="100" rx="8" className="wood" />
      <path d={grid.join('')} className="lines" style={{ strokeWidth: Math.min(1.2, gap / 8) }} />
      {stars.flatMap((x) =>
        stars.map((y) => <circle key={`${x} ${y}`} cx={at(x)} cy={at(y)} r={gap / 7} className="point" />),
      )}
      {moves?.split(' ').map((point, turn) => {
        const [x, y] = [at(point.charCodeAt(0) - 97), at(point.charCodeAt(1) - 97)]
        return (
          <g key={point} transform={`translate(${x} ${y}) scale(${gap / 21})`}>
            <ellipse cy="3" rx="10" ry="9.5" className="shadow" />
            <circle r="10" className={turn % 2 === 0 ? 'black' : 'white'} />
            <ellipse cx="-3.4" cy="-4" rx="3.4" ry="2.2" transform="rotate(-35 -3.4 -4)" className="light" />
          </g>
        )
      })}
    </svg>
  )
})
