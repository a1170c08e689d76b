import { provider } from '../container.ts'
import { Events } from '../events.ts'

export type LifecycleState = 'resumed' | 'paused'

export interface Lifecycle {
  readonly state: LifecycleState
  listen(listener: (state: LifecycleState) => void): () => void
}

/** A page is in sight or not; `pagehide` is the last that a web view tells. */
class PageLifecycle implements Lifecycle {
  private readonly changes = new Events<LifecycleState>()
  state: LifecycleState = this.read()

  constructor() {
    const update = () => this.become(this.read())
    document.addEventListener('visibilitychange', update)
    window.addEventListener('pagehide', () => this.become('paused'))
    window.addEventListener('pageshow', update)
  }

  listen(listener: (state: LifecycleState) => void) {
    return this.changes.listen(listener)
  }

  private read(): LifecycleState {
    return document.visibilityState === 'visible' ? 'resumed' : 'paused'
  }

  private become(state: LifecycleState) {
    if (state === this.state) return
    this.state = state
    this.changes.emit(state)
  }
}

export const lifecycleProvider = provider<Lifecycle>(() => new PageLifecycle())
