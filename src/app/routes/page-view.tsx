import { observer } from 'mobx-react-lite'
import { type ComponentType, useEffect, useState } from 'react'
import { fetchCode } from '#core/fetch-code.ts'
import { LoadingPage } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { AppErrorBoundary } from '../errors/error-boundary.tsx'
import { firstPageProvider } from '../first-page.ts'
import { appLanguageProvider } from '../language.ts'
import { NotFoundPage, UnreachablePage } from './stand-ins.tsx'
import type { LoadPage, Screen } from './table.ts'

type AnyPage = ComponentType<object>

/** The pages whose code is there. */
const pages = new Map<LoadPage, AnyPage>()

export async function fetchPage(load: LoadPage): Promise<AnyPage> {
  // The route has been held against the page's own props.
  const Page = (await fetchCode(load)).default as AnyPage
  pages.set(load, Page)
  return Page
}

/** The page as a view once its code is there. React's `lazy` would leave the skeleton up for 0.3 seconds each time. */
function useLatePage({ load, comesFirst = false }: Partial<Screen>): AnyPage | undefined {
  const language = useService(appLanguageProvider)
  const canSpeak = comesFirst || language.isComplete
  const [fetched, setFetched] = useState<{ readonly load: LoadPage; readonly Page: AnyPage }>()
  const Page = load && ((canSpeak && pages.get(load)) || (fetched?.load === load ? fetched.Page : undefined))
  useEffect(() => {
    if (!load || Page) return
    const show = (Page: AnyPage) => setFetched({ load, Page })
    Promise.all([fetchPage(load), comesFirst || language.complete()]).then(
      ([Page]) => show(Page),
      (error) => {
        reportError(error)
        // The next opening asks again.
        show(UnreachablePage)
      },
    )
  }, [load, Page, comesFirst, language])
  return Page
}

/** What a route opened, or what stands in for it. */
export const PageView = observer(function PageView({ screen }: { screen: Screen | undefined }) {
  const latePage = useLatePage(screen ?? {})
  const Page = screen ? latePage : NotFoundPage
  const { isDrawn } = useService(firstPageProvider)
  useEffect(() => {
    if (Page) isDrawn()
  }, [Page, isDrawn])
  return <AppErrorBoundary>{Page ? <Page {...screen?.props} /> : <LoadingPage />}</AppErrorBoundary>
})
