import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useService } from '#ui/services.ts'
import { CoachGameScreen } from './coach-game-screen.tsx'
import { CoachGameSetupScreen } from './coach-game-setup-screen.tsx'

interface CoachPlayPageProps {
  /** The game to open; without it one is set up. */
  gameId: string | undefined
}

/** Games against a coach. Another account finds its own games here, never the ones that were open. */
const CoachPlayPage = observer(function CoachPlayPage({ gameId }: CoachPlayPageProps) {
  const { viewer } = useService(sessionControllerProvider)
  if (!viewer) return null
  const scope = `user:${viewer.id}`
  return gameId ? (
    <CoachGameScreen key={scope} scope={scope} id={gameId} />
  ) : (
    <CoachGameSetupScreen key={scope} scope={scope} />
  )
})

export default CoachPlayPage
