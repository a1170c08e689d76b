import { type ComponentType, useEffect, useState } from 'react'
import { loadPatiently } from './load-patiently.ts'

/** What may lie over any page; it comes once the first view stands. */
export function LateViews() {
  const [Views, setViews] = useState<ComponentType>()
  useEffect(() => {
    void loadPatiently(() => import('#features/settings/update/update-prompt.tsx')).then(({ UpdatePrompt }) =>
      setViews(() => UpdatePrompt),
    )
  }, [])
  return Views && <Views />
}

/** Built files have no names of functions. */
LateViews.displayName = 'LateViews'
