import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'

interface NoGameProps {
  readonly why: ReactNode
  /** What may still bring a game; without it the way leads to where all games begin. */
  readonly action?: ReactNode
}

/** In place of a game that a link does not lead to, or no longer. */
export function NoGame({ why, action }: NoGameProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  return (
    <EmptyState
      feeling="puzzled"
      title={why}
      action={
        action || (
          <Button data-key="online.to_lobby" onClick={() => navigation.go('/play')}>
            {texts.backToLobby}
          </Button>
        )
      }
    />
  )
}
