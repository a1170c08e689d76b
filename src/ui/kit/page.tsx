import type { ComponentProps, ReactNode } from 'react'
import { AppBar, type AppBarProps } from './app-bar.tsx'
import { classNames } from './class-names.ts'

/** The paper that full pages lie on: a soft gradient, with a glow near the top when surfaces are tactile. */
export function PageBackground({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('page-background', className)} {...rest} />
}

export interface PageProps extends AppBarProps {
  children: ReactNode
  /** Stands below the scrolling part, usually a docked `ActionBar`. */
  footer?: ReactNode
  /** How wide the content grows on a tablet. */
  width?: 'narrow' | 'wide' | 'full'
}

const widths = { narrow: 'max-w-120', wide: 'max-w-240', full: '' }

/** A whole page: app bar, scrolling content in one column, and a foot. */
export function Page({ children, footer, width = 'narrow', className, ...bar }: PageProps) {
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar {...bar} />
      <main className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        <div className={classNames('mx-auto flex min-h-full flex-col gap-4 px-4 pt-2 pb-8', widths[width], className)}>
          {children}
        </div>
      </main>
      {footer}
    </PageBackground>
  )
}
