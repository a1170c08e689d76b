import type { StoneColor } from '#core/go/stone.ts'
import { type BoardContext, fillCircle, fillOval, radialGradient, squareAround, strokeCircle } from './brush.ts'
import type { StoneStyle } from './style.ts'

const gems = {
  jade: {
    reach: 1.05,
    black: { middle: '#64c58a', rim: '#7be9a956', glow: '#7ae99c45' },
    white: { middle: '#deeff2', glow: '#ffffff55' },
  },
  amber: {
    reach: 0.82,
    black: { middle: '#8d1c10', rim: '#75291678', glow: '#e65d2142' },
    white: { middle: '#f0ebd7', glow: '#ffffff55' },
  },
}

/** A polished gem: light enters at the upper left and glows at the bottom. */
export function paintGemStone(
  context: BoardContext,
  x: number,
  y: number,
  radius: number,
  color: StoneColor,
  stones: StoneStyle,
  lift: number,
) {
  const gem = stones.amber ? gems.amber : gems.jade
  const black = color === 'black'
  const [light, dark] = black ? [stones.blackLight, stones.blackDark] : [stones.whiteLight, stones.whiteDark]
  const box = squareAround(x, y, 2 * radius)

  // Safari has no canvas filters, so the blur is a gradient.
  const [shadowX, shadowY] = [x + 0.1 * radius, y + lift + 0.2 * radius]
  const shadow = radialGradient(context, squareAround(shadowX, shadowY, 2.5 * radius), [0, 0], 0.5, [
    [0, '#080f1485'],
    [0.58, '#080f1480'],
    [0.77, '#080f1442'],
    [1, '#080f1400'],
  ])
  fillCircle(context, shadowX, shadowY, 1.25 * radius, shadow)

  const body = radialGradient(context, box, [-0.3, -0.4], gem.reach, [
    [0, light],
    [0.52, gem[color].middle],
    [1, dark],
  ])
  fillCircle(context, x, y, radius, body)
  strokeCircle(context, x, y, 0.96 * radius, 0.055 * radius, black ? gem.black.rim : stones.whiteRim)

  const glow = radialGradient(context, box, [0.15, 0.72], 0.66, [
    [0, gem[color].glow],
    [1, '#ffffff00'],
  ])
  fillCircle(context, x, y, radius, glow)

  const glossBox = {
    x: x - 0.655 * radius,
    y: y - 0.64 * radius,
    width: 0.75 * radius,
    height: 0.48 * radius,
  }
  const gloss = radialGradient(context, glossBox, [0, 0], 0.5, [
    [0, '#ffffffb3'],
    [1, '#ffffff00'],
  ])
  fillOval(context, glossBox, gloss)

  if (stones.amber) {
    const spark = { x: x - 0.42 * radius, y: y - 0.545 * radius, width: 0.24 * radius, height: 0.15 * radius }
    fillOval(context, spark, '#fff4ddd9')
    fillCircle(context, x + 0.49 * radius, y + 0.28 * radius, 0.075 * radius, '#fff4dda6')
  }
}
