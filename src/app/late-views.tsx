import { type ComponentType, useEffect, useState } from 'react'
import { useService } from '#ui/services.ts'
import { firstPageProvider } from './first-page.ts'
import { loadPatiently } from './load-patiently.ts'

/** What may lie over any page; it comes once the first page stands. */
export function LateViews() {
  const [Views, setViews] = useState<ComponentType>()
  const firstPage = useService(firstPageProvider)
  useEffect(() => {
    void firstPage.stands
      .then(() => loadPatiently(() => import('./over-pages.tsx')))
      .then(({ OverPages }) => setViews(() => OverPages))
  }, [firstPage])
  return Views && <Views />
}

/** Built files have no names of functions. */
LateViews.displayName = 'LateViews'
