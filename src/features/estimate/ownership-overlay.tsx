import type { Move } from '#core/go/stone.ts'
import { ownershipMarkers } from './ownership-markers.ts'

export interface OwnershipOverlayProps {
  readonly size: number
  readonly ownership: readonly number[]
  readonly stones: readonly Move[]
  readonly showNeutral: boolean
  /** The board's margin, as a share of its side. */
  readonly margin: number
}

const looks = {
  black: { fill: '#17181c', stroke: '#ffffff', strokeOpacity: 0.45 },
  white: { fill: '#ffffff', stroke: '#3b2a14', strokeOpacity: 0.55 },
}

/** Lies over a flat board: the surer a point is somebody's, the larger its mark. */
export function OwnershipOverlay({ size, ownership, stones, showNeutral, margin }: OwnershipOverlayProps) {
  const spacing = size - 1
  const edge = (margin * spacing) / (1 - 2 * margin)
  const side = spacing + 2 * edge
  return (
    <svg aria-hidden viewBox={`${-edge} ${-edge} ${side} ${side}`} className="h-full w-full">
      {ownershipMarkers(size, showNeutral, ownership, stones).map(({ column, row, color, strength }) => {
        if (!color)
          return <circle key={`${column},${row}`} cx={column} cy={row} r={0.09} fill="#7c4a12" opacity={0.6} />
        const width = 0.14 + 0.36 * strength
        return (
          <rect
            key={`${column},${row}`}
            x={column - width / 2}
            y={row - width / 2}
            width={width}
            height={width}
            rx={0.06}
            strokeWidth={0.04}
            opacity={0.35 + 0.65 * strength}
            {...looks[color]}
          />
        )
      })}
    </svg>
  )
}
