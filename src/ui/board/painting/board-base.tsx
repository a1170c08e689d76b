import { boardThickness, type Projection, project } from '../shape/camera.ts'
import { woodSurface } from './style.ts'

const grain = 'linear-gradient(270deg, #30150424 1px, #0000 1px) 0 0 / calc(100% / 28) 100%'
const shade = 'linear-gradient(#00000024, #00000061 45%, #000000ad)'

/** The front of the wood on which a tilted board stands. Its grain runs on from the surface. */
export function BoardBase({ projection, color }: { projection: Projection; color: string | undefined }) {
  const { side } = projection
  const left = project(projection, { x: 0, y: side })
  const right = project(projection, { x: side, y: side })
  const thickness = boardThickness(side)
  return (
    <div
      className="pointer-events-none absolute"
      style={{
        left: left.x,
        top: left.y - 1,
        width: right.x - left.x,
        height: thickness + 1,
        background: `${grain}, ${shade}, ${color ?? `${woodSurface} 0 100% / 100% auto`}`,
        boxShadow: `inset 0 1.2px #f8ca7e88, inset 0 -1px #00000055, 0 ${0.26 * thickness}px ${0.5 * thickness}px #00000070, 0 ${0.6 * thickness}px ${1.2 * thickness}px #00000040`,
      }}
    />
  )
}
