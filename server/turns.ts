import { AsyncLocalStorage } from 'node:async_hooks'

/** For whom the server works right now, by their groups. What it does of its own accord comes before everybody's. */
export const asker = new AsyncLocalStorage<readonly string[]>()

/** Something that so many can have at once. Whoever comes later waits for their turn, but not for ever where that is said. */
export class Scarce {
  private readonly queue = new Turns<() => void>()
  private lent = 0

  constructor(
    private readonly most: number,
    private readonly patienceMs?: number,
  ) {}

  get isLent(): boolean {
    return this.lent > 0
  }

  /** How many wait. */
  get waiting(): number {
    return this.queue.size
  }

  async lend<T>(work: () => Promise<T>): Promise<T> {
    if (this.lent < this.most) this.lent++
    else await this.wait()
    try {
      return await work()
    } finally {
      const next = this.queue.next()
      if (next) next()
      else this.lent--
    }
  }

  private wait(): Promise<void> {
    return new Promise((resolve, reject) => {
      const start = () => {
        clearTimeout(timer)
        resolve()
      }
      const giveUp = () => {
        this.queue.remove(start)
        reject(new Error('Nothing became free in time'))
      }
      const timer = this.patienceMs === undefined ? undefined : setTimeout(giveUp, this.patienceMs)
      this.queue.add(asker.getStore() ?? [], start)
    })
  }
}

/**
 * Who waits for something scarce. Each names the groups it belongs to, the widest first: a network, a household, an
 * account. Groups take turns, within them the smaller ones do, so that nobody gets more by coming under many names.
 */
export class Turns<T> {
  size = 0
  private readonly waiting: T[] = []
  /** In the order of their turns. */
  private readonly groups = new Map<string, Turns<T>>()

  add([group, ...narrower]: readonly string[], item: T): void {
    this.size++
    if (group === undefined) {
      this.waiting.push(item)
      return
    }
    const members = this.groups.get(group) ?? new Turns<T>()
    this.groups.set(group, members)
    members.add(narrower, item)
  }

  next(): T | undefined {
    if (this.waiting.length > 0) {
      this.size--
      return this.waiting.shift()
    }
    const [first] = this.groups
    if (!first) return undefined
    const [group, members] = first
    this.size--
    const item = members.next()
    this.groups.delete(group)
    if (members.size > 0) this.groups.set(group, members)
    return item
  }

  /** Sends away whoever came last in the group that has most waiting. */
  dropOne(): T | undefined {
    if (this.size === 0) return undefined
    this.size--
    const [largest] = [...this.groups].sort(([, a], [, b]) => b.size - a.size)
    if (!largest || largest[1].size < this.waiting.length) return this.waiting.pop()
    const [group, members] = largest
    const item = members.dropOne()
    if (members.size === 0) this.groups.delete(group)
    return item
  }

  remove(item: T): boolean {
    const index = this.waiting.indexOf(item)
    if (index >= 0) this.waiting.splice(index, 1)
    const isFound = index >= 0 || [...this.groups.values()].some((members) => members.remove(item))
    if (isFound) this.size--
    for (const [group, members] of this.groups) if (members.size === 0) this.groups.delete(group)
    return isFound
  }
}
