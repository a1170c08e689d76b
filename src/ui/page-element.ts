import { createContext, use } from 'react'

export const PageElementScope = createContext<HTMLElement | null>(null)

/** The element of the page around a view. Dialogs open inside it, so that they are covered together with their page. */
export function usePageElement(): HTMLElement | null {
  return use(PageElementScope)
}
