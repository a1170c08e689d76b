import { type NetworkWeights, readNetwork } from './network/layers.ts'
import { BLACK, WHITE } from './points.ts'
import { canonical, EYES, isEnclosed, SURROUNDINGS, swapColours } from './surroundings.ts'

/** What a weights file holds: all that the engine has learnt. */
export interface Weights {
  /** What players see in a position, from one who has just learnt the rules to the best. */
  readonly networks: readonly NetworkWeights[]
  /** What a search sees on 9 lines; learnt there, from games of its own. */
  readonly nine: NetworkWeights
  readonly playout: PlayoutWeights
}

/** By what surrounds a point: black's weight in the lower half of the number, white's in the upper one. */
type BySurroundings = Uint32Array

/** How often playouts choose a move, in proportion to the others. */
export interface PlayoutWeights {
  /** Moves anywhere, and those on the eight points around the last move. */
  readonly far: BySurroundings
  readonly near: BySurroundings
  /** Urgent moves, in the order of URGENT. */
  readonly urgent: Int32Array
}

/** Weights are whole numbers, this one being the common one. */
const UNIT = 32

const weightOf = (value: number): number => Math.min(Math.max(Math.round(UNIT * Math.exp(value)), 1), 0xffff)

function bySurroundings(codes: Int32Array, values: Float32Array): BySurroundings {
  const known = new Map(Array.from(codes, (code, index) => [code, values[index]!]))
  const table = new Uint32Array(SURROUNDINGS)
  for (let around = 0; around < SURROUNDINGS; around++) {
    const value = known.get(canonical(around)) ?? 0
    // A stone in the middle of enemies is mostly suicide; where it takes something, it is an urgent move.
    const weight = isEnclosed(around, WHITE) ? 1 : weightOf(value)
    if (!(EYES[around]! & BLACK)) table[around]! += weight
    const swapped = swapColours(around)
    if (!(EYES[swapped]! & WHITE)) table[swapped]! += weight * 0x10000
  }
  return table
}

export const WEIGHTS_FORMAT = 'kaloran-engine-3'

/** Reads a weights file: gzipped JSON with the long tables as base64. Throws an error that says what is wrong with it. */
export async function readWeights(file: Uint8Array): Promise<Weights> {
  let text: string
  try {
    const unpacked = new Blob([file as Uint8Array<ArrayBuffer>]).stream().pipeThrough(new DecompressionStream('gzip'))
    text = await new Response(unpacked).text()
  } catch {
    throw new Error('The weights file is damaged: it cannot be unpacked')
  }
  try {
    const { format, networks, nine, playout } = JSON.parse(text)
    if (format === WEIGHTS_FORMAT) {
      return {
        networks: networks.map((network: string) => readNetwork(bytesOf(network))),
        nine: readNetwork(bytesOf(nine)),
        playout: {
          far: bySurroundings(new Int32Array(bytesOf(playout.surroundings)), hundredths(playout.far)),
          near: bySurroundings(new Int32Array(bytesOf(playout.surroundings)), hundredths(playout.near)),
          urgent: Int32Array.from(hundredths(playout.urgent), weightOf),
        },
      }
    }
  } catch {
    throw new Error('The weights file is damaged: it lacks a part')
  }
  throw new Error('The file holds no weights of this engine')
}

const bytesOf = (base64: string): ArrayBuffer => Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)).buffer

const hundredths = (base64: string): Float32Array => Float32Array.from(new Int16Array(bytesOf(base64)), (n) => n / 100)
