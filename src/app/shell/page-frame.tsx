import { useMemo, useState } from 'react'
import { PageFrameScope } from '#ui/layout.ts'
import { PlaceScope } from '#ui/navigation.ts'
import { PageElementScope, useFollowingFocus } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { PageView } from '../routes/page-view.tsx'
import type { Page } from '../routes/pages.ts'
import { routerProvider } from '../routes/router.ts'

export interface PageFrameProps {
  page: Page
  /** Tabs change without a motion; other pages move in and out. */
  isTab?: boolean
  isTop: boolean
  /** Another page lies on this one: it stays alive, but out of sight and out of reach. */
  covered: boolean
  /** Set while the page is on its way out. */
  onLeft?: () => void
  /** When it opens, another page still lies above it. */
  comesUnder?: boolean
  isWideScreen: boolean
}

/** One open page in its place on the stack. */
export function PageFrame(props: PageFrameProps) {
  const { page, isTab = false, isTop, covered, onLeft, comesUnder = false, isWideScreen } = props
  const router = useService(routerProvider)
  const screen = useMemo(() => router.open(page.address, page.payload), [router, page])
  const [element, setElement] = useState<HTMLElement | null>(null)
  useFollowingFocus(element, isTop)
  const isLimited = isWideScreen && !isTab && !screen?.isWide
  const frame = useMemo(
    () => ({ railShown: isWideScreen && isTab, contentLimited: isLimited }),
    [isWideScreen, isTab, isLimited],
  )
  // Fading both in and out, the two would show what lies below them.
  const [isUnder] = useState(comesUnder)
  const motion = screen?.isOpened ? 'slide' : screen?.isGame ? 'plain' : page.depth > 0 ? 'slide' : 'fade'
  const isLeaving = onLeft !== undefined
  return (
    <section
      className="page-frame page-background"
      data-motion={isTab ? undefined : motion}
      data-under={isUnder || undefined}
      data-opened={screen?.isOpened || undefined}
      data-covered={covered || undefined}
      data-leaving={isLeaving || undefined}
      inert={covered || isLeaving}
      onAnimationEnd={(event) => {
        if (event.target === event.currentTarget) onLeft?.()
      }}
    >
      <div
        ref={setElement}
        tabIndex={-1}
        className={isLimited ? 'page-column page-column-limited' : 'page-column'}
        data-page={page.path}
        data-key={isLimited ? 'tablet_navigation.content_edge' : undefined}
      >
        <PageFrameScope value={frame}>
          <PlaceScope value={page}>
            <PageElementScope value={element}>
              <PageView screen={screen} />
            </PageElementScope>
          </PlaceScope>
        </PageFrameScope>
      </div>
    </section>
  )
}
