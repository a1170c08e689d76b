import type { Kernels } from './kernels.ts'

const PAGE = 1 << 16

/** The same numbers as in tools/engine-kernels/kernels.as. */
const ROWS = 5
const TILE = 4
const SEEN = 6

const tilesAcross = (size: number): number => Math.ceil(size / TILE)
const pitch = (size: number): number => TILE * tilesAcross(size) + 2
const rowsOf = (size: number): number => ROWS * Math.ceil(tilesAcross(size) ** 2 / ROWS)

/** The arithmetic of the network for devices without WebAssembly: the same results, some ten times slower. */
export class PlainKernels implements Kernels {
  readonly memory: Kernels['memory']
  private floats = new Float32Array(PAGE / 4)
  private readonly tile = new Float32Array(SEEN * SEEN)

  constructor() {
    const setFloats = (floats: Float32Array<ArrayBuffer>) => {
      this.floats = floats
    }
    this.memory = {
      buffer: this.floats.buffer,
      grow(pages) {
        const floats = new Float32Array((this.buffer.byteLength + pages * PAGE) / 4)
        floats.set(new Float32Array(this.buffer))
        this.buffer = floats.buffer
        setFloats(floats)
      },
    }
  }

  pitch(size: number): number {
    return pitch(size)
  }

  scratchSize(size: number, channels: number): number {
    return 2 * SEEN * SEEN * rowsOf(size) * channels * 4
  }

  multiply(left: number, right: number, result: number, rows: number, inner: number, outer: number): void {
    const { floats } = this
    for (let column = 0; column < outer; column += 8) {
      const strip = right / 4 + column * inner
      for (let row = 0; row < rows; row++) {
        let [a, b, c, d, e, f, g, h] = [0, 0, 0, 0, 0, 0, 0, 0]
        let weight = strip
        const from = left / 4 + row * inner
        for (let at = from; at < from + inner; at++, weight += 8) {
          const value = floats[at]!
          a += value * floats[weight]!
          b += value * floats[weight + 1]!
          c += value * floats[weight + 2]!
          d += value * floats[weight + 3]!
          e += value * floats[weight + 4]!
          f += value * floats[weight + 5]!
          g += value * floats[weight + 6]!
          h += value * floats[weight + 7]!
        }
        floats.set([a, b, c, d, e, f, g, h], result / 4 + row * outer + column)
      }
    }
  }

  convolve(
    image: number,
    weights: number,
    bias: number,
    sum: number,
    result: number,
    scratch: number,
    size: number,
    channels: number,
  ): void {
    const { floats, tile } = this
    const across = tilesAcross(size)
    const line = pitch(size) * channels
    const plane = rowsOf(size) * channels
    const products = scratch + 4 * SEEN * SEEN * plane

    for (let index = 0; index < across * across; index++) {
      const corner = image / 4 + TILE * (Math.floor(index / across) * line + (index % across) * channels)
      for (let channel = 0; channel < channels; channel++) {
        for (let row = 0; row < SEEN; row++) {
          for (let column = 0; column < SEEN; column++) {
            tile[row * SEEN + column] = Math.max(0, floats[corner + row * line + column * channels + channel]!)
          }
        }
        for (let column = 0; column < SEEN; column++) spread(tile, column, SEEN)
        for (let row = 0; row < SEEN; row++) spread(tile, row * SEEN, 1)
        const to = scratch / 4 + index * channels + channel
        for (let part = 0; part < SEEN * SEEN; part++) floats[to + part * plane] = tile[part]!
      }
    }

    for (let part = 0; part < SEEN * SEEN; part++) {
      const matrix = weights + 4 * part * channels * channels
      this.multiply(scratch + 4 * part * plane, matrix, products + 4 * part * plane, rowsOf(size), channels, channels)
    }

    for (let index = 0; index < across * across; index++) {
      const [top, left] = [TILE * Math.floor(index / across), TILE * (index % across)]
      for (let channel = 0; channel < channels; channel++) {
        const from = products / 4 + index * channels + channel
        for (let part = 0; part < SEEN * SEEN; part++) tile[part] = floats[from + part * plane]!
        for (let column = 0; column < SEEN; column++) gather(tile, column, SEEN)
        for (let row = 0; row < TILE; row++) gather(tile, row * SEEN, 1)
        for (let row = 0; row < Math.min(TILE, size - top); row++) {
          for (let column = 0; column < Math.min(TILE, size - left); column++) {
            const point = (top + row + 1) * line + (left + column + 1) * channels + channel
            const before = sum === 0 ? 0 : floats[sum / 4 + point]!
            floats[result / 4 + point] = tile[row * SEEN + column]! + floats[bias / 4 + channel]! + before
          }
        }
      }
    }
  }

