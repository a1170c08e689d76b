import { useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { sessionControllerProvider } from './session.ts'

/** Signs the player out: here in any case, also when the server cannot be told. */
export function useSignOut(): { signOut: () => Promise<void>; isSigningOut: boolean } {
  const session = useService(sessionControllerProvider)
  const [isSigningOut, setSigningOut] = useState(false)
  const signOut = async () => {
    setSigningOut(true)
    await session.logout().catch(() => {})
    setSigningOut(false)
  }
  return { signOut, isSigningOut }
}

/** The way out of the first steps. */
export function SignOutButton({ disabled }: { disabled: boolean }) {
  const texts = useTexts()
  const { signOut, isSigningOut } = useSignOut()
  return (
    <Button kind="quiet" busy={isSigningOut} disabled={disabled} onClick={signOut}>
      {texts.signOut}
    </Button>
  )
}
