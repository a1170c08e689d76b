import { createContext, use, useEffect, useRef } from 'react'

export const PageElementScope = createContext<HTMLElement | null>(null)

/** The element of the page around a view. Dialogs open inside it, so that they are covered together with their page. */
export function usePageElement(): HTMLElement | null {
  return use(PageElementScope)
}

/** Runs whenever the page is in sight again after another one has covered it. */
export function usePageReturn(returned: () => void): void {
  const page = usePageElement()
  const latest = useRef(returned)
  useEffect(() => {
    latest.current = returned
  })
  useEffect(() => {
    if (!page) return
    const isCovered = () => page.closest('[inert]') !== null
    let wasCovered = isCovered()
    const observer = new MutationObserver(() => {
      const covered = isCovered()
      if (wasCovered && !covered) latest.current()
      wasCovered = covered
    })
    // The tabs are covered all together.
    for (let element: Element | null = page; element; element = element.parentElement) {
      observer.observe(element, { attributeFilter: ['inert'] })
    }
    return () => observer.disconnect()
  }, [page])
}
