import { makeAutoObservable } from 'mobx'
import type { Navigation, Place } from '#ui/navigation.ts'
import { parseLocation } from './location.ts'

/** One entry of the history. Its payload is in memory only, so a reload loses it. */
export interface Page extends Place {
  /** A tab has its path as key: there is one of each, wherever the history leads. */
  readonly key: string
  readonly address: string
  readonly depth: number
}

interface HistoryMark {
  readonly key: string
  readonly depth: number
}

/** Where an address leads after all redirects. */
export type Resolve = (address: string, payload?: unknown) => string

const newKey = () => Math.random().toString(36).slice(2)

/**
 * The pages that lie on each other, kept in step with the browser's history. The first tab lies at the bottom and
 * the others on it, so that going back leads from any tab to the first and from there out of the app.
 */
export class Pages implements Navigation {
  stack: readonly Page[] = []
  /** The tabs opened so far, in the order of opening: moving them in the document would lose their scroll places. */
  openedTabs: readonly Page[] = []
  /** Set while the browser goes where the app sends it, which it does in its own time: what to do when it is there. */
  private onArrival: (() => void) | undefined
  private readonly waiting: (() => void)[] = []
  /** Until somebody touches the app: how deep entries lay here before a reload, or the browser's own "back". */
  private ahead = 0
  /** Who is asked before one goes back, the latest first: a page, or a dialog over whatever page stands. */
  private held: readonly { readonly page: string | undefined; readonly asked: () => void }[] = []

  constructor(
    private readonly tabPaths: readonly string[],
    private readonly resolve: Resolve,
  ) {
    makeAutoObservable<Pages, 'tabPaths' | 'resolve' | 'onArrival' | 'waiting' | 'ahead' | 'held' | 'hold'>(
      this,
      { tabPaths: false, resolve: false, onArrival: false, waiting: false, ahead: false, held: false, hold: false },
      { autoBind: true, deep: false },
    )
    this.readHistory()
    this.ahead = this.top.depth
  }

  /** Follows the browser's own back and forward; returns what ends it. */
  start() {
    const listeners = new AbortController()
    const { signal } = listeners
    window.addEventListener('popstate', this.arrive, { signal })
    // Whoever comes back from another website, to the app as they left it, has that one's entries ahead.
    for (const type of ['pointerup', 'keydown', 'pagehide'] as const) {
      window.addEventListener(type, this.forgetAhead, { capture: true, signal })
    }
    return () => listeners.abort()
  }

  get top(): Page {
    return this.stack[this.stack.length - 1]!
  }

  /** The pages that lie over the tabs. Covered ones stay mounted and alive. */
  get pagesAbove(): readonly Page[] {
    return this.stack.filter((page) => !this.isTab(page))
  }

  /** The tab in front, also while pages cover it. */
  get frontTab(): Page | undefined {
    return this.stack.findLast(this.isTab)
  }

  /** As it lies at the bottom, or made anew. */
  private get firstTab(): Page {
    const path = this.tabPaths[0]!
    return this.stack.find((page) => page.path === path && page.depth === 0) ?? this.page(path, 0)
  }

  /** Going back leads home before it leads out of the app, for whoever may be there. */
  private liesOnFirstTab({ path }: Page): boolean {
    const first = this.tabPaths[0]!
    return path !== first && this.resolve(first) === first
  }

  isTab(page: Page): boolean {
    return this.tabPaths.includes(page.path)
  }

  push(to: string, payload?: unknown) {
    this.whenStill(() => {
      const page = this.page(to, this.top.depth + 1, payload)
      if (this.isTab(page)) return this.go(to, payload)
      this.write([page])
      this.show([...this.stack, page])
    })
  }

  go(to: string, payload?: unknown) {
    this.whenStill(() => {
      const page = this.page(to, 0, payload)
      // The page that stands, opened once more, maybe with another query, keeps what it holds.
      const opened = page.path === this.top.path ? { ...page, key: this.top.key } : page
      const stack = this.liesOnFirstTab(page) ? [this.firstTab, { ...opened, depth: 1 }] : [opened]
      this.write(stack.filter((each) => !this.stack.includes(each)))
      this.show(stack)
    })
  }

  holdBack(place: Place | undefined, asked: () => void) {
    const hold = { page: (place as Page | undefined)?.key, asked }
    this.held = [...this.held, hold]
    return () => {
      this.held = this.held.filter((other) => other !== hold)
    }
  }

