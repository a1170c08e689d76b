import { type ComponentType, lazy, memo, Suspense } from 'react'
import { LoadingPage } from '#ui/kit/page.tsx'
import { AppErrorBoundary } from '../errors/error-boundary.tsx'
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

/** What a route opened, or what stands in for it. */
export const PageView = memo(function PageView({ screen }: { screen: Screen | undefined }) {
  if (!screen) return <NotFoundPage />
  if (!screen.load) return <PlaceholderPage />
  const Page = viewOf(screen.load)
  return (
    <AppErrorBoundary>
      <Suspense fallback={<LoadingPage />}>
        <Page {...screen.props} />
      </Suspense>
    </AppErrorBoundary>
  )
})
