import { createContext, use, useEffect, useRef } from 'react'

/** How a view moves through the app. A payload lives in memory: after a reload the page opens without it. */
export interface Navigation {
  /** Lays a page on top. */
  push(to: string, payload?: unknown): void
  /** Puts a page in the place of all that stands. */
  go(to: string, payload?: unknown): void
  /** To the page below; where there is none, to `fallback`. */
  back(fallback?: string): void
  /** Until the returned function is called, going back from this page, or from any, asks instead. */
  holdBack?(place: Place | undefined, asked: () => void): () => void
  /** Lets a page hold back although it is the first: of what leads out of the app a browser does not ask. */
  standOnItself?(): void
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

/** Puts a page in the place of the one on top; what lies below stays. */
export function replacePage(navigation: Navigation, to: string, payload?: unknown, below = '/home'): void {
  navigation.back(below)
  navigation.push(to, payload)
}

/** While `isHeld`, neither a gesture nor the browser leads away from what stands: `asked` decides what going back does. */
export function useHoldBack(isHeld: boolean, asked: () => void): void {
  const navigation = use(NavigationScope)
  const place = use(PlaceScope) ?? undefined
  const latest = useRef(asked)
  useEffect(() => {
    latest.current = asked
  })
  useEffect(
    () => (isHeld ? navigation?.holdBack?.(place, () => latest.current()) : undefined),
    [isHeld, navigation, place],
  )
}

/** The place of the page around this view. */
export function usePlace(): Place {
  const place = use(PlaceScope)
  if (!place) throw new Error('No page around this view')
  return place
}
