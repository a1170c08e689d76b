import { sessionControllerProvider } from '#features/account/session.ts'
import { useService } from '#ui/services.ts'

/** Whose games these are, and the address of the rooms they are played in. */
export interface Trainee {
  readonly id: string
  readonly name: string | undefined
  readonly path: string
}

/** The address that asks for no account. */
const guestPath = '/ai/guest'

/** Who plays against the engine on this device; nobody while somebody is signing out. */
export function useTrainee(): Trainee | undefined {
  const { viewer, playerId } = useService(sessionControllerProvider)
  if (viewer) return { id: viewer.id, name: viewer.displayName, path: '/ai/training' }
  // A guest keeps the id, and with it the games, when they get an account.
  return playerId === undefined ? undefined : { id: playerId, name: undefined, path: guestPath }
}

export const useTrainingPath = () => useTrainee()?.path ?? guestPath
