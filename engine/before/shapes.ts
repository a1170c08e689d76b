import type { Board } from '../board.ts'
import { EDGE, LARGEST_BOARD, POINTS, ROW } from '../points.ts'
import { Random } from '../random.ts'

/** How far from its middle a shape of each size reaches, measured as `distance` does. */
export const SHAPE_SIZES = [3, 4, 6, 8, 10, 12, 14] as const

const REACH = 7
const WIDTH = LARGEST_BOARD + 2 * REACH

/** A distance between straight and diagonal counting: 2 for a neighbour, 3 for a diagonal one, 4 for a jump. */
export function distance(dx: number, dy: number): number {
  const x = Math.abs(dx)
  const y = Math.abs(dy)
  return x + y + Math.max(x, y)
}

const SYMMETRIES: readonly ((x: number, y: number) => readonly [number, number])[] = [
  (x, y) => [x, y],
  (x, y) => [-x, y],
  (x, y) => [x, -y],
  (x, y) => [-x, -y],
  (x, y) => [y, x],
  (x, y) => [-y, x],
  (x, y) => [y, -x],
  (x, y) => [-y, -x],
]

/** The points of the largest shape, the nearest first, with the end of each size among them. */
const { steps, ends, keys } = layOutShape()

function layOutShape() {
  const points: { x: number; y: number; far: number }[] = []
  for (let y = -REACH; y <= REACH; y++) {
    for (let x = -REACH; x <= REACH; x++) {
      const far = distance(x, y)
      if (far > 0 && far <= SHAPE_SIZES.at(-1)!) points.push({ x, y, far })
    }
  }
  points.sort((a, b) => a.far - b.far)
  const index = new Map(points.map(({ x, y }, i) => [`${x},${y}`, i]))
  const random = new Random(361)
  const own = Int32Array.from({ length: points.length * 4 }, () => random.below(2 ** 32) | 0)
  const turned = new Int32Array(points.length * 4 * 8)
  points.forEach(({ x, y }, i) => {
    for (let stone = 1; stone < 4; stone++) {
      SYMMETRIES.forEach((turn, t) => {
        turned[(i * 4 + stone) * 8 + t] = own[index.get(turn(x, y).join())! * 4 + stone]!
      })
    }
  })
  return {
    steps: Int32Array.from(points, ({ x, y }) => y * WIDTH + x),
    ends: SHAPE_SIZES.map((size) => points.filter(({ far }) => far <= size).length),
    keys: turned,
  }
}

/** Names the shapes of stones around points: turned or mirrored, they have the same key. */
export class Shapes {
  /** The board with a wide edge: 1 for the player's own stones, 2 for the other's. */
  private readonly stones = new Uint8Array(WIDTH * WIDTH)
  private readonly place = new Int32Array(POINTS)

  constructor() {
    for (let point = 0; point < POINTS; point++) {
      this.place[point] = (Math.floor(point / ROW) + REACH - 1) * WIDTH + (point % ROW) + REACH - 1
    }
  }

  look(board: Board, colour: number): void {
    this.stones.fill(EDGE)
    for (let y = 1; y <= board.size; y++) {
      for (let point = y * ROW + 1; point <= y * ROW + board.size; point++) {
        const stone = board.stones[point]!
        this.stones[this.place[point]!] = stone === 0 ? 0 : stone === colour ? 1 : 2
      }
    }
  }

  /** Calls `visit` with the key of each size, the smallest first, until it answers false. */
  visit(point: number, visit: (key: number, size: number) => boolean): void {
    const { stones } = this
    const middle = this.place[point]!
    let a = 0
    let b = 0
    let c = 0
    let d = 0
    let e = 0
    let f = 0
    let g = 0
    let h = 0
    let i = 0
    for (let size = 0; size < ends.length; size++) {
      for (const end = ends[size]!; i < end; i++) {
        const stone = stones[middle + steps[i]!]!
        if (stone === 0) continue
        const key = (i * 4 + stone) * 8
        a ^= keys[key]!
        b ^= keys[key + 1]!
        c ^= keys[key + 2]!
        d ^= keys[key + 3]!
        e ^= keys[key + 4]!
        f ^= keys[key + 5]!
        g ^= keys[key + 6]!
        h ^= keys[key + 7]!
      }
      const sum = mix(a) + mix(b) + mix(c) + mix(d) + mix(e) + mix(f) + mix(g) + mix(h)
      if (!visit((sum + Math.imul(size + 1, 0x9e3779b1)) | 0 || 1, size)) return
    }
  }
}

const mix = (hash: number): number => Math.imul(hash ^ (hash >>> 15), 0x2c1b3c6d)
