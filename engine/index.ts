/**
 * The engine as its callers see it: twelve functions in the manner of a C library. Handles are numbers, results are
 * status codes (0 is success, `kg_last_error` tells the rest), and what a function gives back it writes into buffers
 * that the caller brings. Colours are 1 for black and 2 for white; a point of -1, -1 is a pass.
 *
 * A search runs in short slices and lets other messages of its thread in between them, so `kg_interrupt` reaches it
 * from there. Other calls on a handle wait until its search has ended.
 */
import { Engine } from './engine.ts'

export type EngineHandle = number

const FAILED = 1
const engines = new Map<EngineHandle, { engine: Engine; lastError: string }>()
let lastHandle = 0

export const kg_version = (): string => 'Kaloran engine 1.0'

/**
 * Makes an engine from the bytes of a weights file. Gives 0 when that fails, with the reason in `error`.
 * There is no configuration to read, and the two settings have no meaning here. The same seed gives the same answers.
 */
export async function kg_create(
  weights: Uint8Array,
  _configuration: string | null,
  _first: number,
  _second: number,
  error: Uint8Array,
  seed?: number,
): Promise<EngineHandle> {
  try {
    const engine = await Engine.load(weights, seed)
    engines.set(++lastHandle, { engine, lastError: '' })
    return lastHandle
  } catch (failure) {
    writeText(messageOf(failure), error)
    return 0
  }
}

export function kg_destroy(handle: EngineHandle): void {
  engines.get(handle)?.engine.interrupt()
  engines.delete(handle)
}

export const kg_reset = (handle: EngineHandle, size: number, komi: number, rules: string): number =>
  attempt(handle, (engine) => engine.reset(size, komi, rules))

export const kg_play = (handle: EngineHandle, colour: number, x: number, y: number): number =>
  attempt(handle, (engine) => engine.play(colour, x, y))

export const kg_undo = (handle: EngineHandle): number => attempt(handle, (engine) => engine.undo())

/** Chooses a move and plays it. `move` gets column, row and whether the engine resigns instead. */
export const kg_genmove = (
  handle: EngineHandle,
  colour: number,
  visits: number,
  seconds: number,
  move: Int32Array,
): Promise<number> =>
  attemptLong(handle, async (engine) => {
    const { x, y, resign } = await engine.chooseMove(colour, { visits, seconds })
    move.set([x, y, resign ? 1 : 0])
  })

/** Writes JSON: the position's value and the best candidates, as many as asked for and as the buffer holds. */
export const kg_analyze = (
  handle: EngineHandle,
  colour: number,
  visits: number,
  seconds: number,
  moveLimit: number,
  output: Uint8Array,
): Promise<number> =>
  attemptLong(handle, async (engine) => {
    const analysis = await engine.analyse(colour, { visits, seconds }, moveLimit)
    const moves = [...analysis.moves]
    while (!writeText(JSON.stringify({ ...analysis, moves }), output)) {
      if (!moves.pop()) throw new Error('The buffer is too small for an analysis')
    }
  })

/** `values` gets one number for each point, row by row, from 1 (black's) to -1; `estimate` black's win rate and lead. */
export const kg_ownership = (
  handle: EngineHandle,
  colour: number,
  visits: number,
  seconds: number,
  values: Float32Array,
  estimate: Float64Array,
): Promise<number> =>
  attemptLong(handle, async (engine) => {
    const { ownership, winrateBlack, scoreLeadBlack } = await engine.estimate(colour, { visits, seconds })
    if (values.length !== ownership.length) throw new Error(`The board has ${ownership.length} points`)
    values.set(ownership)
    estimate.set([winrateBlack, scoreLeadBlack])
  })

/** Ends a running search early; it answers with what it has found. */
export const kg_interrupt = (handle: EngineHandle): void => engines.get(handle)?.engine.interrupt()

export const kg_last_error = (handle: EngineHandle): string => engines.get(handle)?.lastError ?? 'No such engine'

export const kg_debug_state = (handle: EngineHandle, output: Uint8Array): number =>
  attempt(handle, (engine) => {
    writeText(engine.describe(), output)
  })

function attempt(handle: EngineHandle, action: (engine: Engine) => void): number {
  const entry = engines.get(handle)
  if (!entry) return FAILED
  try {
    action(entry.engine)
    return 0
  } catch (failure) {
    entry.lastError = messageOf(failure)
    return FAILED
  }
}

async function attemptLong(handle: EngineHandle, action: (engine: Engine) => Promise<void>): Promise<number> {
  const entry = engines.get(handle)
  if (!entry) return FAILED
  try {
    await action(entry.engine)
    return 0
  } catch (failure) {
    entry.lastError = messageOf(failure)
    return FAILED
  }
}

const messageOf = (failure: unknown): string => (failure instanceof Error ? failure.message : String(failure))

/** Writes a text and the zero that ends it. Says whether all of it went in. */
function writeText(text: string, buffer: Uint8Array): boolean {
  const room = buffer.subarray(0, buffer.length - 1)
  const { read, written } = new TextEncoder().encodeInto(text, room)
  buffer[written] = 0
  return read === text.length
}
