import type { AuthoritativeGameState } from '#core/engine/estimate/game-state.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { teachingPositionKey } from './teaching/teaching-record.ts'

/** A game on this device, as the estimate of its position wants it. */
export const localEstimateState = ({ record, settings, moves }: LocalGame): AuthoritativeGameState => ({
  ...record,
  positionHash: teachingPositionKey(settings, moves),
  revision: 'local-position-estimate-v1',
})
