import { mix, withAlpha } from '#ui/board/painting/color.ts'
import type { CoachAppearance, FigurePoint } from './appearance.ts'
import type { WardrobeItem } from './wardrobe.ts'
import { cubicBezier, lerp, type WavePose } from './wave.ts'

interface ArmFrame {
  /** Each at rest and raised. */
  readonly shoulder: readonly [FigurePoint, FigurePoint]
  readonly elbow: readonly [FigurePoint, FigurePoint]
  readonly angle: readonly [number, number]
  readonly length: readonly [number, number]
  /** Half widths at the shoulder, the elbow, the middle of the forearm and the wrist. */
  readonly half: readonly [number, number, number, number]
  readonly hand: number
  readonly seamTop: FigurePoint
  readonly underarm: FigurePoint
  readonly inset: FigurePoint
}

const frames: Readonly<Record<CoachAppearance['gender'], ArmFrame>> = {
  female: {
    shoulder: [
      [232, 224],
      [230.5, 221.5],
    ],
    elbow: [
      [194, 328],
      [182, 284],
    ],
    angle: [1.83, 4.37],
    length: [80, 78],
    half: [15, 13, 13.6, 8.4],
    hand: 1.03,
    seamTop: [238, 200.5],
    underarm: [231, 274],
    inset: [0.76, 0.82],
  },
  male: {
    shoulder: [
      [212, 196],
      [210.5, 193.5],
    ],
    elbow: [
      [172, 304],
      [171, 264],
    ],
    angle: [1.76, 4.44],
    length: [78, 76],
    half: [19.6, 16.2, 16.9, 10],
    hand: 1.16,
    seamTop: [217.5, 168.5],
    underarm: [211.5, 258],
    inset: [0.82, 0.88],
  },
}

const between = ([x, y]: FigurePoint, [toX, toY]: FigurePoint, share: number): FigurePoint => [
  lerp(x, toX, share),
  lerp(y, toY, share),
]

const step = ([x, y]: FigurePoint, angle: number, length: number): FigurePoint => [
  x + Math.cos(angle) * length,
  y + Math.sin(angle) * length,
]

/** A limb with round ends that swells towards its middle. */
function limbPath(from: FigurePoint, to: FigurePoint, start: number, end: number, middle = (start + end) / 2): Path2D {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  const length = Math.max(0.0001, Math.hypot(dx, dy))
  const angle = Math.atan2(dy, dx)
  const [sideX, sideY] = [-dy / length, dx / length]
  const [middleX, middleY] = [from[0] + dx / 2, from[1] + dy / 2]
  const path = new Path2D()
  path.moveTo(from[0] - start * sideX, from[1] - start * sideY)
  path.quadraticCurveTo(
    middleX - 1.04 * middle * sideX,
    middleY - 1.04 * middle * sideY,
    to[0] - end * sideX,
    to[1] - end * sideY,
  )
  path.arc(to[0], to[1], Math.max(0.5, end), angle - Math.PI / 2, angle + Math.PI / 2)
  path.quadraticCurveTo(
    middleX + 1.04 * middle * sideX,
    middleY + 1.04 * middle * sideY,
    from[0] + start * sideX,
    from[1] + start * sideY,
  )
  path.arc(from[0], from[1], Math.max(0.5, start), angle + Math.PI / 2, angle + (3 * Math.PI) / 2)
  path.closePath()
  return path
}

/** Base, turn, length and half widths of a finger. */
type Finger = readonly [base: FigurePoint, turn: number, length: number, start: number, end: number]

interface Hand {
  readonly wrist: FigurePoint
  readonly angle: number
  readonly size: number
  readonly open: number
  readonly sway: number
}

/** From the hand's own space, fingers along x. */
function placeOnHand({ wrist, angle, size, open }: Hand): (x: number, y: number) => FigurePoint {
  const [cos, sin] = [Math.cos(angle) * size, Math.sin(angle) * size]
  return (x, y) => [wrist[0] + x * cos - y * open * sin, wrist[1] + x * sin + y * open * cos]
}

