import { provider } from '../container.ts'
import { OfflineAiEngineLeaseCancelledException } from './exceptions.ts'

export interface EngineLease {
  /** Hands the lock on; only the first call counts. */
  release(): void
}

/**
 * The device runs one engine at a time: who wants one waits for its turn, first come first served. Who has it is asked to
 * give way, for he may not need it just now.
 */
export class EngineLock {
  private held = false
  private askHolder = () => {}
  private readonly queue = new Set<() => void>()

  acquire(signal?: AbortSignal, giveWay = () => {}): Promise<EngineLease> {
    return new Promise((resolve, reject) => {
      const take = () => {
        signal?.removeEventListener('abort', leave)
        resolve(this.lease(giveWay))
      }
      const leave = () => {
        this.queue.delete(take)
        reject(new OfflineAiEngineLeaseCancelledException())
      }
      if (signal?.aborted) return leave()
      if (!this.held) return take()
      signal?.addEventListener('abort', leave, { once: true })
      this.queue.add(take)
      this.askHolder()
    })
  }

  private lease(giveWay: () => void): EngineLease {
    this.held = true
    this.askHolder = giveWay
    if (this.queue.size) giveWay()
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
