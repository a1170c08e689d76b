import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

/** Stands where a view could not be drawn: a way home, and a way to say what happened. */
export function AppErrorScreen() {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <ErrorCard title={texts.thisScreenRanIntoAProblem}>
      <Button wide onClick={() => navigation.go('/home')}>
        {texts.backToHome}
      </Button>
      <Button wide kind="secondary" onClick={() => navigation.push('/settings/report-error')}>
        {texts.reportAProblem}
      </Button>
    </ErrorCard>
  )
}

/** For failures so early that there are no texts and no pages yet: the app starts anew. */
export function BareErrorScreen() {
  return (
    <ErrorCard title="This screen ran into a problem">
      <Button wide onClick={() => location.assign('/')}>
        Back to home
      </Button>
    </ErrorCard>
  )
}

function ErrorCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <PageBackground className="grid h-full place-items-center overflow-y-auto px-4 pt-3 pb-6">
      <AppCard role="alert" className="flex w-full max-w-105 flex-col items-center gap-3 p-5 text-center">
        <CircleAlert aria-hidden className="size-10 text-red" />
        <h1 className="mb-1 font-display text-xl font-semibold text-red">{title}</h1>
        {children}
      </AppCard>
    </PageBackground>
  )
}
