import type * as library from '#engine/index.ts'
import { oneAtATime } from '../single-flight.ts'
import { KatagoEngineException } from './exceptions.ts'
import {
  type EngineReply,
  type EngineRequest,
  interrupt,
  opcodes,
  type Port,
  ping,
  type StartAnswer,
  type StartMessage,
} from './messages.ts'

/** The twelve functions that an engine consists of. */
export type EngineLibrary = typeof library

type Outcome = readonly [status: number, payload?: unknown]
type Operation = (engine: EngineLibrary, handle: number, ...values: never[]) => Outcome | Promise<Outcome>

const unknownOpcode = 4
const thrown = 2

const operations: Readonly<Record<number, Operation>> = {
  [opcodes.reset]: (engine, handle, size: number, komi: number, rules: string) => [
    engine.kg_reset(handle, size, komi, rules),
  ],
  [opcodes.play]: (engine, handle, colour: number, x: number, y: number) => [
    x < 0 || y < 0 ? engine.kg_play(handle, colour, -1, -1) : engine.kg_play(handle, colour, x, y),
  ],
  [opcodes.undo]: (engine, handle) => [engine.kg_undo(handle)],

  async [opcodes.chooseMove](engine, handle, colour: number, visits: number, seconds: number) {
    const move = new Int32Array(3)
    const status = await engine.kg_genmove(handle, colour, visits, seconds, move)
    return [status, [move[0], move[1], move[2] !== 0]]
  },
  async [opcodes.analyse](engine, handle, colour: number, visits: number, seconds: number, moveLimit: number) {
    const buffer = new Uint8Array(Math.max(moveLimit, 0) * 512 + 4096)
    const status = await engine.kg_analyze(handle, colour, visits, seconds, moveLimit, buffer)
    return [status, textOf(buffer)]
  },
  async [opcodes.ownership](engine, handle, colour: number, size: number, visits: number, seconds: number) {
    const values = new Float32Array(size * size)
    const estimate = new Float64Array(2)
    const status = await engine.kg_ownership(handle, colour, visits, seconds, values, estimate)
    return [status, [Array.from(values), ...estimate]]
  },

  [opcodes.debugState](engine, handle) {
    const buffer = new Uint8Array(4096)
    return [0, engine.kg_debug_state(handle, buffer) === 0 ? textOf(buffer) : '']
  },
  [opcodes.destroy](engine, handle) {
    engine.kg_destroy(handle)
    return [0]
  },
}

/** Runs one engine for whoever holds the other end of the port: requests in their order, each with its reply. */
export function serveEngine(port: Port, engine: EngineLibrary) {
  port.onmessage = async ({ data }: MessageEvent<StartMessage>) => {
    const answer = (message: StartAnswer) => port.postMessage(message)
    try {
      const handle = await createEngine(engine, data)
      serveRequests(port, engine, handle)
      answer([0, engine.kg_version()])
    } catch (error) {
      answer([1, String(error)])
    }
  }
}

async function createEngine(engine: EngineLibrary, [weights, ...settings]: StartMessage): Promise<number> {
  const reason = new Uint8Array(2048)
  const handle = await engine.kg_create(new Uint8Array(await weights.arrayBuffer()), ...settings, reason)
  if (handle === 0) throw new KatagoEngineException(textOf(reason))
  return handle
}

function serveRequests(port: Port, engine: EngineLibrary, handle: number) {
  const inOrder = oneAtATime()

  const run = async ([opcode, id, ...values]: EngineRequest): Promise<EngineReply> => {
    const operation = operations[opcode]
    if (!operation) return [id, unknownOpcode, `未知操作码 ${opcode}`]
    try {
      const [status, payload = null] = await operation(engine, handle, ...(values as never[]))
      return [id, status, status === 0 ? payload : engine.kg_last_error(handle)]
    } catch (error) {
      return [id, thrown, String(error)]
    }
  }

  port.onmessage = ({ data }: MessageEvent<EngineRequest | typeof interrupt | typeof ping>) => {
    if (data === interrupt) engine.kg_interrupt(handle)
    else if (data === ping) port.postMessage(ping)
    else void inOrder(async () => port.postMessage(await run(data)))
  }
}

/** The text in front of the zero that ends it. */
function textOf(buffer: Uint8Array): string {
  return new TextDecoder('utf-8', { fatal: true }).decode(buffer.subarray(0, buffer.indexOf(0)))
}
