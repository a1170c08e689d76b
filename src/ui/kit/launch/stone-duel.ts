import { clamp } from '#core/clamp.ts'

/** The picture is laid out on a square of this side, its origin in the middle, y pointing up. */
const sceneSide = 960
const stoneRadius = 88
const groundY = -91

const approachSeconds = 0.65
const stagger = 0.1
const bounceHeight = 33
const settledClock = 6.4

type Rgb = readonly [number, number, number]

const sides = [
  {
    sign: -1,
    dark: [6, 8, 9] as Rgb,
    light: [51, 61, 77] as Rgb,
    highlight: 0.32,
    eye: '#fffcf0',
    pupil: '#0a111a',
    mouth: 'rgb(237 242 255 / 0.85)',
  },
  {
    sign: 1,
    dark: [163, 176, 194] as Rgb,
    light: [255, 254, 247] as Rgb,
    highlight: 0.65,
    eye: '#141c29',
    pupil: undefined,
    mouth: 'rgb(38 48 63 / 0.85)',
  },
] as const

type Side = (typeof sides)[number]

interface Pose {
  readonly x: number
  readonly lift: number
  readonly tilt: number
  readonly squash: number
  readonly blink: number
}

/** A black and a white stone roll up to each other, bump, and stay together; `bare` on whatever lies below. */
export function paintStoneDuel(
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  clock: number,
  { still = false, bare = false } = {},
): void {
  const time = still ? settledClock : clock
  const scale = Math.sqrt(width * height) / sceneSide
  context.save()
  if (bare) {
    context.clearRect(0, 0, width, height)
  } else {
    context.fillStyle = '#fff8e8'
    context.fillRect(0, 0, width, height)
  }
  context.translate(width / 2, height / 2)
  context.scale(scale, -scale)
  const poses = sides.map((side, index) => poseAt(time - index * stagger, side.sign))
  sides.forEach((side, index) => {
    paintShadow(context, poses[index]!, bare ? 10 : 10 * side.sign)
  })
  if (!still) {
    paintGlow(context, time)
    paintSparkles(context, time)
  }
  sides.forEach((side, index) => {
    paintStone(context, side, poses[index]!)
  })
  context.restore()
}

const smooth = (x: number) => clamp(x) ** 2 * (3 - 2 * clamp(x))

function poseAt(time: number, sign: number): Pose {
  const approach = smooth(time / approachSeconds)
  const after = Math.max(time - approachSeconds, 0)
  const wobble = Math.sin(18 * after) * Math.exp(-8 * after)
  const sway = Math.sin(after * 1.7 + sign) * smooth(after)
  return {
    x: sign * (90 + 430 * (1 - approach) + 16 * wobble),
    lift: bounceHeight * Math.sin(Math.PI * clamp(after / 0.42)),
    tilt: -sign * (2.6 * (1 - approach) + 0.16 * wobble) + 0.035 * sway,
    squash: 1 - 0.1 * wobble + 0.008 * sway,
    blink: 1 - 0.9 * pulse((after + sign * 0.2 + 2.4) % 2.9),
  }
}

/** Rises, holds and falls within 0.3 seconds. */
function pulse(time: number): number {
  return time < 0.165 ? smooth(time / 0.075) : 1 - smooth((time - 0.165) / 0.135)
}

function paintShadow(context: CanvasRenderingContext2D, { x, lift }: Pose, inFront: number) {
  const gradient = context.createRadialGradient(0, 0, 0, 0, 0, 1)
  for (let stop = 0; stop <= 12; stop++) {
    const alpha = (0.16 - 0.0018 * lift) * (1 - (stop / 12) ** 2) ** 2
    gradient.addColorStop(stop / 12, `rgb(56 71 87 / ${alpha})`)
  }
  context.save()
  context.translate(x, groundY - inFront)
  context.scale(73 * (1 - lift / 130), 12.5 * (1 - lift / 170))
  context.fillStyle = gradient
  disc(context, 0, 0, 1, 1)
  context.restore()
}

