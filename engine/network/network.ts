import type { Board } from '../board.ts'
import { BLACK, columnOf, LARGEST_BOARD, PASS, POINTS, pointAt, rowOf, WHITE } from '../points.ts'
import { type Kernels, loadKernels } from './kernels.ts'
import type { Layer, NetworkWeights } from './layers.ts'
import { byPlace, inStrips, transformed } from './layout.ts'
import { Memory } from './memory.ts'
import { constantPlanes, Planes } from './planes.ts'

/** The first layer sees so many points around each one. */
const PATCH = 25

/** The kernels multiply so many rows at a time. */
const ROWS = 5

/** A convolution in the memory of the kernels. */
interface Convolution {
  readonly weights: number
  readonly bias: number
}

interface Block {
  readonly first: Convolution
  readonly second: Convolution
  /** What the whole board says to every point, in some of the blocks. */
  readonly pool: Layer | undefined
}

/** A residual network that judges one position at a time. What it finds is seen by the side to move. */
export class Network {
  /** How strongly each point suggests itself to a strong player: chances grow with e to the power of it. 0 is a pass. */
  readonly appeal = new Float32Array(POINTS)
  /** Who will own each point: from 1, the side to move, to -1. */
  readonly owners = new Float32Array(POINTS)
  /** How many more points on the board the side to move will have, without komi, and how uncertain that is. */
  lead = 0
  spread = 1
  private size = 0
  /** Where each point comes to lie when the board is turned and mirrored; first as it is. */
  private sides: readonly Int16Array[] = []
  private readonly planes = new Planes()
  private readonly memory: Memory
  /** What all positions have in common in the first layer: with black, and with white to move. */
  private readonly common: readonly [number, number]
  private readonly image: number
  private readonly inner: number
  private readonly scratch: number
  private readonly pooled: number
  private readonly rows: number
  private readonly said: number
  private readonly first: number
  private readonly blocks: readonly Block[]
  private readonly heads: number
  private readonly summary: Float32Array

  private constructor(
    private readonly kernels: Kernels,
    private readonly weights: NetworkWeights,
  ) {
    const { channels, heads } = weights
    const memory = new Memory(kernels.memory)
    const convolution = (layer: Layer) => ({
      weights: memory.place(transformed(layer)),
      bias: memory.place(layer.bias),
    })
    const points = multipleOf(ROWS, LARGEST_BOARD ** 2)
    const imageSize = kernels.pitch(LARGEST_BOARD) ** 2 * channels
    this.memory = memory
    this.common = [memory.reserve(imageSize), memory.reserve(imageSize)]
    this.image = memory.reserve(imageSize)
    this.inner = memory.reserve(imageSize)
    this.scratch = memory.reserve(kernels.scratchSize(LARGEST_BOARD, channels) / 4)
    this.pooled = memory.reserve(2 * channels)
    this.rows = memory.reserve(points * channels)
    this.said = memory.reserve(points * heads.outputs)
    this.first = memory.place(byPlace(weights.first))
    this.blocks = weights.blocks.map(({ first, second, pool }) => ({
      first: convolution(first),
      second: convolution(second),
      pool,
    }))
    this.heads = memory.place(inStrips(heads))
    this.summary = new Float32Array(3 * channels)
  }

  static async create(weights: NetworkWeights, kernels = loadKernels()): Promise<Network> {
    return new Network(await kernels, weights)
  }

  /**
   * Judges a position. `last` are the last moves, the latest first; `ahead` is how many more stones the side to move has
   * played than the other, which only the lead depends on.
   */
  look(board: Board, colour: number, last: readonly number[], ahead = 0): void {
    if (board.size !== this.size) this.prepare(board.size)
    this.planes.look(board, colour, last)
    this.judge(colour, this.sides[0]!, ahead)
  }

  /** The same more surely, from all eight sides: they look a little different to the network. */
  lookFromAllSides(board: Board, colour: number, last: readonly number[], ahead = 0): void {
    if (board.size !== this.size) this.prepare(board.size)
    this.planes.look(board, colour, last)
    const appeal = new Float32Array(POINTS)
    const owners = new Float32Array(POINTS)
    let lead = 0
    let spread = 0
    for (const side of this.sides) {
      this.judge(colour, side, ahead)
      for (let point = 0; point < POINTS; point++) {
        appeal[point]! += this.appeal[point]! / this.sides.length
        owners[point]! += this.owners[point]! / this.sides.length
      }
      lead += this.lead / this.sides.length
      spread += this.spread / this.sides.length
    }
    this.appeal.set(appeal)
    this.owners.set(owners)
    this.lead = lead
    this.spread = spread
  }

  private judge(colour: number, side: Int16Array, ahead: number): void {
    const { kernels, memory, planes, size, image, inner, scratch } = this
    const { channels } = this.weights
    const start = this.common[colour === BLACK ? 0 : 1]
    memory.floats.copyWithin(image / 4, start / 4, start / 4 + kernels.pitch(size) ** 2 * channels)
    for (const mark of planes.marks.subarray(0, planes.count)) {
      const plane = Math.floor(mark / POINTS)
      if (plane < this.weights.planes) this.stamp(plane, side[mark % POINTS]!, image)
    }
    for (const { first, second, pool } of this.blocks) {
      kernels.convolve(image, first.weights, first.bias, 0, inner, scratch, size, channels)
      if (pool) {
        memory.floats.set(apply(pool, this.summarise(inner)), this.pooled / 4)
        kernels.addToAll(this.pooled, inner, size, channels)
      }
      kernels.convolve(inner, second.weights, second.bias, image, image, scratch, size, channels)
    }
    this.judgePoints(side)
    this.judgeBoard(ahead)
  }

