import { withAlpha } from '#ui/board/painting/color.ts'
import type { CoachAppearance } from './appearance.ts'
import { paintWavingArm } from './paint-arm.ts'
import { type ExpressionCode, paintCoachMouth } from './paint-mouth.ts'
import {
  type FigureRect,
  normaliseAccessory,
  type OutfitLoadout,
  type WardrobeCatalog,
  type WardrobeItem,
} from './wardrobe.ts'
import { lerp, type WavePose, waveGesture } from './wave.ts'

/** A coach ready to be drawn: what they wear, with every picture that it needs. */
export interface PreparedCoachOutfit {
  readonly appearance: CoachAppearance
  readonly catalog: WardrobeCatalog
  readonly loadout: OutfitLoadout
  readonly images: ReadonlyMap<string, CanvasImageSource>
}

/** Where the figure stands: `x` and `y` on the canvas show the figure's centre line at the height `focus`. */
export interface FigurePlace {
  readonly x: number
  readonly y: number
  readonly scale: number
  readonly focus: number
}

export interface FigureStage {
  readonly rect?: FigureRect | undefined
  /** From the whole body, 0, to a close-up, 1. */
  readonly zoom: number
  /** How far a panel beside the figure is open, from 0 to 1. */
  readonly panelShift: number
}

/** A room around the coach, with the light and the breath in it. */
export interface FigureRoom {
  readonly paint: (context: CanvasRenderingContext2D, place: FigurePlace) => void
  /** Each axis from -1 to 1. */
  readonly tilt: { readonly x: number; readonly y: number }
  readonly breath: number
}

export interface FigureFrame {
  readonly width: number
  readonly height: number
  readonly framing: 'closeUp' | 'fullBody' | FigureStage
  readonly expression: ExpressionCode
  /** 0 open, 1 half, 2 closed. */
  readonly blink: 0 | 1 | 2
  readonly speech?: { readonly open: number; readonly shape: number } | undefined
  /** Seconds since the wave began. */
  readonly waveTime?: number | undefined
  readonly room?: FigureRoom | undefined
}

export const figureSize = { width: 480, height: 840 }
const centreLine = 285
const feet = 790
const fullBody: FigureRect = { x: 0, y: 0, ...figureSize }

/** The head with this face, these lids and this mouth on the coach's sheet. */
export function headCellRect(
  { largeHeadCells }: CoachAppearance,
  expression: ExpressionCode,
  blink: 0 | 1 | 2,
  speaks: boolean,
): FigureRect {
  if (largeHeadCells) {
    const column = (speaks ? 2 : 0) + (blink === 2 ? 1 : 0)
    return { x: 300 * column, y: 300 * expression, width: 300, height: 300 }
  }
  const mouth = speaks ? 3 : [0, 1, 0, 2][expression]!
  const index = expression * 12 + blink * 4 + mouth
  return { x: 188 * (index % 8) + 2, y: 234 * Math.floor(index / 8) + 2, width: 184, height: 230 }
}

function stagePlace({ width, height }: FigureFrame, { rect, zoom, panelShift }: FigureStage): FigurePlace {
  const scale = rect
    ? Math.max(0, Math.min(rect.height / feet, rect.width / figureSize.width))
    : Math.min((height - 205) / 775, width * 0.00192)
  const foot = rect ? rect.y + rect.height : 0.875 * height
  const middle = rect ? rect.y + rect.height / 2 : 0.43 * height
  return {
    x: rect ? rect.x + rect.width / 2 : lerp(0.5 * width, (width - 178) * 0.62, panelShift),
    y: lerp(foot, middle, zoom),
    scale: lerp(scale, 1.92 * scale, zoom),
    focus: lerp(feet, 192, zoom),
  }
}

/** Turns the canvas into figure space. */
function frameFigure(context: CanvasRenderingContext2D, { appearance }: PreparedCoachOutfit, frame: FigureFrame) {
  const { width, height, framing, room } = frame
  if (typeof framing === 'string') {
    const shown = framing === 'closeUp' ? appearance.closeUpRect : fullBody
    context.scale(width / shown.width, height / shown.height)
    context.translate(-shown.x, -shown.y)
    room?.paint(context, { x: centreLine, y: feet, scale: 1, focus: feet })
    return
  }
  const place = stagePlace(frame, framing)
  room?.paint(context, place)
  context.translate(place.x, place.y)
  context.scale(place.scale, place.scale)
  context.translate(-centreLine, -place.focus)
}

export function paintCoachFigure(context: CanvasRenderingContext2D, outfit: PreparedCoachOutfit, frame: FigureFrame) {
  const { room, framing, waveTime } = frame
  const wave = waveGesture(framing === 'closeUp' ? -1 : (waveTime ?? -1))
  context.save()
  context.beginPath()
  context.rect(0, 0, frame.width, frame.height)
  context.clip()
  context.imageSmoothingQuality = 'high'
  frameFigure(context, outfit, frame)
  if (room) paintFeetShadows(context, room)
  paintBody(context, outfit, wave, room)
  paintHead(context, outfit, frame, wave)
  if (room && (room.tilt.x !== 0 || room.tilt.y !== 0)) paintSheen(context, room)
  context.restore()
}

function itemOf({ catalog }: PreparedCoachOutfit, id: string): WardrobeItem {
  const item = catalog.itemsById.get(id)
  if (!item) throw new Error(`Nobody can wear ${id}`)
  return item
}

function accessoryOf({ catalog, loadout }: PreparedCoachOutfit): WardrobeItem | undefined {
  return catalog.itemsById.get(normaliseAccessory(loadout).accessory ?? '')
}

