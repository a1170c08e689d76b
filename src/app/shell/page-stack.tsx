import '#ui/kit/page-motion.css'
import './shell.css'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { isTabletSize, useScreenSize } from '#ui/layout.ts'
import { useService } from '#ui/services.ts'
import type { Page } from '../routes/pages.ts'
import { routerProvider } from '../routes/router.ts'
import { MainTabs } from './main-tabs.tsx'
import { PageFrame } from './page-frame.tsx'

/** The pages that have just been left, for the moment in which they move out. */
function useLeaving(pages: readonly Page[]) {
  const [seen, setSeen] = useState({ pages, leaving: [] as readonly Page[] })
  if (seen.pages !== pages) {
    const isGone = (page: Page) => pages.every(({ key }) => key !== page.key)
    // Of several that go at once only the uppermost was in sight.
    const left = seen.pages.slice(-1).filter(isGone)
    // Browsers can lead forward again to a page that is still moving out.
    setSeen({ pages, leaving: [...seen.leaving.filter(isGone), ...left] })
  }
  const forget = (page: Page) => setSeen((now) => ({ ...now, leaving: now.leaving.filter((other) => other !== page) }))
  return { leaving: seen.leaving, forget }
}

/** Everything that is open: the five tabs side by side under their bar, and the pages laid over them. */
export const PageStack = observer(function PageStack() {
  const router = useService(routerProvider)
  const { viewer } = useService(sessionControllerProvider)
  const { width, height } = useScreenSize()
  const { pages } = router
  const { top, openedTabs, pagesAbove } = pages
  const { leaving, forget } = useLeaving(pagesAbove)

  const isWide = isTabletSize(width, height) && width > height
  const tab = pages.frontTab
  const tabsCovered = !pages.isTab(top)

  return (
    <>
      {tab && (
        <div
          // Another player finds nothing that the tabs held for the one before.
          key={viewer?.id}
          className="shell-tabs"
          data-rail={isWide || undefined}
          data-covered={tabsCovered || undefined}
          inert={tabsCovered}
        >
          <div className="shell-tabs-pages">
            {openedTabs.map((page) => (
              <PageFrame
                key={page.key}
                page={page}
                isTab
                isTop={page.key === top.key}
                covered={page.key !== tab.key}
                isWideScreen={isWide}
              />
            ))}
          </div>
          <MainTabs as={isWide ? 'rail' : 'bar'} current={tab.path} />
        </div>
      )}
      {/* One list for both: a page that leaves keeps its element, and so what it shows. */}
      {[...pagesAbove, ...leaving].map((page) => (
        <PageFrame
          key={page.key}
          page={page}
          isTop={page === top}
          covered={page !== top && !leaving.includes(page)}
          onLeft={leaving.includes(page) ? () => forget(page) : undefined}
          comesUnder={leaving.length > 0}
          isWideScreen={isWide}
        />
      ))}
    </>
  )
})
