import { observer } from 'mobx-react-lite'
import { CoachGameScreen } from './coach-game-screen.tsx'
import { CoachGameSetupScreen } from './coach-game-setup-screen.tsx'
import { useGameScope } from './game-scope.ts'

interface CoachPlayPageProps {
  /** The game to open; without it one is set up. */
  gameId: string | undefined
}

/** Games against a coach. Another account finds its own games here, never the ones that were open. */
const CoachPlayPage = observer(function CoachPlayPage({ gameId }: CoachPlayPageProps) {
  const scope = useGameScope()
  if (!scope) return null
  return gameId ? (
    <CoachGameScreen key={scope} scope={scope} id={gameId} />
  ) : (
    <CoachGameSetupScreen key={scope} scope={scope} />
  )
})

export default CoachPlayPage
