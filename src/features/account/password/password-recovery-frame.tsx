import type { ReactNode } from 'react'
import { keepReturnPath } from '#core/return-path.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Page } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

/** What the two pages for a lost password have in common. */
export function PasswordRecoveryFrame({
  title,
  hint,
  children,
}: {
  title: string
  /** Missing once there is nothing left to do but sign in. */
  hint?: string
  children: ReactNode
}) {
  const texts = useTexts()
  const navigation = useNavigation()
  const signIn = keepReturnPath('/login', usePlace().query)
  return (
    <Page title={title} back={signIn} className="items-center">
      <div className="flex w-full max-w-105 flex-col gap-4">
        {hint && (
          <header className="flex flex-col gap-1 py-2">
            <h2 className="font-display text-2xl font-semibold">{title}</h2>
            <p className="text-muted">
              <Phrase>{hint}</Phrase>
            </p>
          </header>
        )}
        <AppCard className="p-5">{children}</AppCard>
        {hint && (
          <Button kind="quiet" className="self-center" onClick={() => navigation.go(signIn)}>
            {texts.backToSignIn}
          </Button>
        )}
      </div>
    </Page>
  )
}
