import { type ComponentType, lazy, memo, Suspense, useEffect } from 'react'
import { LoadingPage } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { AppErrorBoundary } from '../errors/error-boundary.tsx'
import { firstPageProvider } from '../first-page.ts'
import { NotFoundPage, PlaceholderPage, UnreachablePage } from './stand-ins.tsx'
import type { LoadPage, Screen } from './table.ts'

type AnyPage = ComponentType<object>

const pages = new Map<LoadPage, AnyPage>()

/** The page as a view, the same one each time it is opened. */
function viewOf(load: LoadPage): AnyPage {
  const view =
    pages.get(load) ??
    lazy(() =>
      load().then(
        // The route has been held against the page's own props.
        ({ default: Page }) => ({ default: Page as AnyPage }),
        (error) => {
          reportError(error)
          // The next opening asks again.
          pages.delete(load)
          return { default: UnreachablePage }
        },
      ),
    )
  pages.set(load, view)
  return view
}

/** Comes into the document with a page. */
function PageDrawn() {
  const { isDrawn } = useService(firstPageProvider)
  useEffect(isDrawn, [isDrawn])
  return null
}

/** What a route opened, or what stands in for it. */
export const PageView = memo(function PageView({ screen }: { screen: Screen | undefined }) {
  const Page = !screen ? NotFoundPage : screen.load ? viewOf(screen.load) : PlaceholderPage
  return (
    <AppErrorBoundary>
      <Suspense fallback={<LoadingPage />}>
        <Page {...screen?.props} />
        <PageDrawn />
      </Suspense>
    </AppErrorBoundary>
  )
})
