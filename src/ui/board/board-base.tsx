import { useId } from 'react'
import { boardThickness, type Projection, project } from './camera.ts'
import { mix } from './color.ts'

/** The front of the wood on which a tilted board stands, with its shadow. */
export function BoardBase({ projection, color }: { projection: Projection; color: string }) {
  const gradient = useId()
  const { side } = projection
  const left = project(projection, { x: 0, y: side })
  const right = project(projection, { x: side, y: side })
  const thickness = boardThickness(side)
  const { y } = left
  const width = right.x - left.x
  const grain = Array.from({ length: 27 }, (_, line) => left.x + (width * (line + 1)) / 28)
  const shadow = (share: number, shade: string) =>
    `drop-shadow(0 ${(share * thickness) / 2}px ${(share * thickness) / 2}px ${shade})`
  return (
    <svg
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 h-full w-full overflow-visible"
      style={{ filter: `${shadow(0.514, '#00000070')} ${shadow(0.857, '#00000040')}` }}
    >
      <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor={mix(color, '#000000', 0.14)} />
        <stop offset="0.45" stopColor={mix(color, '#000000', 0.38)} />
        <stop offset="1" stopColor={mix(color, '#000000', 0.68)} />
      </linearGradient>
      <rect x={left.x} y={y - 1} width={width} height={thickness + 1} fill={`url(#${gradient})`} />
      <path d={grain.map((x) => `M${x} ${y}v${thickness}`).join('')} stroke="#30150424" />
      <path d={`M${left.x} ${y}H${right.x}`} stroke="#f8ca7e88" strokeWidth="1.2" />
      <path d={`M${left.x} ${y + thickness}H${right.x}`} stroke="#00000055" />
    </svg>
  )
}
