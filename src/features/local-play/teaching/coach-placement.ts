import type { Get } from '#core/container.ts'
import { type Haptics, hapticsProvider } from '#core/platform/haptics.ts'
import {
  type OnlineGamePreferences,
  onlineGamePreferencesProvider,
} from '#features/settings/online-game-preferences.ts'
import { MovePlacement } from '#ui/board/move-placement.ts'
import type { CoachPlayController } from './coach-play-controller.ts'

/** What a tap does: on small boards it plays at once, as their points are easy to hit; on others the player's way holds. */
export class CoachPlacement {
  readonly placement: MovePlacement
  private readonly isSmall: boolean

  constructor(
    play: Pick<CoachPlayController, 'game' | 'playStone'>,
    haptics: Haptics,
    private readonly general: Pick<OnlineGamePreferences, 'load' | 'movePlacementMode'>,
  ) {
    this.isSmall = play.game.settings.size <= 12
    this.placement = new MovePlacement(play.playStone, haptics, this.isSmall ? null : 'confirm')
  }

  start() {
    if (!this.isSmall) void this.load()
    return () => {}
  }

  private async load() {
    await this.general.load()
    this.placement.setMode(this.general.movePlacementMode)
  }
}

export const newCoachPlacement = (get: Get, play: CoachPlayController) =>
  new CoachPlacement(play, get(hapticsProvider), get(onlineGamePreferencesProvider))
