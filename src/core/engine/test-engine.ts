import type { EngineWorker } from './engine-client.ts'
import type { Port } from './messages.ts'
import { type EngineLibrary, serveEngine } from './serve-engine.ts'

/** What an engine does in a test. */
export interface StandInEngine {
  readonly startMs?: number
  readonly searchMs?: number
  /** `kg_create` fails with it. */
  readonly refusal?: string
  /** The weights, by their text, that `kg_create` cannot read. */
  readonly refuses?: string
  /** Every call on the game fails with it. */
  readonly lastError?: string
  readonly analysis?: string
  readonly ownership?: (size: number) => number[]
  readonly move?: readonly [x: number, y: number, resign: 0 | 1]
}

const write = (text: string, buffer: Uint8Array) => void new TextEncoder().encodeInto(`${text}\0`, buffer)

/** An engine that plays nothing: its searches take their time, unless they are interrupted. It tells its calls. */
export function standInEngine(behaviour: StandInEngine = {}) {
  const { startMs = 0, searchMs = 0, refuses, lastError, analysis = '{}', move = [3, 3, 0] } = behaviour
  const { ownership = (size) => Array<number>(size * size).fill(0) } = behaviour
  const calls: unknown[][] = []
  let endSearch = () => {}
  const status = lastError === undefined ? 0 : 7
  const note =
    (name: string) =>
    (_handle: number, ...values: unknown[]) => {
      calls.push([name, ...values])
      return status
    }
  const search = async (name: string, values: unknown[], finish: () => void) => {
    calls.push([name, ...values])
    await new Promise<void>((resolve) => {
      endSearch = resolve
      setTimeout(resolve, searchMs)
    })
    finish()
    return status
  }
  const library: EngineLibrary = {
    kg_version: () => 'Stand-in 1',
    async kg_create(weights, _configuration, _first, _second, error) {
      const refusal = new TextDecoder().decode(weights) === refuses ? 'unreadable' : behaviour.refusal
      if (startMs > 0) await new Promise((resolve) => setTimeout(resolve, startMs))
      if (refusal !== undefined) write(refusal, error)
      return refusal === undefined ? 1 : 0
    },
    kg_destroy: note('destroy'),
    kg_reset: note('reset'),
    kg_play: note('play'),
    kg_undo: note('undo'),
    kg_genmove: (_handle, colour, visits, seconds, output) =>
      search('genmove', [colour, visits, seconds], () => output.set(move)),
    kg_analyze: (_handle, colour, visits, seconds, moves, output) =>
      search('analyze', [colour, visits, seconds, moves, output.length], () => write(analysis, output)),
    kg_ownership: (_handle, colour, visits, seconds, values, estimate) =>
      search('ownership', [colour, visits, seconds, values.length], () => {
        values.set(ownership(Math.sqrt(values.length)))
        estimate.set([0.625, 2.5])
      }),
    kg_interrupt() {
      calls.push(['interrupt'])
      endSearch()
    },
    kg_last_error: () => lastError ?? '',
    kg_debug_state: (_handle, output) => {
      write('on the first move', output)
      return 0
    },
  }
  return { library, calls }
}

/** Runs an engine in the test's own thread. It can fall silent or crash, as workers do. */
export class StandInWorker implements EngineWorker {
  onmessage: EngineWorker['onmessage'] = null
  onerror: EngineWorker['onerror'] = null
  isSilent = false
  terminations = 0
  private readonly inside: Port

  constructor(library: EngineLibrary) {
    this.inside = { onmessage: null, postMessage: (message) => this.deliver(() => this.onmessage, message) }
    serveEngine(this.inside, library)
  }

  postMessage(message: unknown) {
    this.deliver(() => this.inside.onmessage, message)
  }

  terminate() {
    this.isSilent = true
    this.terminations++
  }

  crash(message: string) {
    this.isSilent = true
    this.onerror?.({ message } as ErrorEvent)
  }

  private deliver(listener: () => Port['onmessage'], message: unknown) {
    const data = structuredClone(message)
    queueMicrotask(() => {
      if (!this.isSilent) listener()?.({ data } as MessageEvent)
    })
  }
}
