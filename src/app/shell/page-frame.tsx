import { type ReactNode, useMemo, useState } from 'react'
import { PageFrameScope } from '#ui/layout.ts'
import { PlaceScope } from '#ui/navigation.ts'
import { PageElementContext } from '#ui/page-element.ts'
import type { Page } from '../routes/pages.ts'

export type PageMotion = 'slide' | 'fade' | 'none'

export interface PageFrameProps {
  page: Page
  /** Another page lies on this one: it stays alive, but out of sight and out of reach. */
  covered: boolean
  motion: PageMotion
  /** Set while the page is on its way out. */
  onLeft?: () => void
  /** Keeps to a centred column on a wide screen. */
  limited: boolean
  railShown: boolean
  children: ReactNode
}

export function PageFrame({ page, covered, motion, onLeft, limited, railShown, children }: PageFrameProps) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const frame = useMemo(() => ({ railShown, contentLimited: limited }), [railShown, limited])
  const isLeaving = onLeft !== undefined
  return (
    <section
      className="page-frame"
      data-motion={motion}
      data-covered={covered || undefined}
      data-leaving={isLeaving || undefined}
      inert={covered || isLeaving}
      onAnimationEnd={(event) => {
        if (event.target === event.currentTarget) onLeft?.()
      }}
    >
      <div
        ref={setElement}
        className={limited ? 'page-column page-column-limited' : 'page-column'}
        data-page={page.path}
      >
        <PageFrameScope value={frame}>
          <PlaceScope value={page}>
            <PageElementContext value={element}>{children}</PageElementContext>
          </PlaceScope>
        </PageFrameScope>
      </div>
    </section>
  )
}
