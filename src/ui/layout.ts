import { createContext, use, useSyncExternalStore } from 'react'

/** What the frame around a page decided for it. */
export interface TabletFrameInfo {
  /** The navigation rail stands beside this page. */
  readonly railShown: boolean
  /** The page keeps to a centred column. */
  readonly contentLimited: boolean
}

export const PageFrameScope = createContext<TabletFrameInfo | null>(null)

export interface ScreenLayoutInfo {
  readonly width: number
  readonly height: number
  readonly isTablet: boolean
  /** A tablet held sideways, on a page that may use its whole width. */
  readonly isTabletLandscape: boolean
  /** Room for two columns. */
  readonly isWide: boolean
}

export function isTabletSize(width: number, height: number): boolean {
  return Math.min(width, height) >= 600
}

interface ScreenSize {
  readonly width: number
  readonly height: number
}

let size: ScreenSize | undefined

function measure(): ScreenSize {
  const { innerWidth: width, innerHeight: height } = window
  if (width !== size?.width) return { width, height }
  const isKeyboardOpen = height < size.height && document.activeElement?.matches(':read-write')
  return isKeyboardOpen || height === size.height ? size : { width, height }
}

function listen(changed: () => void) {
  const resized = () => {
    size = measure()
    changed()
  }
  window.addEventListener('resize', resized)
  return () => window.removeEventListener('resize', resized)
}

/**
 * The size of the app's window in CSS pixels. What a keyboard on the screen takes still counts, else a tablet would
 * arrange its pages anew under the fingers of somebody who writes.
 */
export function useScreenSize(): ScreenSize {
  return useSyncExternalStore(listen, () => (size ??= measure()))
}

/** How a page may arrange itself. */
export function useScreenLayout(): ScreenLayoutInfo {
  const { width, height } = useScreenSize()
  const frame = use(PageFrameScope)
  const isTablet = isTabletSize(width, height)
  return {
    width,
    height,
    isTablet,
    isTabletLandscape: !frame?.contentLimited && isTablet && width > height,
    isWide: frame?.railShown === true && !frame.contentLimited && width >= 900,
  }
}
