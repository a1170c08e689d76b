import { EmptyState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { usePlace } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { tabPaths } from './table.ts'

/** Stands where a page is not there yet. A tab has nothing to go back to. */
export function PlaceholderPage() {
  const texts = useTexts()
  const { path } = usePlace()
  const isTab = (tabPaths as readonly string[]).includes(path)
  return (
    <Page title="" back={isTab ? false : '/home'} data-key="placeholder">
      <EmptyState title={texts.notAvailableYet} />
    </Page>
  )
}
