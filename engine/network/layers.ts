/** A layer whose every output is a weighted sum of all inputs. Weights are grouped by output. */
export interface Layer {
  readonly outputs: number
  readonly inputs: number
  readonly weights: Float32Array
  readonly bias: Float32Array
}

export interface BlockWeights {
  /** Convolutions of three by three: inputs are channel, row, column. */
  readonly first: Layer
  readonly second: Layer
  readonly pool: Layer | undefined
}

export interface NetworkWeights {
  readonly channels: number
  /** It knows so many of the planes. */
  readonly planes: number
  /** A convolution of five by five over the planes. */
  readonly first: Layer
  readonly blocks: readonly BlockWeights[]
  /** What each point says after the last block, and what follows from it: move and owner. */
  readonly heads: Layer
  readonly points: Layer
  /** What the whole board says, and what follows from it: lead and its spread. */
  readonly value: Layer
  readonly results: Layer
  readonly pass: Layer
}

/** So many of what each point says after the last block, and of what the whole board does. */
const SAID = 32
const KNOWN = 64

/**
 * Reads a network as the training writes it: counts of channels, blocks and planes, then the layers. Of each layer there
 * is one scale and one bias for each output, and one byte for each weight.
 */
export function readNetwork(bytes: ArrayBuffer): NetworkWeights {
  const [channels, blockCount, planes] = new Uint32Array(bytes, 0, 3) as unknown as [number, number, number]
  let at = 12

  const read = (outputs: number, inputs: number): Layer => {
    const scales = new Float32Array(bytes, at, outputs)
    const bias = new Float32Array(bytes, at + scales.byteLength, outputs)
    const steps = new Int8Array(bytes, at + 2 * scales.byteLength, outputs * inputs)
    at += 4 * Math.ceil((2 * scales.byteLength + steps.byteLength) / 4)
    const weights = Float32Array.from(steps, (step, index) => step * scales[Math.floor(index / inputs)]!)
    return { outputs, inputs, weights, bias }
  }

  const first = read(channels, 25 * planes)
  const blocks = Array.from({ length: blockCount }, (_, index) => ({
    first: read(channels, 9 * channels),
    second: read(channels, 9 * channels),
    pool: index % 3 === 1 ? read(channels, 3 * channels) : undefined,
  }))
  const heads = read(SAID, channels)
  const points = read(2, SAID)
  const value = read(KNOWN, 3 * channels + 3)
  const results = read(2, KNOWN)
  return { channels, planes, first, blocks, heads, points, value, results, pass: read(1, 3 * channels) }
}
