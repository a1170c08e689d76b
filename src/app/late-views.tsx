import { when } from 'mobx'
import { type ComponentType, useEffect, useState } from 'react'
import { useService } from '#ui/services.ts'
import { firstPageProvider } from './first-page.ts'
import { appLanguageProvider } from './language.ts'
import { loadPatiently } from './load-patiently.ts'

/** What may lie over any page; it comes once the first page stands. */
export function LateViews() {
  const [Views, setViews] = useState<ComponentType>()
  const firstPage = useService(firstPageProvider)
  const language = useService(appLanguageProvider)
  useEffect(() => {
    void firstPage.stands
      .then(() => {
        language.complete().catch(reportError)
        // What does not come is asked for again once the network is back.
        return when(() => language.isComplete)
      })
      .then(() => loadPatiently(() => import('./over-pages.tsx')))
      .then(({ OverPages }) => setViews(() => OverPages))
  }, [firstPage, language])
  return Views && <Views />
}

/** Built files have no names of functions. */
LateViews.displayName = 'LateViews'