  /** The chance to win when the side to move gets so many points on top of those on the board. */
  winChance(bonus: number): number {
    return 1 / (1 + Math.exp((-1.7 * (this.lead + bonus)) / this.spread))
  }

  private prepare(size: number): void {
    const { kernels, memory } = this
    const { channels, first } = this.weights
    const pitch = kernels.pitch(size)
    const points = Array.from({ length: size ** 2 }, (_, index) => pointAt(index % size, Math.floor(index / size)))
    this.size = size
    this.sides = sidesOf(size)
    this.owners.fill(0)
    memory.at(this.inner, pitch ** 2 * channels).fill(0)
    for (const colour of [BLACK, WHITE]) {
      const image = this.common[colour === BLACK ? 0 : 1]
      memory.at(image, pitch ** 2 * channels).fill(0)
      for (const point of points) {
        const pixel = (rowOf(point) + 1) * pitch + columnOf(point) + 1
        memory.floats.set(first.bias, image / 4 + pixel * channels)
      }
      for (const plane of constantPlanes(colour)) for (const point of points) this.stamp(plane, point, image)
    }
  }

  private stamp(plane: number, point: number, image: number): void {
    const { channels } = this.weights
    const patch = this.first + 4 * plane * PATCH * channels
    this.kernels.stamp(patch, columnOf(point), rowOf(point), image, this.size, channels)
  }

  /** Mean and maximum of each channel, and the mean once more in proportion to how large the board is. */
  private summarise(image: number): Float32Array {
    const { kernels, memory, pooled, summary, size } = this
    const { channels } = this.weights
    kernels.pool(image, pooled, size, channels)
    const means = memory.at(pooled, channels)
    summary.set(means)
    for (let i = 0; i < channels; i++) summary[channels + i] = (means[i]! * (size - 14)) / 10
    summary.set(memory.at(pooled + 4 * channels, channels), 2 * channels)
    return summary
  }

  private judgePoints(side: Int16Array): void {
    const { kernels, memory, rows, said, size, appeal, owners } = this
    const { channels, heads, points } = this.weights
    kernels.flatten(this.image, rows, size, channels)
    kernels.multiply(rows, this.heads, said, multipleOf(ROWS, size ** 2), channels, heads.outputs)
    const [move, owner] = [points.weights.subarray(0, heads.outputs), points.weights.subarray(heads.outputs)]
    const values = memory.at(said, size ** 2 * heads.outputs)
    for (let place = 0; place < size ** 2; place++) {
      const point = pointAt(place % size, Math.floor(place / size))
      const index = rowOf(side[point]!) * size + columnOf(side[point]!)
      let forMove = points.bias[0]!
      let forOwner = points.bias[1]!
      for (let i = 0; i < heads.outputs; i++) {
        const value = positive(values[index * heads.outputs + i]! + heads.bias[i]!)
        forMove += value * move[i]!
        forOwner += value * owner[i]!
      }
      appeal[point] = forMove
      owners[point] = Math.tanh(forOwner)
    }
  }

  private judgeBoard(ahead: number): void {
    const { weights, owners, size } = this
    const summary = this.summarise(this.image).map((value) => value / 10)
    let owned = 0
    let certain = 0
    for (const owner of owners) {
      owned += owner
      certain += Math.abs(owner)
    }
    const known = new Float32Array(weights.value.inputs)
    known.set(summary)
    known.set([owned / 20, certain / size ** 2, ahead / 4], summary.length)
    const [lead, spread] = apply(weights.results, apply(weights.value, known).map(positive)) as unknown as [
      number,
      number,
    ]
    this.lead = owned + 10 * lead
    this.spread = 10 * Math.log1p(Math.exp(spread + 1)) + 0.5
    this.appeal[PASS] = apply(weights.pass, summary)[0]!
  }
}

function sidesOf(size: number): Int16Array[] {
  const last = size - 1
  return Array.from({ length: 8 }, (_, side) => {
    const places = new Int16Array(POINTS)
    for (let row = 0; row < size; row++) {
      for (let column = 0; column < size; column++) {
        const [x, y] = [side & 1 ? last - column : column, side & 2 ? last - row : row]
        places[pointAt(column, row)] = side & 4 ? pointAt(y, x) : pointAt(x, y)
      }
    }
    return places
  })
}

const multipleOf = (step: number, value: number): number => step * Math.ceil(value / step)

const positive = (value: number): number => Math.max(0, value)

function apply({ outputs, inputs, weights, bias }: Layer, values: Float32Array): Float32Array {
  const result = new Float32Array(outputs)
  for (let output = 0; output < outputs; output++) {
    let sum = bias[output]!
    for (let input = 0; input < inputs; input++) sum += weights[output * inputs + input]! * values[input]!
    result[output] = sum
  }
  return result
}
