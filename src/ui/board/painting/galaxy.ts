import { randomFrom } from '#core/random.ts'
import {
  type BoardContext,
  type Box,
  fillCircle,
  fillOval,
  linearGradient,
  radialGradient,
  type Stops,
} from './brush.ts'
import { mix, withAlpha } from './color.ts'
import { paintFrame } from './frame.ts'

type Nebula = readonly [x: number, y: number, width: number, height: number, color: string]

const nebulae: readonly Nebula[] = [
  [0.21, 0.24, 1.05, 0.78, '#41219086'],
  [0.5, 0.61, 1.4, 0.96, '#123cadcc'],
  [0.87, 0.3, 0.7, 0.91, '#2f568159'],
]

const brightStars: readonly (readonly [x: number, y: number, brightness: number])[] = [
  [0.19, 0.12, 0.7],
  [0.43, 0.23, 0.9],
  [0.12, 0.43, 0.8],
  [0.56, 0.55, 1],
  [0.78, 0.66, 0.65],
  [0.35, 0.86, 0.55],
  [0.85, 0.14, 0.5],
]

/** A sky that is the same at every paint. Places and sizes are shares of the side. */
export function paintGalaxy(context: BoardContext, side: number, framed: boolean) {
  const random = randomFrom(147_038)
  const boxOf = (x: number, y: number, width: number, height: number): Box => ({
    x: (x - width / 2) * side,
    y: (y - height / 2) * side,
    width: width * side,
    height: height * side,
  })
  const paintNebula = ([x, y, width, height, color]: Nebula) => {
    const box = boxOf(x, y, width, height)
    const fill = radialGradient(context, box, [0, 0], 0.5, [
      [0, color],
      [1, withAlpha(color, 0)],
    ])
    fillOval(context, box, fill)
  }

  context.save()
  context.beginPath()
  context.rect(0, 0, side, side)
  context.clip()
  nebulae.forEach(paintNebula)
  for (let cloud = 0; cloud < 30; cloud++) {
    const way = cloud / 29
    const [width, height, tint] = [random(), random(), random()]
    paintNebula([
      0.02 + 0.91 * way,
      0.83 - 0.48 * way + 0.1 * Math.sin(8 * way),
      0.23 + 0.35 * width,
      0.16 + 0.22 * height,
      mix('#2436d029', '#417bcd38', tint),
    ])
  }
  paintNebula([0.52, 0.57, 0.39, 0.32, '#498be869'])

  for (let star = 0; star < 340; star++) {
    const [x, y, size, tint] = [random(), random(), random(), random()]
    fillCircle(context, x * side, y * side, side * (0.00035 + 0.001 * size), mix('#8eaae03d', '#e3edffc7', tint))
  }
  for (const [x, y, brightness] of brightStars) {
    paintNebula([x, y, 0.13 * brightness, 0.12 * brightness, '#266cefbc'])
    paintNebula([x, y, 0.065 * brightness, 0.054 * brightness, '#8ed7ffa1'])
    const spike = (box: Box, from: readonly [number, number], to: readonly [number, number]) =>
      fillOval(
        context,
        box,
        linearGradient(context, box, from, to, [
          [0, '#a6d2ff00'],
          [0.5, '#e4f2ffcb'],
          [1, '#a6d2ff00'],
        ]),
      )
    spike(boxOf(x, y, 0.055 * brightness, 0.002), [-1, 0], [1, 0])
    spike(boxOf(x, y, 0.002, 0.038 * brightness), [0, -1], [0, 1])
    fillCircle(context, x * side, y * side, 0.0018 * side * brightness, '#eff8ffe6')
  }

  if (framed) {
    const width = 0.019 * side
    const stops: Stops = [
      [0, '#444a67'],
      [0.5, '#19223c'],
      [1, '#090f22'],
    ]
    paintFrame(context, side, width, stops, '#9daac970')
  }
  context.restore()
}
