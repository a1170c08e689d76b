import { expect, test } from 'vitest'
import { cameraShot, project } from './camera.ts'
import { cropExtent, regionAround, wholeBoard } from './extent.ts'
import { boardGeometry, placeOf, pointAt } from './geometry.ts'

const corner = { top: 12, left: 13, bottom: 18, right: 18 }

test.each([
  ['9 lines', 9, wholeBoard(9), 0],
  ['13 lines, turned', 13, wholeBoard(13), 1],
  ['19 lines, upside down', 19, wholeBoard(19), 2],
  ['a corner, turned', 19, cropExtent(19, corner, 1), 3],
  ['one point', 5, { top: 2, left: 2, bottom: 2, right: 2 }, 0],
] as const)('a tap finds each point up to half the way to the next: %s', (_, size, extent, quarterTurns) => {
  const geometry = boardGeometry(387.4, size, extent, quarterTurns, 0.065, 2.625)
  for (let row = extent.top; row <= extent.bottom; row++) {
    for (let column = extent.left; column <= extent.right; column++) {
      const { x, y } = placeOf(geometry, column, row)
      for (const share of [0, 0.47, -0.47]) {
        const reach = share * Math.min(geometry.cell, geometry.side - 4)
        expect(pointAt(geometry, { x: x + reach, y: y - reach })).toEqual({ column, row })
      }
    }
  }
})

test('the margin holds no point, and halfway belongs to the higher line', () => {
  const geometry = boardGeometry(1000, 9, wholeBoard(9), 0, 0.1)
  expect(geometry.cell).toBe(100)
  expect(pointAt(geometry, { x: 40, y: 300 })).toBeNull()
  expect(pointAt(geometry, { x: 951, y: 300 })).toBeNull()
  expect(pointAt(geometry, { x: 150, y: 149 })).toEqual({ column: 1, row: 0 })
})

test.each([
  ['no region', 19, null, 1, wholeBoard(19)],
  ['the zoom onto a corner point', 19, regionAround({ column: 0, row: 0 }, 19), 1, [0, 0, 5, 5]],
  ['a wide region becomes square', 19, { top: 4, left: 2, bottom: 5, right: 9 }, 0, [1, 2, 8, 9]],
  ['at the edge the square moves in', 19, { top: 17, left: 2, bottom: 18, right: 9 }, 1, [9, 1, 18, 10]],
  ['edges in the wrong order', 19, { top: 9, left: 9, bottom: 3, right: 3 }, 0, [3, 3, 9, 9]],
  ['the whole board after the margin', 9, { top: 1, left: 1, bottom: 7, right: 7 }, 1, wholeBoard(9)],
])('crops: %s', (_, size, region, margin, expected) => {
  const extent = Array.isArray(expected)
    ? { top: expected[0], left: expected[1], bottom: expected[2], right: expected[3] }
    : expected
  expect(cropExtent(size, region, margin)).toEqual(extent)
})

test('a tilted board keeps its edges where they are told', () => {
  const projection = { side: 400, vanishing: 0.5, x: 0, y: 0 }
  const [farLeft, farRight] = [project(projection, { x: 0, y: 0 }), project(projection, { x: 400, y: 0 })]
  expect(farLeft.x).toBeCloseTo(52)
  expect(farLeft.y).toBeCloseTo(52)
  expect(farRight.x).toBeCloseTo(348)
  const nearRight = project(projection, { x: 400, y: 400 })
  expect(nearRight.x).toBeGreaterThan(farRight.x)
  expect(nearRight.y).toBeLessThan(400)
})

test.each([
  ['a corner', corner, 0],
  ['a turned corner', corner, 1],
  ['the middle', { top: 6, left: 6, bottom: 12, right: 12 }, 0],
])('the camera shows every point of the extent and fades where the board goes on: %s', (name, extent, quarterTurns) => {
  const box = { width: 360, height: 300 }
  const { projection, fades } = cameraShot(box, 19, extent, quarterTurns, 0.065)
  const geometry = boardGeometry(projection.side, 19, wholeBoard(19), quarterTurns)
  for (const row of [extent.top, extent.bottom]) {
    for (const column of [extent.left, extent.right]) {
      const { x, y } = project(projection, placeOf(geometry, column, row))
      expect(x).toBeGreaterThan(0)
      expect(x).toBeLessThan(box.width)
      expect(y).toBeGreaterThan(0)
      expect(y).toBeLessThan(box.height)
    }
  }
  expect(fades.top).toBeGreaterThan(0)
  expect(fades.bottom > 0).toBe(name === 'the middle')
})

test('nine lines in the middle of a phone are as large as a fingertip, though the edge is near', () => {
  const { projection } = cameraShot(
    { width: 390, height: 390 },
    13,
    { top: 2, left: 2, bottom: 10, right: 10 },
    0,
    0.05,
  )
  const [left, right] = [2, 10].map((column) =>
    project(projection, placeOf(boardGeometry(projection.side, 13, wholeBoard(13), 0, 0.05), column, 6)),
  )
  expect((right!.x - left!.x) / 8).toBeGreaterThan(32)
})

test('a whole board stands close to what lies below it on a phone, and in the middle of a tablet', () => {
  const roomAround = (width: number, height: number) => {
    const { projection } = cameraShot({ width, height }, 9, wholeBoard(9), 0, 0.065)
    const [far, near] = [0, projection.side].map((y) => project(projection, { x: 0, y }).y)
    return { above: far!, below: height - near! }
  }
  const phone = roomAround(390, 390)
  expect(phone.below).toBeLessThan(phone.above / 2)
  const tablet = roomAround(620, 710)
  expect(Math.abs(tablet.below - tablet.above)).toBeLessThan(10)
})