/** The palm, the thumb and four fingers, which together are a hand. */
function handPaths(hand: Hand): readonly Path2D[] {
  const { angle, size, open, sway } = hand
  const at = placeOnHand(hand)
  const palm = new Path2D()
  palm.moveTo(...at(-3.5, -7.8))
  palm.lineTo(...at(11.5, -12))
  palm.lineTo(...at(26.2, -11.2))
  palm.quadraticCurveTo(...at(31.2, 0), ...at(28, 11.8))
  palm.lineTo(...at(11, 12.8))
  palm.lineTo(...at(-3.5, 8))
  palm.closePath()
  const fingers: readonly Finger[] = [
    [[8.2, 9.6], (0.55 - 0.5 * sway) * open, 19.8, 4.4, 3.1],
    [[27.5, 8.6], 0.7 * sway + 0.09, 26.2, 3.55, 2.45],
    [[29.2, 2.9], 0.4 * sway + 0.01, 30.3, 3.7, 2.55],
    [[28.2, -2.8], -0.06 - 0.2 * sway, 27.4, 3.5, 2.4],
    [[25.8, -8.2], -0.15 - 0.6 * sway, 21.6, 3.15, 2.15],
  ]
  return [
    palm,
    ...fingers.map(([base, turn, length, start, end]) => {
      const root = at(...base)
      return limbPath(root, step(root, angle + turn, length * size), start * size, end * size)
    }),
  ]
}

/** Shapes that grow into one: their lines first, then all fills, so that only the outer line stays. */
function paintUnion(
  context: CanvasRenderingContext2D,
  paths: readonly Path2D[],
  fill: string | CanvasGradient,
  line: string,
  clip?: Path2D,
) {
  context.save()
  if (clip) context.clip(clip)
  context.strokeStyle = line
  context.lineWidth = 2.3
  context.lineJoin = 'round'
  for (const path of paths) context.stroke(path)
  context.restore()
  context.fillStyle = fill
  for (const path of paths) context.fill(path)
}

function across(context: CanvasRenderingContext2D, left: number, right: number, from: string, to: string) {
  const gradient = context.createLinearGradient(left, 0, right, 0)
  gradient.addColorStop(0, from)
  gradient.addColorStop(1, to)
  return gradient
}

const opening = cubicBezier(0, 0, 0.58, 1)

/** The arm that waves, over a body that is drawn without it. */
export function paintWavingArm(
  context: CanvasRenderingContext2D,
  pose: WavePose,
  sleeve: WardrobeItem | undefined,
  { gender, skinLight, skinShade, skinLine }: CoachAppearance,
) {
  const frame = frames[gender]
  const { raise } = pose
  const shoulder = between(...frame.shoulder, raise)
  const elbow = between(...frame.elbow, raise)
  const angle = lerp(...frame.angle, raise) + pose.forearmSwing
  const length = lerp(...frame.length, raise) * (1 - 0.08 * Math.sin(Math.PI * raise))
  const wrist = step(elbow, angle, length)
  const hand: Hand = {
    wrist,
    angle: angle + 0.14 * raise + pose.wristSwing,
    size: frame.hand,
    open: lerp(0.86, 1, opening(raise)),
    sway: pose.fingerSway,
  }
  const [shoulderHalf, elbowHalf, middleHalf, wristHalf] = frame.half
  const arm = [
    limbPath(shoulder, elbow, shoulderHalf, elbowHalf),
    limbPath(elbow, wrist, elbowHalf, wristHalf, middleHalf),
    ...handPaths(hand),
  ]
  const left = Math.min(elbow[0], wrist[0]) - 25
  const right = shoulder[0] + shoulderHalf
  paintUnion(context, arm, across(context, left, right, skinLight, skinShade), skinLine)
  paintCreases(context, hand, elbow, raise, skinLine)
  if (sleeve) paintSleeve(context, sleeve, frame, raise, { shoulder, elbow, wrist, angle })
}

function paintCreases(context: CanvasRenderingContext2D, hand: Hand, [x, y]: FigurePoint, raise: number, line: string) {
  context.strokeStyle = withAlpha(line, 0.42 * raise)
  context.lineWidth = 1.05
  context.lineCap = 'round'
  context.beginPath()
  if (raise > 0.35) {
    context.moveTo(x - 3.5, y - 2.5)
    context.quadraticCurveTo(x + 1.5, y - 1.5, x + 4.5, y + 2)
  }
  if (raise > 0.45) {
    const at = placeOnHand(hand)
    context.moveTo(...at(8.5, 3.2))
    context.quadraticCurveTo(...at(16, 7.8), ...at(22, 1.8))
    context.moveTo(...at(21.5, -7.5))
    context.quadraticCurveTo(...at(24, -0.5), ...at(23, 6.2))
  }
  context.stroke()
}

