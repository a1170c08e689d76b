/** Tells its listeners what happened. An event that nobody listens to is lost. */
export class Events<T> {
  private readonly listeners = new Set<(event: T) => void>()

  /** Returns what ends the listening. */
  listen(listener: (event: T) => void): () => void {
    const own = (event: T) => listener(event)
    this.listeners.add(own)
    return () => void this.listeners.delete(own)
  }

  emit(event: T): void {
    for (const listener of [...this.listeners]) listener(event)
  }
}
