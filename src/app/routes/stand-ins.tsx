import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { EmptyState, ErrorState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { tabPaths } from './table.ts'

/** An address that leads nowhere in this app. */
export function NotFoundPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <StandIn name="not_found">
      <EmptyState
        title={texts.thatIsntALinkOrCode}
        action={<Button onClick={() => navigation.go('/home')}>{texts.backToHome}</Button>}
      />
    </StandIn>
  )
}

/** A page whose code did not come. Older browsers never ask again for a module that failed, so the app starts anew. */
export function UnreachablePage() {
  const texts = useTexts()
  return (
    <StandIn name="unreachable">
      <ErrorState text={texts.cantConnectCheckYourConnectionAnd} onRetry={() => location.reload()} />
    </StandIn>
  )
}

function useIsTab(): boolean {
  const { path } = usePlace()
  return (tabPaths as readonly string[]).includes(path)
}

function StandIn({ name, children }: { name: string; children: ReactNode }) {
  const isTab = useIsTab()
  return (
    <Page title="" back={isTab ? false : '/home'} data-key={name}>
      {children}
    </Page>
  )
}
