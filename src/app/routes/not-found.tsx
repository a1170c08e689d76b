import { Button } from '#ui/kit/button.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

/** An address that leads nowhere in this app. */
export function NotFoundPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <Page title="" data-key="not_found">
      <EmptyState
        title={texts.thatIsntALinkOrCode}
        action={<Button onClick={() => navigation.go('/home')}>{texts.backToHome}</Button>}
      />
    </Page>
  )
}
