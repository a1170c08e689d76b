import { createContext, use } from 'react'

/** How a view moves through the app. A payload lives in memory: after a reload the page opens without it. */
export interface Navigation {
  /** Lays a page on top. */
  push(to: string, payload?: unknown): void
  /** Puts a page in the place of the one that stands. */
  go(to: string, payload?: unknown): void
  /** To the page below; where there is none, to `fallback`. */
  back(fallback?: string): void
  /** Whether a page lies below this one. */
  readonly canGoBack: boolean
}

const NavigationContext = createContext<Navigation | null>(null)

export const NavigationScope = NavigationContext.Provider

export function useNavigation(): Navigation {
  const navigation = use(NavigationContext)
  if (!navigation) throw new Error('No navigation around this view')
  return navigation
}
