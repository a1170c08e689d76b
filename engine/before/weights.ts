import { BLACK, WHITE } from '../points.ts'
import { canonical, EYES, isEnclosed, SURROUNDINGS, swapColours } from '../surroundings.ts'

/** What a weights file holds: how a grade searches, and what it knows of good moves. */
export interface Weights {
  readonly grade: string
  readonly settings: Settings
  readonly prior: PriorWeights
  readonly playout: PlayoutWeights
}

export interface Settings {
  /** How many playouts stand for one of the caller's visits. */
  readonly playoutsPerVisit: number
  /** A move may be played when it has this share of the best one's visits: 1 for always the best. */
  readonly strictness: number
  /** How clearly good moves stand out at first sight: 1 as to a good player, 0 not at all. */
  readonly insight: number
  /** When a position of the tree gets its own moves. */
  readonly visitsToExpand: number
  /** How much likely moves are favoured before they are tried; more in the opening, which playouts know little of. */
  readonly curiosity: number
  readonly openingCuriosity: number
  /** How much worse than its position an untried move is taken to be. */
  readonly doubt: number
  /** After how many visits a move's own results count as much as those of playouts that came to it later. */
  readonly laterMoves: number
  /** How many moves are looked at first, and how quickly more join them. */
  readonly width: number
  readonly widening: number
}

/** What makes a move likely; the chance of a move grows with e to the power of the sum. */
export interface PriorWeights {
  readonly shapes: ShapeWeights
  /** In the order of TACTICS. */
  readonly tactics: Float32Array
  /** By the distance from the last move, and from the one before. */
  readonly near: Float32Array
  readonly nearBefore: Float32Array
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

/** Values of shapes by their keys: a hash table in two arrays, as it is asked some hundred times for each position. */
export class ShapeWeights {
  private readonly keys: Int32Array
  private readonly values: Float32Array
  private readonly mask: number

  constructor(keys: Int32Array, values: ArrayLike<number>) {
    let capacity = 1024
    while (capacity < 3 * keys.length) capacity *= 2
    this.mask = capacity - 1
    this.keys = new Int32Array(capacity)
    this.values = new Float32Array(capacity)
    keys.forEach((key, index) => {
      const slot = this.slotOf(key)
      this.keys[slot] = key
      this.values[slot] = values[index]!
    })
  }

  /** The value of a shape, or nothing for one that is not known. Zero is no key. */
  get(key: number): number | undefined {
    const slot = this.slotOf(key)
    return this.keys[slot] === 0 ? undefined : this.values[slot]
  }

  private slotOf(key: number): number {
    let slot = key & this.mask
    while (this.keys[slot] !== key && this.keys[slot] !== 0) slot = (slot + 1) & this.mask
    return slot
  }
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

const FORMAT = 'kaloran-engine-1'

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
    const { format, grade, settings, prior, playout } = JSON.parse(text)
    if (format === FORMAT) {
      return {
        grade,
        settings,
        prior: {
          shapes: new ShapeWeights(new Int32Array(bytesOf(prior.shapeKeys)), hundredths(prior.shapeValues)),
          tactics: hundredths(prior.tactics),
          near: hundredths(prior.near),
          nearBefore: hundredths(prior.nearBefore),
        },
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
