/** What the app and its engine worker tell each other. The first message starts the engine, all others are requests. */
export type StartMessage = readonly [weights: Blob, configuration: string | null, first: number, second: number]

export type StartAnswer = readonly [ready: 0, version: string] | readonly [failed: 1, reason: string]

export const opcodes = {
  reset: 1,
  play: 2,
  undo: 3,
  chooseMove: 4,
  debugState: 5,
  destroy: 6,
  analyse: 7,
  ownership: 8,
} as const

export type EngineRequest = readonly [opcode: number, id: number, ...values: readonly unknown[]]
export type EngineReply = readonly [id: number, status: number, payload?: unknown]

/** These two do not queue behind a running search: the worker hears them between its slices. */
export const interrupt = 'interrupt'
export const ping = 'ping'

/** One end of the line between the app and a worker. */
export interface Port {
  onmessage: ((event: MessageEvent) => void) | null
  postMessage(message: unknown): void
}
