import { createContext, use, useSyncExternalStore } from 'react'

/** What the frame around a page decided for it. */
export interface TabletFrameInfo {
  /** The navigation rail stands beside this page. */
  readonly railShown: boolean
  /** The page keeps to a centred column. */
  readonly contentLimited: boolean
}

const FrameContext = createContext<TabletFrameInfo | null>(null)

export const PageFrameScope = FrameContext.Provider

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

let size = { width: 0, height: 0 }

function currentSize() {
  const { innerWidth: width, innerHeight: height } = window
  if (width !== size.width || height !== size.height) size = { width, height }
  return size
}

function listen(changed: () => void) {
  window.addEventListener('resize', changed)
  return () => window.removeEventListener('resize', changed)
}

/** The size of the app's window in CSS pixels. */
export function useScreenSize() {
  return useSyncExternalStore(listen, currentSize)
}

/** How a page may arrange itself. */
export function useScreenLayout(): ScreenLayoutInfo {
  const { width, height } = useScreenSize()
  const frame = use(FrameContext)
  const isTablet = isTabletSize(width, height)
  return {
    width,
    height,
    isTablet,
    isTabletLandscape: !frame?.contentLimited && isTablet && width > height,
    isWide: frame?.railShown === true && !frame.contentLimited && width >= 900,
  }
}