  stamp(weights: number, x: number, y: number, image: number, size: number, channels: number): void {
    const { floats } = this
    for (let row = Math.max(y - 2, 0); row <= Math.min(size - 1, y + 2); row++) {
      for (let column = Math.max(x - 2, 0); column <= Math.min(size - 1, x + 2); column++) {
        const from = weights / 4 + ((y - row + 2) * 5 + x - column + 2) * channels
        const to = image / 4 + ((row + 1) * pitch(size) + column + 1) * channels
        for (let channel = 0; channel < channels; channel++) floats[to + channel]! += floats[from + channel]!
      }
    }
  }

  pool(image: number, result: number, size: number, channels: number): void {
    const { floats } = this
    for (let channel = 0; channel < channels; channel++) {
      let total = 0
      let most = 0
      this.eachPoint(image, size, channels, (point) => {
        const value = Math.max(0, floats[point + channel]!)
        total += value
        most = Math.max(most, value)
      })
      floats[result / 4 + channel] = total / size ** 2
      floats[result / 4 + channels + channel] = most
    }
  }

  addToAll(values: number, image: number, size: number, channels: number): void {
    const { floats } = this
    this.eachPoint(image, size, channels, (point) => {
      for (let channel = 0; channel < channels; channel++) floats[point + channel]! += floats[values / 4 + channel]!
    })
  }

  flatten(image: number, result: number, size: number, channels: number): void {
    const { floats } = this
    let to = result / 4
    this.eachPoint(image, size, channels, (point) => {
      for (let channel = 0; channel < channels; channel++) floats[to++] = Math.max(0, floats[point + channel]!)
    })
  }

  private eachPoint(image: number, size: number, channels: number, visit: (point: number) => void): void {
    for (let row = 1; row <= size; row++) {
      for (let column = 1; column <= size; column++) visit(image / 4 + (row * pitch(size) + column) * channels)
    }
  }
}

/** One step of the transformation of six values that lie `step` apart (Winograd). */
function spread(tile: Float32Array, at: number, step: number): void {
  const [v0, v1, v2, v3, v4, v5] = sixOf(tile, at, step)
  const [even, odd, near, far] = [v4 - 4 * v2, v3 - 4 * v1, v4 - v2, 2 * (v3 - v1)]
  tile[at] = 4 * v0 - 5 * v2 + v4
  tile[at + step] = even + odd
  tile[at + 2 * step] = even - odd
  tile[at + 3 * step] = near + far
  tile[at + 4 * step] = near - far
  tile[at + 5 * step] = 4 * v1 - 5 * v3 + v5
}

/** One step of the way back: four values out of six. */
function gather(tile: Float32Array, at: number, step: number): void {
  const [v0, v1, v2, v3, v4, v5] = sixOf(tile, at, step)
  tile[at] = v0 + v1 + v2 + v3 + v4
  tile[at + step] = v1 - v2 + 2 * (v3 - v4)
  tile[at + 2 * step] = v1 + v2 + 4 * (v3 + v4)
  tile[at + 3 * step] = v1 - v2 + 8 * (v3 - v4) + v5
}

const sixOf = (tile: Float32Array, at: number, step: number) =>
  [
    tile[at]!,
    tile[at + step]!,
    tile[at + 2 * step]!,
    tile[at + 3 * step]!,
    tile[at + 4 * step]!,
    tile[at + 5 * step]!,
  ] as const
