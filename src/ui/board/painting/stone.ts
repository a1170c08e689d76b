import type { StoneColor } from '#core/go/stone.ts'
import { type BoardContext, fillCircle, radialGradient, type Stops, squareAround, strokeCircle } from './brush.ts'
import { luminance } from './color.ts'
import { paintGemStone } from './gem-stone.ts'
import type { BoardStyle } from './style.ts'

/** Draws a stone with its shadow, lit from the upper left. While it is `lift` high, the shadow waits on the board. */
export function paintStone(
  context: BoardContext,
  x: number,
  y: number,
  radius: number,
  color: StoneColor,
  style: BoardStyle,
  realistic: boolean,
  { grain = 0, lift = 0 } = {},
) {
  if (style.stones.jade || style.stones.amber) paintGemStone(context, x, y, radius, color, style.stones, lift)
  else if (realistic) paintRealisticStone(context, x, y, radius, color, grain, lift)
  else paintPlainStone(context, x, y, radius, color, style, lift)
  if (color === 'black' && !style.stones.jade && !style.stones.amber && luminance(style.surfaceStart) < 0.1) {
    strokeCircle(context, x, y, 0.97 * radius, Math.max(1, 0.08 * radius), '#ffffff7a')
  }
}

const liftedShadow: Stops = [
  [0, '#38221199'],
  [0.66, '#38221170'],
  [1, '#38221100'],
]

function paintPlainStone(
  context: BoardContext,
  x: number,
  y: number,
  radius: number,
  color: StoneColor,
  { woodTexture, stones }: BoardStyle,
  lift: number,
) {
  if (woodTexture && !stones.solidFill) {
    const [shadowX, shadowY] = [x + 0.12 * radius, y + lift + 0.2 * radius]
    const box = squareAround(shadowX, shadowY, 2.32 * radius)
    fillCircle(context, shadowX, shadowY, 1.16 * radius, radialGradient(context, box, [0, 0], 0.5, liftedShadow))
  } else {
    fillCircle(context, x + 0.08 * radius, y + lift + 0.12 * radius, radius, '#00000033')
  }

  const box = squareAround(x, y, 2 * radius)
  const body = (light: string, dark: string, center: readonly [number, number], reach: number) =>
    stones.solidFill
      ? dark
      : radialGradient(context, box, center, reach, [
          [0, light],
          [1, dark],
        ])
  if (color === 'black') {
    fillCircle(context, x, y, radius, body(stones.blackLight, stones.blackDark, [-0.32, -0.36], 0.95))
    if (!stones.solidFill) {
      fillCircle(context, x - 0.28 * radius, y - 0.32 * radius, 0.18 * radius, '#ffffff22')
    }
  } else {
    fillCircle(context, x, y, radius, body(stones.whiteLight, stones.whiteDark, [-0.36, -0.42], 1))
    strokeCircle(context, x, y, radius, Math.max(1, 0.06 * radius), stones.whiteRim)
  }
}

interface Shading {
  readonly body: Stops
  readonly light: readonly [number, number]
  readonly reach: number
  readonly reflection: Stops
  readonly reflectionAt: readonly [number, number]
  readonly reflectionReach: number
  readonly highlight: string
  readonly belly: string
  readonly rim: string
  readonly rimWidth: number
}

const slate: Shading = {
  body: [
    [0, '#4a5058'],
    [0.48, '#1a1d22'],
    [1, '#07080a'],
  ],
  light: [-0.34, -0.38],
  reach: 0.96,
  reflection: [
    [0, '#f5c27822'],
    [1, '#f5c27800'],
  ],
  reflectionAt: [0.45, 0.58],
  reflectionReach: 0.55,
  highlight: '#ffffff3d',
  belly: '#020303',
  rim: '#07080a',
  rimWidth: 0.75,
}

const shell: Shading = {
  body: [
    [0, '#ffffff'],
    [0.58, '#f7f4ec'],
    [1, '#dad3c5'],
  ],
  light: [-0.36, -0.4],
  reach: 1.02,
  reflection: [
    [0, '#7c6f5b00'],
    [1, '#7c6f5b2a'],
  ],
  reflectionAt: [0.32, 0.44],
  reflectionReach: 0.78,
  highlight: '#ffffffb8',
  belly: '#a79c88',
  rim: '#8c827299',
  rimWidth: 0.85,
}

const softShadow: Stops = [
  [0, '#2e1a0ab0'],
  [0.6, '#2e1a0a7a'],
  [0.8, '#2e1a0a2e'],
  [1, '#2e1a0a00'],
]

/** Slate and shell, as they lie on a real board. */
function paintRealisticStone(
  context: BoardContext,
  x: number,
  pointY: number,
  radius: number,
  color: StoneColor,
  grain: number,
  lift: number,
) {
  const shading = color === 'black' ? slate : shell
  const [shadowX, shadowY] = [x + 0.16 * radius, pointY + lift + 0.2 * radius]
  const shadowBox = squareAround(shadowX, shadowY, 2.5 * radius)
  fillCircle(context, shadowX, shadowY, 1.25 * radius, radialGradient(context, shadowBox, [0, 0], 0.5, softShadow))
  fillCircle(context, x + 0.03 * radius, pointY + lift + 0.08 * radius, 0.99 * radius, '#1c0f0552')

  // Seen from the player's side, a stone's belly stands over the board and shows its lower half.
  const y = pointY - 0.07 * radius
  fillCircle(context, x, pointY + 0.01 * radius, 0.985 * radius, shading.belly)

  const box = squareAround(x, y, 2 * radius)
  fillCircle(context, x, y, radius, radialGradient(context, box, shading.light, shading.reach, shading.body))
  if (color === 'white') paintShellGrain(context, x, y, radius, grain)
  const { reflectionAt, reflectionReach, reflection } = shading
  fillCircle(context, x, y, radius, radialGradient(context, box, reflectionAt, reflectionReach, reflection))

  context.save()
  context.translate(x - 0.27 * radius, y - 0.33 * radius)
  context.rotate(-0.55)
  context.scale(1, 0.57)
  const glint = radialGradient(context, squareAround(0, 0, 0.56 * radius), [0, 0], 0.5, [
    [0, shading.highlight],
    [1, '#ffffff00'],
  ])
  fillCircle(context, 0, 0, 0.28 * radius, glint)
  context.restore()
  strokeCircle(context, x, y, radius, shading.rimWidth, shading.rim)
}

/** The growth lines of a clam's shell: shallow arcs, each stone cut from another place. */
function paintShellGrain(context: BoardContext, x: number, y: number, radius: number, grain: number) {
  context.save()
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.clip()
  context.translate(x, y)
  context.rotate(0.5 + grain * 1.9)
  context.strokeStyle = '#a8977a2b'
  context.lineWidth = 0.035 * radius
  const distance = 0.17 + 0.02 * (grain % 3)
  for (let line = -6; line <= 6; line++) {
    context.beginPath()
    context.arc(0, (line * distance - 3.2) * radius, 3.2 * radius, 0.25 * Math.PI, 0.75 * Math.PI)
    context.stroke()
  }
  context.restore()
}