function drawPicture(
  context: CanvasRenderingContext2D,
  { images }: PreparedCoachOutfit,
  name: string,
  { x, y, width, height }: FigureRect,
) {
  const image = images.get(name)
  if (!image) throw new Error(`The picture ${name} is missing`)
  context.drawImage(image, x, y, width, height)
}

/** What lies on the body, from the skin outwards. */
function clothes(outfit: PreparedCoachOutfit): readonly WardrobeItem[] {
  const { shoes, dress, top, bottom } = outfit.loadout
  const accessory = accessoryOf(outfit)
  const worn = [shoes, ...(dress ? [dress] : [bottom, top])].filter((id) => id !== undefined)
  return [...worn.map((id) => itemOf(outfit, id)), ...(accessory && !accessory.onHead ? [accessory] : [])].sort(
    (a, b) => a.order - b.order,
  )
}

function paintBody(
  context: CanvasRenderingContext2D,
  outfit: PreparedCoachOutfit,
  wave: WavePose,
  room: FigureRoom | undefined,
) {
  const { catalog, loadout, appearance } = outfit
  context.save()
  if (room) {
    context.translate(2.2 * room.tilt.x, room.tilt.y)
    context.translate(0, feet)
    context.scale(1, 1 + 0.0045 * room.breath)
    context.translate(0, -feet)
  }
  const { backAsset, backRect } = itemOf(outfit, loadout.hair)
  if (backAsset && backRect) drawPicture(context, outfit, backAsset, backRect)
  const [bodies, body] = wave.active
    ? [catalog.waveBodies, `body_wave_${appearance.id}`]
    : [catalog.bodies, `body_${appearance.id}`]
  drawPicture(context, outfit, body, bodies[body]!)
  const layers = clothes(outfit)
  for (const { asset, dstRect, waveAsset, waveDstRect } of layers) {
    const rect = (wave.active ? waveDstRect : undefined) ?? dstRect
    if (rect) drawPicture(context, outfit, (wave.active ? waveAsset : undefined) ?? asset, rect)
  }
  if (wave.active) {
    const sleeve = layers.find((item) => item.sleeveStyle)
    paintWavingArm(context, wave, sleeve, appearance)
  }
  context.restore()
}

function paintHead(context: CanvasRenderingContext2D, outfit: PreparedCoachOutfit, frame: FigureFrame, wave: WavePose) {
  const { appearance, loadout, images } = outfit
  const { speech, room, expression, blink } = frame
  const [pivotX, pivotY] = appearance.headPivot
  const { asset } = itemOf(outfit, loadout.hair)
  const sheet = images.get(asset)
  if (!sheet) throw new Error(`The picture ${asset} is missing`)
  context.save()
  if (room || wave.active) {
    const down = (room ? 1.8 * room.tilt.y - 1.6 * room.breath : 0) + (speech ? 0.7 * speech.open : 0) + wave.headLift
    const turn = (room ? 0.018 * room.tilt.x : 0) + (speech ? 0.004 * speech.shape * speech.open : 0) + wave.headTilt
    context.translate(pivotX + (room ? 3.6 * room.tilt.x : 0), pivotY + down)
    context.rotate(turn)
    context.translate(-pivotX, -pivotY)
  }
  const cell = headCellRect(appearance, expression, blink, speech !== undefined)
  const { x, y, width, height } = appearance.headRect
  context.drawImage(sheet, cell.x, cell.y, cell.width, cell.height, x, y, width, height)
  const accessory = accessoryOf(outfit)
  if (accessory?.onHead) paintOnHead(context, outfit, accessory)
  if (speech) paintCoachMouth(context, appearance.mouth, expression, speech.shape, speech.open)
  context.restore()
}

function paintOnHead(
  context: CanvasRenderingContext2D,
  outfit: PreparedCoachOutfit,
  { id, asset, dstRect, accessoryAngle }: WardrobeItem,
) {
  if (!dstRect) throw new Error(`${id} has no place on the head`)
  const { x, y, width, height } = dstRect
  context.save()
  context.translate(x + width / 2, y + height / 2)
  context.rotate(accessoryAngle)
  drawPicture(context, outfit, asset, { x: -width / 2, y: -height / 2, width, height })
  context.restore()
}

/** Left, top, right, bottom, and how soft. */
const feetShadows = [
  { box: [178, 780, 392, 806], color: '#4a3216', alpha: 30, blur: 6 },
  { box: [204, 786, 264, 800], color: '#382410', alpha: 52, blur: 4 },
  { box: [306, 786, 366, 800], color: '#382410', alpha: 52, blur: 4 },
] as const

function paintFeetShadows(context: CanvasRenderingContext2D, { tilt }: FigureRoom) {
  context.save()
  context.translate(-3.5 * tilt.x, -1.5 * tilt.y)
  const { a: scale } = context.getTransform()
  for (const { box, color, alpha, blur } of feetShadows) {
    const [left, top, right, bottom] = box
    context.filter = `blur(${blur * scale}px)`
    context.fillStyle = withAlpha(color, alpha / 255)
    context.beginPath()
    context.ellipse((left + right) / 2, (top + bottom) / 2, (right - left) / 2, (bottom - top) / 2, 0, 0, 2 * Math.PI)
    context.fill()
  }
  context.restore()
}

function paintSheen(context: CanvasRenderingContext2D, { tilt }: FigureRoom) {
  context.save()
  context.translate(16 * tilt.x, 8 * tilt.y)
  const light = context.createLinearGradient(-60, -60, 540, 900)
  light.addColorStop(0.28, '#ffffff00')
  light.addColorStop(0.48, withAlpha('#ffffff', 30 / 255))
  light.addColorStop(0.68, '#ffffff00')
  context.fillStyle = light
  context.fillRect(-60, -60, 600, 960)
  context.restore()
}
