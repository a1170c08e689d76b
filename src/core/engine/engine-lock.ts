import { provider } from '../container.ts'
import { OfflineAiEngineLeaseCancelledException } from './exceptions.ts'

export interface EngineLease {
  /** Hands the lock on; only the first call counts. */
  release(): void
}

/** The device runs one engine at a time: who wants one waits for its turn, first come first served. */
export class EngineLock {
  private held = false
  private readonly queue = new Set<() => void>()

  acquire(signal?: AbortSignal): Promise<EngineLease> {
    return new Promise((resolve, reject) => {
      const take = () => {
        signal?.removeEventListener('abort', leave)
        resolve(this.lease())
      }
      const leave = () => {
        this.queue.delete(take)
        reject(new OfflineAiEngineLeaseCancelledException())
      }
      if (signal?.aborted) return leave()
      if (!this.held) return take()
      signal?.addEventListener('abort', leave, { once: true })
      this.queue.add(take)
    })
  }

  private lease(): EngineLease {
    this.held = true
    let isReleased = false
    return {
      release: () => {
        if (isReleased) return
        isReleased = true
        this.held = false
        const [next] = this.queue
        if (next) this.queue.delete(next)
        next?.()
      },
    }
  }
}

export const engineLockProvider = provider(() => new EngineLock())
