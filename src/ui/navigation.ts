import { createContext, use } from 'react'

/** How a view moves through the app. A payload lives in memory: after a reload the page opens without it. */
export interface Navigation {
  /** Lays a page on top. */
  push(to: string, payload?: unknown): void
  /** Puts a page in the place of all that stands. */
  go(to: string, payload?: unknown): void
  /** To the page below; where there is none, to `fallback`. */
  back(fallback?: string): void
}

/** Where a page was opened: "/problems/42?pool=GRADE" with what was handed over in memory. */
export interface Place {
  readonly path: string
  readonly query: URLSearchParams
  readonly payload?: unknown
}

export const NavigationScope = createContext<Navigation | null>(null)
export const PlaceScope = createContext<Place | null>(null)

export function useNavigation(): Navigation {
  const navigation = use(NavigationScope)
  if (!navigation) throw new Error('No navigation around this view')
  return navigation
}

/** The place of the page around this view. */
export function usePlace(): Place {
  const place = use(PlaceScope)
  if (!place) throw new Error('No page around this view')
  return place
}
