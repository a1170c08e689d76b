import { type ComponentProps, type ReactNode, useRef } from 'react'
import { AppBar, type AppBarProps } from './app-bar.tsx'
import { classNames } from './class-names.ts'
import { useHoldLaunch } from './launch/launch-overlay.tsx'
import { usePullToRefresh, useToldRefresh } from './pull-to-refresh.ts'
import { SkeletonRows } from './skeleton.tsx'
import { StonesTurning } from './stones.tsx'

/** The paper that full pages lie on: a soft gradient, with a glow near the top when surfaces are tactile. */
export function PageBackground({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('page-background', className)} {...rest} />
}

/** Stands while a page's own code is on its way. */
export function LoadingPage() {
  useHoldLaunch()
  return (
    <PageBackground aria-busy className="h-full">
      <div className="page-loading page-content max-w-140">
        <SkeletonRows />
      </div>
    </PageBackground>
  )
}

export interface PageProps extends AppBarProps {
  children: ReactNode
  /** Stands below the scrolling part, usually a docked `ActionBar`. */
  footer?: ReactNode
  /** How wide the content grows on a tablet. */
  width?: 'narrow' | 'about' | 'home' | 'wide' | 'columns' | 'full'
  /** What pulling the page down does. Where it answers false, the player is told that nothing new came. */
  onRefresh?: () => Promise<unknown>
  'data-key'?: string
}

const widths = {
  narrow: 'max-w-140',
  about: 'max-w-170',
  home: 'max-w-180',
  wide: 'max-w-240',
  columns: 'max-w-270',
  full: '',
}

/** Stands above a part of a page. */
export function SectionTitle({ className, ...rest }: ComponentProps<'h2'>) {
  return <h2 className={classNames('section-title', className)} {...rest} />
}

/** A whole page: app bar, scrolling content in one column, and a foot. */
export function Page({
  children,
  footer,
  width = 'narrow',
  onRefresh,
  className,
  'data-key': dataKey,
  ...bar
}: PageProps) {
  const scroller = useRef<HTMLElement>(null)
  const refresh = useToldRefresh(onRefresh)
  const { pull, refreshing } = usePullToRefresh(scroller, onRefresh && refresh)
  return (
    <PageBackground data-key={dataKey} className="flex h-full flex-col">
      <AppBar {...bar} className={classNames('mx-auto w-full', widths[width])} />
      <main
        ref={scroller}
        // A row of cards on the home page runs from edge to edge.
        className={classNames(
          'relative min-h-0 flex-1 overflow-y-auto overscroll-contain',
          width === 'home' && '@container',
        )}
      >
        <Pulled pull={pull} refreshing={refreshing} />
        <div className={classNames('page-content', widths[width], className)}>{children}</div>
      </main>
      {footer}
    </PageBackground>
  )
}

/** What comes into sight over a list that is pulled down. */
export function Pulled({ pull, refreshing }: ReturnType<typeof usePullToRefresh>) {
  return (
    <div
      aria-hidden
      className="grid place-items-center overflow-hidden transition-[height]"
      style={{ height: refreshing ? 56 : pull * 72 }}
    >
      {(pull > 0 || refreshing) && <StonesTurning className="text-[32px]" />}
    </div>
  )
}
