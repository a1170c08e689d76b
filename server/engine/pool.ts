import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads'
import type { EngineClient, EngineWorker } from '#core/engine/engine-client.ts'
import { spawnEngine } from '#core/engine/spawn-engine.ts'

import { logFault } from '../log.ts'
import { Turns } from '../turns.ts'

/** What the work is for. Earlier ones go first. */
const purposes = ['game', 'help', 'analysis'] as const
export type Purpose = (typeof purposes)[number]

type Job = (thread: EngineThread) => void

interface Order {
  readonly signal?: AbortSignal
  /** For whom it is, the widest group first: see `Turns`. */
  readonly groups?: readonly string[]
}

const idleMs = 60_000

/** Threads do not inherit the loader that reads TypeScript. */
const threadStart = `import('tsx/esm/api').then(({ register }) => {
  register()
  return import(${JSON.stringify(new URL('./thread.ts', import.meta.url).href)})
})`

/**
 * The engines of this process, in threads of their own. There are never more at work than the limit says: whoever comes
 * later waits, live games first, then help with problems, then analyses, which never take the last free thread.
 */
export class EnginePool {
  private readonly threads = new Set<EngineThread>()
  private readonly queues = { game: new Turns<Job>(), help: new Turns<Job>(), analysis: new Turns<Job>() }
  private isClosed = false

  constructor(readonly limit: number) {}

  /** How many wait for a thread. */
  get waiting(): number {
    return purposes.reduce((sum, purpose) => sum + this.queues[purpose].size, 0)
  }

  /**
   * Lends an engine for one task: keep it short, one position at a time. An aborted signal ends a search that runs, with
   * what it has found, and takes a task that waits out of the queue.
   */
  async run<T>(
    purpose: Purpose,
    work: (engine: EngineClient) => Promise<T>,
    { signal, groups = [''] }: Order = {},
  ): Promise<T> {
    const thread = await this.acquire(purpose, groups, signal)
    let engine: EngineClient | undefined
    const interrupt = () => engine?.interrupt()
    signal?.addEventListener('abort', interrupt)
    try {
      engine = await thread.engine()
      signal?.throwIfAborted()
      return await work(engine)
    } finally {
      signal?.removeEventListener('abort', interrupt)
      this.release(thread)
    }
  }

  async close(): Promise<void> {
    this.isClosed = true
    await Promise.all([...this.threads].map((thread) => thread.stop()))
  }

  private acquire(purpose: Purpose, groups: readonly string[], signal?: AbortSignal): Promise<EngineThread> {
    return new Promise((resolve, reject) => {
      const job: Job = (thread) => {
        signal?.removeEventListener('abort', leave)
        resolve(thread)
      }
      const leave = () => {
        this.queues[purpose].remove(job)
        reject(signal?.reason)
      }
      if (signal?.aborted) return reject(signal.reason)
      signal?.addEventListener('abort', leave, { once: true })
      this.queues[purpose].add(groups, job)
      this.startNext()
    })
  }

  private startNext(): void {
    if (this.isClosed) return
    for (const purpose of purposes) {
      if (this.queues[purpose].size === 0) continue
      const thread = this.freeThread(purpose)
      if (!thread) return
      thread.take(purpose)
      this.queues[purpose].next()!(thread)
      return
    }
  }

  private freeThread(purpose: Purpose): EngineThread | undefined {
    const threads = [...this.threads]
    const analyses = threads.filter((thread) => thread.purpose === 'analysis').length
    if (purpose === 'analysis' && analyses >= Math.max(this.limit - 1, 1)) return undefined
    const free = threads.find((thread) => !thread.purpose)
    if (free || this.threads.size >= this.limit) return free
    const thread = new EngineThread(() => this.threads.delete(thread))
    this.threads.add(thread)
    return thread
  }

  private release(thread: EngineThread): void {
    thread.rest()
    this.startNext()
  }
}

const folder = new URL('../../content/engine/', import.meta.url)
const { grades } = JSON.parse(readFileSync(new URL('weights.json', folder), 'utf8')) as {
  readonly grades: readonly { readonly file: string }[]
}
/** The strongest grade's weights play every level. */
const weightsFile = new URL(grades.at(-1)!.file, folder)

/** One thread with its engine. It ends when nobody has needed it for a while. */
class EngineThread {
  purpose?: Purpose
  private readonly worker = new Worker(threadStart, { eval: true })
  private current?: Promise<EngineClient>
  private idle?: NodeJS.Timeout

  constructor(private readonly onEnd: () => void) {
    this.worker.unref()
    this.worker.on('exit', onEnd)
    this.worker.on('error', (error) => logFault('An engine thread', error))
  }

  take(purpose: Purpose): void {
    clearTimeout(this.idle)
    this.purpose = purpose
  }

  rest(): void {
    this.purpose = undefined
    this.idle = setTimeout(() => void this.stop(), idleMs).unref()
  }

  /** The thread's engine; a new one when it has died. */
  async engine(): Promise<EngineClient> {
    const known = await this.current?.catch(() => undefined)
    if (known && !known.isReleased) return known
    this.current = this.start()
    return this.current
  }

  async stop(): Promise<void> {
    clearTimeout(this.idle)
    this.onEnd()
    await this.worker.terminate()
  }

  private async start(): Promise<EngineClient> {
    const weights = new Blob([await readFile(weightsFile)])
    const { port1, port2 } = new MessageChannel()
    this.worker.postMessage(port2, [port2])
    return spawnEngine(() => new PortWorker(port1), weights)
  }
}

/** One engine of a thread, as its client holds it. Its end does not end the thread. */
class PortWorker implements EngineWorker {
  onmessage: EngineWorker['onmessage'] = null
  onerror: EngineWorker['onerror'] = null

  constructor(private readonly port: MessagePort) {
    port.on('message', (data) => this.onmessage?.({ data } as MessageEvent))
    port.on('close', () => this.onerror?.({ message: 'The thread has ended' } as ErrorEvent))
    port.unref()
  }

  postMessage(message: unknown): void {
    this.port.postMessage(message)
  }

  terminate(): void {
    this.port.close()
  }
}
