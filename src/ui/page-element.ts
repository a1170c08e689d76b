import { createContext, use, useCallback, useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { useService } from './services.ts'

export const PageElementScope = createContext<HTMLElement | null>(null)

/** The element of the page around a view. Dialogs open inside it, so that they are covered together with their page. */
export function usePageElement(): HTMLElement | null {
  return use(PageElementScope)
}

/** Whether another page lies on this one. */
export const isCovered = (page: HTMLElement | null) => page?.closest('[inert]') != null

/** Whether the page lies open, with no other one on it. */
export function usePageInSight(): boolean {
  const page = usePageElement()
  const listen = useCallback(
    (changed: () => void) => {
      const observer = new MutationObserver(changed)
      // The tabs are covered all together.
      for (let element: Element | null = page; element; element = element.parentElement) {
        observer.observe(element, { attributeFilter: ['inert'] })
      }
      return () => observer.disconnect()
    },
    [page],
  )
  return useSyncExternalStore(listen, () => !isCovered(page))
}

/** Runs whenever the page is in sight again after another one has covered it. Players hear of no request that fails. */
export function usePageReturn(returned: () => void): void {
  const api = useService(apiClientProvider)
  const isInSight = usePageInSight()
  const wasInSight = useRef(isInSight)
  const latest = useRef(returned)
  useEffect(() => {
    latest.current = returned
  })
  useEffect(() => {
    if (isInSight && !wasInSight.current) api.quietly(() => latest.current())
    wasInSight.current = isInSight
  }, [isInSight, api])
}

/** Runs while the page is in sight and the network is back, or the player: what did not come before may come now. */
export function useReconnection(reconnected: () => void): void {
  const reconnection = useService(reconnectionProvider)
  const isInSight = usePageInSight()
  const latest = useRef(reconnected)
  useEffect(() => {
    latest.current = reconnected
  })
  useEffect(() => (isInSight ? reconnection.listen(() => latest.current()) : undefined), [isInSight, reconnection])
}

/** How far keys scroll, as a share of what is seen. */
const scrolls: Readonly<Record<string, number>> = {
  ArrowUp: -0.1,
  ArrowDown: 0.1,
  PageUp: -0.9,
  PageDown: 0.9,
  ' ': 0.9,
  Home: -1000,
  End: 1000,
}

/**
 * For keys pressed on a page itself or on its tab: only a part of the page scrolls, and browsers look for that around
 * the focus.
 */
export function scrollByKey(page: Element | null, { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): void {
  const scroller = page?.querySelector('main')
  const share = (scrolls[key] ?? 0) * (key === ' ' && shiftKey ? -1 : 1)
  if (scroller && share) scroller.scrollBy({ top: share * scroller.clientHeight })
}

let named = 0

/** Names a page by its heading, once that is there. */
function nameByHeading(page: HTMLElement): boolean {
  const heading = page.querySelector('h1')
  if (!heading?.textContent) return false
  heading.id ||= `page-title-${++named}`
  if (page.getAttribute('aria-labelledby') !== heading.id) {
    page.role = 'group'
    page.setAttribute('aria-labelledby', heading.id)
  }
  return true
}

/** Whoever came by the tabs, or has gone on by now, keeps the place there. */
function isLeftBehind() {
  const { activeElement } = document
  return activeElement === document.body || activeElement?.closest('[inert]') != null
}

/** In milliseconds: a page without a heading by then has the keys all the same. */
const longest = 1000

/** Keyboards and screen readers follow onto a page that opens, and go back to the button that opened it. */
export function useFollowingFocus(element: HTMLElement | null, isTop: boolean) {
  const opener = useRef<HTMLElement>(undefined)
  useLayoutEffect(() => {
    if (!element || !isTop) return
    if (isLeftBehind()) opener.current?.focus({ preventScroll: true })
    // The button may be gone, or take no taps now.
    let isAwaited = isLeftBehind()
    const enter = () => {
      if (isAwaited && isLeftBehind()) element.focus({ preventScroll: true })
      isAwaited = false
    }
    // Readers say the name of what gets the keys, and only then.
    const name = () => nameByHeading(element) && enter()
    name()
    const headings = new MutationObserver(name)
    headings.observe(element, { childList: true, subtree: true })
    const timer = setTimeout(enter, longest)
    const scroll = (event: KeyboardEvent) => event.target === element && scrollByKey(element, event)
    element.addEventListener('keydown', scroll)
    return () => {
      headings.disconnect()
      clearTimeout(timer)
      element.removeEventListener('keydown', scroll)
      opener.current = element.querySelector<HTMLElement>('button:focus') ?? undefined
    }
  }, [element, isTop])
}