interface Joints {
  readonly shoulder: FigurePoint
  readonly elbow: FigurePoint
  readonly wrist: FigurePoint
  /** Of the forearm. */
  readonly angle: number
}

function paintSleeve(
  context: CanvasRenderingContext2D,
  { sleeveColor = '#8cb0d0', sleeveStyle = 'short', sleeveCuff }: WardrobeItem,
  { half, seamTop, underarm, inset }: ArmFrame,
  raise: number,
  { shoulder, elbow, wrist, angle }: Joints,
) {
  const [shoulderHalf, elbowHalf, middleHalf, wristHalf] = half
  const upperAngle = Math.atan2(elbow[1] - shoulder[1], elbow[0] - shoulder[0])
  const cap = new Path2D()
  const top: FigurePoint = [shoulder[0] - inset[0] * shoulderHalf, shoulder[1] - inset[1] * shoulderHalf]
  cap.moveTo(...seamTop)
  cap.lineTo(...underarm)
  cap.lineTo(...step(shoulder, upperAngle + Math.PI / 2, shoulderHalf + 1))
  cap.lineTo(...top)
  cap.quadraticCurveTo((top[0] + seamTop[0]) / 2 - 1.5, (top[1] + seamTop[1]) / 2 - 2.2, ...seamTop)
  cap.closePath()

  const isShort = sleeveStyle === 'short'
  const isRolled = sleeveStyle === 'rolled'
  const reach = isShort ? 0.62 : isRolled ? 0.4 : 0.86
  const end = isShort ? between(shoulder, elbow, reach) : between(elbow, wrist, reach)
  const endHalf = isShort
    ? lerp(shoulderHalf, elbowHalf, reach) + 2.6
    : lerp(elbowHalf, wristHalf, reach) + (isRolled ? 2 : 1.8)
  const tubes = isShort
    ? [limbPath(shoulder, end, shoulderHalf + 1.8, endHalf)]
    : [
        limbPath(shoulder, elbow, shoulderHalf + 2, elbowHalf + 2.4),
        limbPath(elbow, end, elbowHalf + 2.4, endHalf, middleHalf + 2.2),
      ]

  const line = mix(sleeveColor, '#000000', 0.26)
  // No line where the sleeve grows out of the body.
  const free = new Path2D()
  free.moveTo(-20, 0)
  free.lineTo(seamTop[0] - 3, 0)
  free.lineTo(seamTop[0] - 3, seamTop[1] + 2)
  free.lineTo(underarm[0] - 3.5, underarm[1])
  free.lineTo(underarm[0] - 3.5, 840)
  free.lineTo(-20, 840)
  const cloth = across(context, elbow[0] - 20, seamTop[0], mix(sleeveColor, '#ffffff', 0.04), sleeveColor)
  paintUnion(context, [cap, ...tubes], cloth, line, free)

  if (raise > 0.25) {
    const [x, y] = underarm
    context.strokeStyle = withAlpha(line, 0.35 * raise)
    context.lineWidth = 1.05
    context.lineCap = 'round'
    context.beginPath()
    context.moveTo(x - 7.5, y - 12)
    context.quadraticCurveTo(x - 3.5, y - 14, x - 2, y - 19)
    context.stroke()
  }
  if (!isRolled && !sleeveCuff) return
  const width = isRolled ? 5.6 : isShort ? 3.2 : 4.4
  const halfHeight = endHalf + (isRolled ? 1.2 : 0.3)
  context.save()
  context.translate(...end)
  context.rotate(isShort ? upperAngle : angle)
  context.beginPath()
  context.roundRect(-width / 2, -halfHeight, width, 2 * halfHeight, 2)
  context.fillStyle = sleeveCuff ?? mix(sleeveColor, '#ffffff', 0.14)
  context.fill()
  context.strokeStyle = line
  context.lineWidth = 0.95
  context.stroke()
  context.restore()
}
