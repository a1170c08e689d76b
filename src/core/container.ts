/** How to make one shared thing. The definition itself is the key under which the container keeps it. */
export interface Provider<T> {
  readonly make: (get: Get) => T
}

export type Get = <T>(provider: Provider<T>) => T

export function provider<T>(make: (get: Get) => T): Provider<T> {
  return { make }
}

/** Holds what the whole app shares. Everything is made once, when first asked for. */
export class Container {
  private readonly made = new Map<Provider<unknown>, unknown>()
  private readonly making = new Set<Provider<unknown>>()

  readonly get: Get = <T>(wanted: Provider<T>): T => {
    if (this.made.has(wanted)) return this.made.get(wanted) as T
    if (this.making.has(wanted)) throw new Error(`A provider needs itself: ${wanted.make}`)
    this.making.add(wanted)
    try {
      const value = wanted.make(this.get)
      this.made.set(wanted, value)
      return value
    } finally {
      this.making.delete(wanted)
    }
  }

  /** Puts `value` in the place of what the provider would make; for tests and for start-up. */
  set<T>(replaced: Provider<T>, value: T): this {
    this.made.set(replaced, value)
    return this
  }
}