  standOnItself() {
    this.whenStill(() => {
      if (this.top.depth > 0 || !this.hold) return
      const page = { ...this.top, depth: 1 }
      this.write([page])
      this.show([page])
    })
  }

  /** Answers whether the page on top has something to ask first. */
  askBefore(): boolean {
    const { hold } = this
    hold?.asked()
    return hold !== undefined
  }

  /** Who is asked before one goes back from the page on top. */
  private get hold() {
    return this.held.findLast(({ page = this.top.key }) => page === this.top.key)
  }

  back(fallback = this.tabPaths[0]!) {
    this.whenStill(() => {
      if (this.askBefore()) return
      if (this.top.depth > 0) this.travel(-1, this.followHistory)
      else this.go(fallback)
    })
  }

  /** The rules have changed (another session): whoever stands where they may not be is moved. */
  recheck() {
    const to = this.resolve(this.top.address, this.top.payload)
    if (to !== this.top.address) this.go(to)
  }

  private travel(steps: number, onArrival: () => void) {
    this.onArrival = onArrival
    // Browsers forget the oldest entries of a very long history.
    history.go(Math.max(steps, 1 - history.length))
  }

  /**
   * Gives pages that lie on each other their entries. After a reload, and once somebody has gone back by Chrome's own
   * button, it goes past all entries of an app that makes a new one before it is touched: then the old ones are used again.
   */
  private write([page, ...above]: readonly Page[], from = this.top.depth) {
    if (!page) return
    const depth = Math.min(page.depth, Math.max(from, this.ahead))
    const write = () => {
      history[page.depth > depth ? 'pushState' : 'replaceState'](markOf(page), '', page.address)
      this.write(above, page.depth)
    }
    if (depth === from) write()
    else this.travel(depth - from, write)
  }

  private forgetAhead(event: Event) {
    // To browsers this key is no touch.
    if ((event as KeyboardEvent).key !== 'Escape') this.ahead = 0
  }

  private arrive() {
    const { onArrival = this.followButton } = this
    this.onArrival = undefined
    onArrival()
    while (!this.onArrival && this.waiting.length) this.waiting.shift()!()
  }

  /** Somebody has gone back or forward by the browser's own button. */
  private followButton() {
    const { hold } = this
    this.ahead = Math.max(this.ahead, this.top.depth)
    if (!hold) return this.followHistory()
    this.comeBack()
    hold.asked()
  }

  /** Sends the browser to the page that stays. Who pressed "back" twice on a busy phone has gone once more meanwhile. */
  private comeBack() {
    const { depth = 0 } = readMark()
    if (depth !== this.top.depth) this.travel(this.top.depth - depth, this.comeBack)
  }

  private whenStill(change: () => void) {
    if (this.onArrival) this.waiting.push(change)
    else change()
  }

  private followHistory() {
    this.readHistory()
    this.recheck()
  }

  /** After back, forward and reload the browser knows where we are; what lies deeper than that is gone. */
  private readHistory() {
    const { key, depth = 0 } = readMark()
    const kept = this.stack.find((page) => page.key === key && page.depth === depth)
    const page = kept ?? this.page(window.location.pathname + window.location.search, depth, undefined, key)
    history.replaceState(markOf(page), '', page.address)
    this.show([...this.stack.filter((below) => below.depth < depth), page])
  }

  private show(stack: readonly Page[]) {
    this.stack = stack
    const { frontTab, openedTabs } = this
    if (!frontTab) this.openedTabs = []
    else if (openedTabs.every(({ key }) => key !== frontTab.key)) this.openedTabs = [...openedTabs, frontTab]
    else this.openedTabs = openedTabs.map((tab) => (tab.key === frontTab.key ? frontTab : tab))
  }

  private page(to: string, depth: number, payload?: unknown, key = newKey()): Page {
    const address = this.resolve(to, payload)
    const location = parseLocation(address)
    return {
      ...location,
      key: this.tabPaths.includes(location.path) ? location.path : key,
      address,
      depth,
      payload: address === to ? payload : undefined,
    }
  }
}

function markOf({ key, depth }: Page): HistoryMark {
  return { key, depth }
}

/** That of the entry where the browser stands; a link from outside has none. */
const readMark = () => (history.state ?? {}) as Partial<HistoryMark>
