import { useMemo, useState } from 'react'
import { PageFrameScope } from '#ui/layout.ts'
import { PlaceScope } from '#ui/navigation.ts'
import { PageElementContext } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { PageView } from '../routes/page-view.tsx'
import type { Page } from '../routes/pages.ts'
import { routerProvider } from '../routes/router.ts'

export interface PageFrameProps {
  page: Page
  /** Tabs change without a motion; other pages move in and out. */
  isTab?: boolean
  /** Another page lies on this one: it stays alive, but out of sight and out of reach. */
  covered: boolean
  /** Set while the page is on its way out. */
  onLeft?: () => void
  isWideScreen: boolean
}

/** One open page in its place on the stack. */
export function PageFrame({ page, isTab = false, covered, onLeft, isWideScreen }: PageFrameProps) {
  const router = useService(routerProvider)
  const screen = useMemo(() => router.open(page.address, page.payload), [router, page])
  const [element, setElement] = useState<HTMLElement | null>(null)
  const isLimited = isWideScreen && !isTab
  const frame = useMemo(
    () => ({ railShown: isWideScreen && isTab, contentLimited: isLimited }),
    [isWideScreen, isTab, isLimited],
  )
  const motion = page.depth > 0 && !screen?.isGame ? 'slide' : 'fade'
  const isLeaving = onLeft !== undefined
  return (
    <section
      className="page-frame"
      data-motion={isTab ? undefined : motion}
      data-covered={covered || undefined}
      data-leaving={isLeaving || undefined}
      inert={covered || isLeaving}
      onAnimationEnd={(event) => {
        if (event.target === event.currentTarget) onLeft?.()
      }}
    >
      <div
        ref={setElement}
        className={isLimited ? 'page-column page-column-limited' : 'page-column'}
        data-page={page.path}
      >
        <PageFrameScope value={frame}>
          <PlaceScope value={page}>
            <PageElementContext value={element}>
              <PageView screen={screen} />
            </PageElementContext>
          </PlaceScope>
        </PageFrameScope>
      </div>
    </section>
  )
}
