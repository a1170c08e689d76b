import SignInPage from '#features/account/sign-in/sign-in-page.tsx'
import { PlaceScope } from '#ui/navigation.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)

/** "/dev.html?sign-in&revoked" shows the page as somebody sees it whose session was ended. */
export default function SignInStage() {
  return (
    <Stage>
      <PlaceScope value={{ path: '/login', query }}>
        <SignInPage sessionRevoked={query.has('revoked')} />
      </PlaceScope>
    </Stage>
  )
}
