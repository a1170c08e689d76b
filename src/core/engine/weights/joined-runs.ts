import type { ReceiveOptions } from './receive-file.ts'

interface Run {
  readonly callers: Set<ReceiveOptions>
  readonly cancel: AbortController
  readonly result: Promise<void>
}

/** One run for each key at a time. Who asks while it goes on joins it; it is cancelled when the last one leaves. */
export class JoinedRuns {
  private readonly runs = new Map<string, Run>()

  async join(key: string, caller: ReceiveOptions, start: (options: ReceiveOptions) => Promise<void>): Promise<void> {
    let run = this.runs.get(key)
    while (run?.cancel.signal.aborted) {
      await run.result.catch(() => {})
      run = this.runs.get(key)
    }
    const { signal } = caller
    signal?.throwIfAborted()
    const joined = run ?? this.begin(key, start)
    joined.callers.add(caller)
    let leave = () => {}
    const left = new Promise<never>((_, reject) => {
      leave = () => reject(signal?.reason)
    })
    signal?.addEventListener('abort', leave)
    try {
      await Promise.race([joined.result, left])
    } finally {
      signal?.removeEventListener('abort', leave)
      joined.callers.delete(caller)
      if (joined.callers.size === 0) joined.cancel.abort(signal?.reason)
    }
  }

  private begin(key: string, start: (options: ReceiveOptions) => Promise<void>): Run {
    const callers = new Set<ReceiveOptions>()
    const cancel = new AbortController()
    const onProgress = (share: number) => {
      for (const caller of callers) caller.onProgress?.(share)
    }
    const result = start({ signal: cancel.signal, onProgress }).finally(() => this.runs.delete(key))
    const run = { callers, cancel, result }
    this.runs.set(key, run)
    return run
  }
}