function paintGlow(context: CanvasRenderingContext2D, time: number) {
  const part = clamp((time - 0.62) / 0.8)
  context.strokeStyle = `rgb(205 140 40 / ${0.26 * Math.sin(Math.PI * part)})`
  context.lineWidth = 1.3
  context.beginPath()
  context.ellipse(0, groundY, 155 * (0.7 + 0.3 * part), 31 * (0.7 + 0.3 * part), 0, 0, 2 * Math.PI)
  context.stroke()
}

function paintSparkles(context: CanvasRenderingContext2D, time: number) {
  for (let index = 0; index < 6; index++) {
    const part = clamp((time - 0.57 - 0.065 * index) / 0.75)
    if (part === 0 || part === 1) continue
    const row = Math.floor(index / 2)
    const centreX = (index % 2 ? 1 : -1) * (194 + 17 * row + 14 * part)
    const centreY = 26 + 34 * row + 24 * part
    const size = index % 2 ? 8.5 : 5.5
    context.fillStyle = `rgb(224 154 48 / ${0.72 * Math.sin(Math.PI * part)})`
    context.beginPath()
    for (let point = 0; point < 64; point++) {
      const angle = (point / 64) * 2 * Math.PI
      const radius = size * (0.26 + 0.74 * Math.abs(Math.cos(2 * angle)) ** 5)
      context.lineTo(centreX + radius * Math.cos(angle), centreY + radius * Math.sin(angle))
    }
    context.fill()
  }
}

function paintStone(context: CanvasRenderingContext2D, side: Side, { x, lift, tilt, squash, blink }: Pose) {
  context.save()
  context.translate(x, lift - stoneRadius * (1 - squash))
  context.scale(2 - squash, squash)
  context.drawImage(sphere(side), -stoneRadius, -stoneRadius, 2 * stoneRadius, 2 * stoneRadius)
  context.rotate(tilt)
  context.translate(-side.sign * 12, 4)
  for (const eyeX of [-24, 24]) {
    context.save()
    context.translate(eyeX, 14)
    context.scale(1, blink)
    context.fillStyle = side.eye
    disc(context, 0, 0, 10, 14)
    if (side.pupil) {
      context.fillStyle = side.pupil
      disc(context, -side.sign * 3, -1, 5.5, 8)
    }
    context.fillStyle = '#fff'
    disc(context, -side.sign * 3 - 2, 5, 2.2, 3)
    context.restore()
  }
  context.strokeStyle = side.mouth
  context.lineWidth = 3.2
  context.lineCap = 'round'
  context.beginPath()
  context.ellipse(0, -6, 13, 9.5, 0, 3.578, 5.847)
  context.stroke()
  context.restore()
}

function disc(context: CanvasRenderingContext2D, x: number, y: number, radiusX: number, radiusY: number) {
  context.beginPath()
  context.ellipse(x, y, radiusX, radiusY, 0, 0, 2 * Math.PI)
  context.fill()
}

const spheres = new WeakMap<Side, HTMLCanvasElement>()

/** A ball lit from the upper left, computed once for each colour; its rows run upwards like the scene. */
function sphere(side: Side): HTMLCanvasElement {
  const made = spheres.get(side)
  if (made) return made
  const size = 4 * stoneRadius
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = size
  const context = canvas.getContext('2d')!
  const image = context.createImageData(size, size)
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      const x = ((column + 0.5) / size) * 2 - 1
      const y = ((row + 0.5) / size) * 2 - 1
      const distance = Math.hypot(x, y)
      if (distance > 1) continue
      const z = Math.sqrt(1 - distance ** 2)
      const lit = smooth(0.42 + 0.58 * (-0.36 * x + 0.58 * y + 0.73 * z))
      const shine = side.highlight * Math.exp(-((x + 0.32) ** 2 + (y - 0.52) ** 2) / 0.06)
      for (let channel = 0; channel < 3; channel++) {
        const body = side.dark[channel]! + (side.light[channel]! - side.dark[channel]!) * lit
        image.data[(row * size + column) * 4 + channel] = body + (255 - body) * shine
      }
      image.data[(row * size + column) * 4 + 3] = 255 * clamp(((1 - distance) * size) / 3)
    }
  }
  context.putImageData(image, 0, 0)
  spheres.set(side, canvas)
  return canvas
}
