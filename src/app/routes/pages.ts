import { makeAutoObservable } from 'mobx'
import type { Place } from '#ui/navigation.ts'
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
export class Pages {
  stack: readonly Page[] = []
  /** The tabs opened so far, in the order of opening: moving them in the document would lose their scroll places. */
  openedTabs: readonly Page[] = []
  private readonly waiting: (() => void)[] = []
  private unwinding = false

  constructor(
    private readonly tabPaths: readonly string[],
    private readonly resolve: Resolve,
  ) {
    makeAutoObservable<Pages, 'tabPaths' | 'resolve' | 'waiting' | 'unwinding'>(
      this,
      { tabPaths: false, resolve: false, waiting: false, unwinding: false },
      { autoBind: true, deep: false },
    )
    this.followHistory()
  }

  /** Follows the browser's own back and forward; returns what ends it. */
  start() {
    window.addEventListener('popstate', this.followHistory)
    return () => window.removeEventListener('popstate', this.followHistory)
  }

  get top(): Page {
    return this.stack[this.stack.length - 1]!
  }

  get canGoBack(): boolean {
    return this.top.depth > 0 && !this.isTab(this.top)
  }

  /** The pages that lie over the tabs. Covered ones stay mounted and alive. */
  get pagesAbove(): readonly Page[] {
    return this.stack.filter((page) => !this.isTab(page))
  }

  /** The tab in front, also while pages cover it. */
  get frontTab(): Page | undefined {
    return this.stack.findLast(this.isTab)
  }

  isTab(page: Page): boolean {
    return this.tabPaths.includes(page.path)
  }

  push(to: string, payload?: unknown) {
    const page = this.page(to, this.top.depth + 1, payload)
    if (this.isTab(page)) return this.go(to, payload)
    this.write(() => history.pushState(markOf(page), '', page.address))
    this.show([...this.stack, page])
  }

  /** Puts `to` in the place of everything that stands. */
  go(to: string, payload?: unknown) {
    const bottom = this.keepIfSame(this.page(to, 0, payload))
    const [firstTab] = this.tabPaths
    const stack =
      this.isTab(bottom) && bottom.path !== firstTab ? [this.page(firstTab!, 0), { ...bottom, depth: 1 }] : [bottom]
    this.rewriteHistory(this.top.depth, stack)
    this.show(stack)
  }

  /** Puts `to` in the place of the top page. */
  replace(to: string, payload?: unknown) {
    const page = this.keepIfSame(this.page(to, this.top.depth, payload))
    this.write(() => history.replaceState(markOf(page), '', page.address))
    this.show([...this.stack.slice(0, -1), page])
  }

  back(fallback = this.tabPaths[0]!) {
    if (this.top.depth > 0) history.back()
    else this.go(fallback)
  }

  /** The rules have changed (another session): whoever stands where they may not be is moved. */
  recheck() {
    const to = this.resolve(this.top.address, this.top.payload)
    if (to !== this.top.address) this.go(to)
  }

  /** For another account: nothing of the old one stays mounted; going back makes those pages anew. */
  forgetCovered() {
    this.openedTabs = []
    this.show([this.top])
  }

  /** After back, forward and reload the browser knows where we are; what lies deeper than that is gone. */
  private followHistory() {
    if (this.unwinding) {
      this.unwinding = false
      while (!this.unwinding && this.waiting.length) this.waiting.shift()!()
      return
    }
    const mark = (history.state ?? undefined) as HistoryMark | undefined
    const depth = mark?.depth ?? 0
    const kept = this.stack.find((page) => page.key === mark?.key && page.depth === depth)
    const page = kept ?? this.page(window.location.pathname + window.location.search, depth, undefined, mark?.key)
    this.write(() => history.replaceState(markOf(page), '', page.address))
    this.show([...this.stack.filter((below) => below.depth < depth), page])
  }

  /** The page that stands, opened once more, maybe with another query, keeps what it holds. */
  private keepIfSame(page: Page): Page {
    return page.path === this.top.path ? { ...page, key: this.top.key } : page
  }

  private rewriteHistory(depth: number, stack: readonly Page[]) {
    const last = stack.length - 1
    if (depth > last) {
      this.write(() => {
        this.unwinding = true
        history.go(last - depth)
      })
    }
    for (const page of stack.slice(Math.min(depth, last))) {
      const isDeeper = page.depth > depth
      this.write(() => history[isDeeper ? 'pushState' : 'replaceState'](markOf(page), '', page.address))
    }
  }

  /** The browser goes back in its own time; what is written meanwhile waits for it. */
  private write(change: () => void) {
    if (this.unwinding) this.waiting.push(change)
    else change()
  }

  private show(stack: readonly Page[]) {
    this.stack = stack
    const open = stack.filter(this.isTab)
    const kept = open.length ? this.openedTabs.map((tab) => open.find(({ key }) => key === tab.key) ?? tab) : []
    this.openedTabs = [...kept, ...open.filter(({ key }) => kept.every((tab) => tab.key !== key))]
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
