import { sessionControllerProvider } from '#features/account/session.ts'
import { useService } from '#ui/services.ts'

/** Whose games lie on this device: a player's, or a guest's. Nobody while somebody is signing in or out. */
export function useGameScope(): string | undefined {
  const { viewer, playerId } = useService(sessionControllerProvider)
  if (viewer) return `user:${viewer.id}`
  return playerId && `guest:${playerId}`
}
