import { provider } from '../container.ts'
import { EngineClient, type EngineWorker } from './engine-client.ts'
import { KatagoEngineException, KatagoUnavailableException } from './exceptions.ts'
import type { StartAnswer, StartMessage } from './messages.ts'
import { within } from './time-limit.ts'

export type StartWorker = () => EngineWorker

const startLimitMs = 20_000

/** Starts an engine on a weights file. An aborted or failed start leaves no worker behind. */
export async function spawnEngine(
  startWorker: StartWorker,
  weights: Blob,
  signal?: AbortSignal,
): Promise<EngineClient> {
  signal?.throwIfAborted()
  const worker = startWorker()
  let giveUp = () => {}
  const answer = new Promise<StartAnswer>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = ({ message }) => reject(new KatagoUnavailableException(`无法加载原生库: ${message ?? ''}`))
    giveUp = () => reject(signal?.reason)
    signal?.addEventListener('abort', giveUp)
  })
  worker.postMessage([weights, null, 2, 16] satisfies StartMessage)
  try {
    const [failed, text] = await within(startLimitMs, answer, new KatagoEngineException('引擎启动超时'))
    if (failed) throw new KatagoEngineException(text)
    return new EngineClient(worker, text)
  } catch (error) {
    worker.terminate()
    throw error
  } finally {
    signal?.removeEventListener('abort', giveUp)
  }
}

export const engineWorkerProvider = provider<StartWorker>(
  () => () => new Worker(new URL('./engine.worker.ts', import.meta.url), { type: 'module', name: 'katago-engine' }),
)
