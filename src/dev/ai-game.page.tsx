import { useState } from 'react'
import { Container } from '#core/container.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import type { TrainingSnapshot } from '#features/local-play/training/play/launch.ts'
import TrainingGamePage from '#features/local-play/training/play/training-game-page.tsx'
import { AiGameSetupScreen } from '#features/local-play/training/setup/ai-game-setup-screen.tsx'
import { Stage } from './stage.tsx'

const guest = { isGuestActive: true, playerId: 'dev' } as Partial<SessionController> as SessionController

/** "?ai-game": a plain game against the engine of this device, from its setup on. */
export default function AiGamePage() {
  const [container] = useState(() => new Container().set(sessionControllerProvider, guest))
  const [game, start] = useState<TrainingSnapshot>()
  return (
    <Stage container={container}>
      {game ? <TrainingGamePage launch={game} /> : <AiGameSetupScreen onStart={start} />}
    </Stage>
  )
}
