import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { type BoardContext, drawText, squareAround } from './brush.ts'
import { placeOf } from './geometry.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'
import { contains } from './window.ts'

/** What is to be seen at one point. */
interface PointLook extends BoardPoint {
  stone?: StoneColor
  faded?: boolean
  number?: number
  territory?: StoneColor
}

/** The looks of all points that are not empty, by their number on the board. */
export type PointLooks = ReadonlyMap<number, PointLook>

/** Stones whose keys are in `moving` are left out: another layer draws them on their way. */
export function pointLooks(scene: BoardScene, moving: ReadonlySet<string>): PointLooks {
  const { boardSize, window } = scene.geometry
  const looks = new Map<number, PointLook>()
  const at = (point: BoardPoint) => {
    const number = point.row * boardSize + point.column
    let look = looks.get(number)
    if (!look) {
      look = { column: point.column, row: point.row }
      looks.set(number, look)
    }
    return look
  }
  for (const area of scene.territory) if (contains(window, area)) at(area).territory = area.color
  for (const stone of scene.stones) {
    if (!contains(window, stone) || moving.has(pointKey(stone))) continue
    const look = at(stone)
    look.stone = stone.color
    look.number = scene.moveNumbers?.get(`${stone.column},${stone.row}`)
  }
  for (const point of scene.dimmedPoints) {
    const look = looks.get(point.row * boardSize + point.column)
    if (look?.stone) look.faded = true
  }
  return looks
}

export function pointKey({ column, row }: BoardPoint): string {
  return `${column}:${row}`
}

export function changedPoints(before: PointLooks, after: PointLooks): BoardPoint[] {
  const changed: BoardPoint[] = []
  for (const [number, look] of after) if (!sameLook(before.get(number), look)) changed.push(look)
  for (const [number, look] of before) if (!after.has(number)) changed.push(look)
  return changed
}

function sameLook(a: PointLook | undefined, b: PointLook): boolean {
  return a?.stone === b.stone && a?.faded === b.faded && a?.number === b.number && a?.territory === b.territory
}

/** Beyond this many changes a full repaint costs less. */
const mostPatches = 30

export function paintStones(context: BoardContext, scene: BoardScene, images: StoneImages, looks: PointLooks) {
  const { side } = scene.geometry
  context.clearRect(0, 0, side, side)
  paintLooks(context, scene, images, [...looks.values()])
}

/**
 * Repaints the squares around the points that changed. Stones and shadows reach into their neighbours' squares, so
 * these are drawn again under a clip on whole device pixels; the result is the same as that of a full repaint.
 */
export function repaintStones(
  context: BoardContext,
  scene: BoardScene,
  images: StoneImages,
  looks: PointLooks,
  changed: readonly BoardPoint[],
) {
  if (changed.length > mostPatches) {
    paintStones(context, scene, images, looks)
    return
  }
  const { geometry } = scene
  const { boardSize, pixelRatio, cell } = geometry
  const reach = Math.ceil(0.65 * cell * pixelRatio) / pixelRatio
  for (const { column, row } of changed) {
    const { x, y } = placeOf(geometry, column, row)
    context.save()
    context.beginPath()
    context.rect(x - reach, y - reach, 2 * reach, 2 * reach)
    context.clip()
    context.clearRect(x - reach, y - reach, 2 * reach, 2 * reach)
    const around: PointLook[] = []
    for (let nearRow = row - 1; nearRow <= row + 1; nearRow++) {
      for (let nearColumn = column - 1; nearColumn <= column + 1; nearColumn++) {
        const look = looks.get(nearRow * boardSize + nearColumn)
        if (look?.column === nearColumn) around.push(look)
      }
    }
    paintLooks(context, scene, images, around)
    context.restore()
  }
}

const territoryColors = {
  black: { fill: '#1c19177a', line: '#111827cc' },
  white: { fill: '#ffffffb8', line: '#1e293b99' },
}

function paintLooks(context: BoardContext, scene: BoardScene, images: StoneImages, looks: readonly PointLook[]) {
  const { geometry } = scene
  for (const { column, row, territory } of looks) {
    if (!territory) continue
    const { x, y } = placeOf(geometry, column, row)
    const box = squareAround(x, y, 0.44 * geometry.cell)
    context.fillStyle = territoryColors[territory].fill
    context.fillRect(box.x, box.y, box.width, box.height)
    context.strokeStyle = territoryColors[territory].line
    context.lineWidth = Math.max(1, 0.04 * geometry.cell)
    context.strokeRect(box.x, box.y, box.width, box.height)
  }
  for (const { column, row, stone, faded } of looks) {
    if (!stone) continue
    const { x, y } = placeOf(geometry, column, row)
    images.draw(context, stone, x, y, { opacity: faded ? 0.4 : 1, grain: grainOf({ column, row }) })
  }
  for (const { column, row, stone, number } of looks) {
    if (!stone || number === undefined) continue
    const { x, y } = placeOf(geometry, column, row)
    paintMoveNumber(context, number, stone, x, y, geometry.stoneRadius)
  }
}

export function paintMoveNumber(
  context: BoardContext,
  number: number,
  stone: StoneColor,
  x: number,
  y: number,
  radius: number,
) {
  drawText(context, String(number), x, y, Math.max(8, 0.68 * radius), stone === 'black' ? '#ffffff' : '#000000dd')
}

/** Neighbours get different shells. */
export function grainOf({ column, row }: BoardPoint): number {
  return column * 2 + row * 3
}
