import { createContext, use, useCallback, useEffect, useRef, useSyncExternalStore } from 'react'

export const PageElementScope = createContext<HTMLElement | null>(null)

/** The element of the page around a view. Dialogs open inside it, so that they are covered together with their page. */
export function usePageElement(): HTMLElement | null {
  return use(PageElementScope)
}

const isCovered = (page: HTMLElement | null) => page?.closest('[inert]') != null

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

/** Runs whenever the page is in sight again after another one has covered it. */
export function usePageReturn(returned: () => void): void {
  const isInSight = usePageInSight()
  const wasInSight = useRef(isInSight)
  const latest = useRef(returned)
  useEffect(() => {
    latest.current = returned
  })
  useEffect(() => {
    if (isInSight && !wasInSight.current) latest.current()
    wasInSight.current = isInSight
  }, [isInSight])
}
