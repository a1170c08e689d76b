import { clamp } from '#core/clamp.ts'
import { type BoardPoint, pointNumber, type StoneColor } from '#core/go/stone.ts'
import { contains } from '../shape/extent.ts'
import { type BoardGeometry, placeOf } from '../shape/geometry.ts'
import { type BoardContext, drawText, squareAround, strokeCircle } from './brush.ts'
import { withAlpha } from './color.ts'
import { type BoardMark, paintMark, strokeWithHalo } from './mark.ts'
import type { BoardScene } from './scene.ts'
import { paintStone } from './stone.ts'
import type { StoneImages } from './stone-images.ts'

/** All that is to be seen at one point. */
export interface PointLook extends BoardPoint {
  territory?: StoneColor
  stone?: StoneColor
  faded?: boolean
  number?: number
  isLastMove?: boolean
  marks?: BoardMark[]
}

/** The looks of the points in sight that are not bare, by their number on the board. */
export type PointLooks = Map<number, PointLook>

export function pointLooks(scene: BoardScene): PointLooks {
  const { boardSize, extent } = scene.geometry
  const looks = new Map<number, PointLook>()
  const each = <T extends BoardPoint>(points: readonly T[], see: (look: PointLook, point: T) => void) => {
    for (const point of points) {
      if (!contains(extent, point)) continue
      const number = pointNumber(point, boardSize)
      let look = looks.get(number)
      if (!look) {
        look = { column: point.column, row: point.row }
        looks.set(number, look)
      }
      see(look, point)
    }
  }
  each(scene.territory, (look, { color }) => {
    look.territory = color
  })
  each(scene.stones, (look, { column, row, color }) => {
    look.stone = color
    look.number = scene.moveNumbers?.get(`${column},${row}`)
  })
  each(scene.dimmedPoints, (look) => {
    look.faded = true
  })
  each(scene.lastMove ? [scene.lastMove] : [], (look) => {
    look.isLastMove = true
  })
  each(scene.marks, (look, mark) => {
    look.marks = [...(look.marks ?? []), mark]
  })
  return looks
}

export function changedPoints(before: PointLooks, after: PointLooks): BoardPoint[] {
  const changed: BoardPoint[] = []
  for (const [number, look] of after) if (!sameLook(before.get(number), look)) changed.push(look)
  for (const [number, look] of before) if (!after.has(number)) changed.push(look)
  return changed
}

function sameLook(a: PointLook | undefined, b: PointLook): boolean {
  return (
    a !== undefined &&
    a.stone === b.stone &&
    a.faded === b.faded &&
    a.number === b.number &&
    a.isLastMove === b.isLastMove &&
    a.territory === b.territory &&
    (a.marks === b.marks || JSON.stringify(a.marks) === JSON.stringify(b.marks))
  )
}

const territoryColors = {
  black: { fill: '#1c19177a', line: '#111827cc' },
  white: { fill: '#ffffffb8', line: '#1e293b99' },
}

/** Paints looks kind by kind, so that no shadow falls on a mark. A stone on its way is lifted and scaled. */
export function paintLooks(
  context: BoardContext,
  geometry: BoardGeometry,
  images: StoneImages,
  looks: readonly PointLook[],
  { lift = 0, scale = 1 } = {},
) {
  const { cell, stoneRadius: radius } = geometry
  const placed = looks.map((look) => {
    const { x, y } = placeOf(geometry, look.column, look.row)
    return { look, x, y: y - lift }
  })
  for (const { look, x, y } of placed) {
    if (!look.territory) continue
    const box = squareAround(x, y, 0.44 * cell)
    context.fillStyle = territoryColors[look.territory].fill
    context.fillRect(box.x, box.y, box.width, box.height)
    strokeWithHalo(context, territoryColors[look.territory].line, Math.max(1, 0.04 * cell), () =>
      context.strokeRect(box.x, box.y, box.width, box.height),
    )
  }
  for (const { look, x, y } of placed) {
    if (!look.stone) continue
    const grain = grainOf(look)
    if (lift > 0) paintStone(context, x, y, scale * radius, look.stone, images.style, images.realistic, { grain, lift })
    else images.draw(context, look.stone, x, y, { opacity: look.faded ? 0.4 : 1, scale, grain })
    if (look.faded) {
      strokeCircle(
        context,
        x,
        y,
        radius,
        Math.max(1, 0.08 * radius),
        look.stone === 'black' ? '#ffffff66' : '#00000066',
      )
    }
  }
  for (const { look, x, y } of placed) {
    const onBlack = look.stone === 'black'
    if (look.number !== undefined) {
      const { ringsLastNumber, stones } = images.style
      // Black's jade is light.
      const onDark = onBlack && !stones.jade
      const color = onDark ? '#ffffff' : '#000000dd'
      // A dark ring would hide the number that it surrounds.
      const lastColor = ringsLastNumber ? (onDark ? '#fde047' : '#dc2626') : onDark ? '#ff8a70' : '#d92323'
      const text = String(look.number)
      // A digit is some 0.6 of the size wide; all of them stay on their stone.
      const size = clamp(0.68 * radius, 8, (1.7 * radius) / (0.6 * text.length))
      drawText(context, text, x, y, scale * size, look.isLastMove ? lastColor : color)
      if (look.isLastMove && ringsLastNumber) {
        strokeCircle(context, x, y, 0.78 * radius * scale, 0.06 * radius, withAlpha(lastColor, 0.65))
      }
    } else if (look.isLastMove) {
      strokeCircle(context, x, y, 0.42 * radius * scale, Math.max(1.5, 0.14 * radius), onBlack ? '#ffffff' : '#000000')
    }
    for (const mark of look.marks ?? []) paintMark(context, mark, x, y, radius * scale)
  }
}

/** No two shells are alike; so many different ones tell no pattern. */
const shellGrains = 5

/** Neighbours get different shells. */
export function grainOf({ column, row }: BoardPoint): number {
  return (column * 2 + row * 3) % shellGrains
}
