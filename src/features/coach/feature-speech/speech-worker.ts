import { provider } from '#core/container.ts'
import type { SpeechDesk } from './speech-desk.ts'

type Task = 'read' | 'mayAnswer' | 'answer'

/** The desk as seen from the page: every answer takes its time. */
export type FarDesk = {
  readonly [T in Task]: (given: Parameters<SpeechDesk[T]>[0]) => Promise<ReturnType<SpeechDesk[T]>>
}

export interface DeskOrder {
  readonly id: number
  readonly task: Task
  readonly given: unknown
}

export interface DeskAnswer {
  readonly id: number
  readonly result?: unknown
  readonly failure?: string
}

/** A desk in a worker, which starts with the first order, and anew when it could not be loaded. */
function hireDesk(): FarDesk {
  let worker: Worker | undefined
  let count = 0
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  const start = () => {
    const started = new Worker(new URL('./speech.worker.ts', import.meta.url), { type: 'module', name: 'coach-speech' })
    started.onmessage = ({ data: { id, result, failure } }: MessageEvent<DeskAnswer>) => {
      const order = waiting.get(id)
      waiting.delete(id)
      if (failure === undefined) order?.resolve(result)
      else order?.reject(new Error(failure))
    }
    started.onerror = ({ message }) => {
      worker = undefined
      for (const order of waiting.values()) order.reject(new Error(message))
      waiting.clear()
    }
    return started
  }
  const order =
    <T extends Task>(task: T) =>
    (given: Parameters<SpeechDesk[T]>[0]) => {
      worker ??= start()
      const id = ++count
      worker.postMessage({ id, task, given } satisfies DeskOrder)
      return new Promise<unknown>((resolve, reject) => waiting.set(id, { resolve, reject })) as Promise<
        ReturnType<SpeechDesk[T]>
      >
    }
  return { read: order('read'), mayAnswer: order('mayAnswer'), answer: order('answer') }
}

export const speechDeskProvider = provider<FarDesk>(hireDesk)
