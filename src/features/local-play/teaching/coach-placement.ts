import type { Get } from '#core/container.ts'
import { type Haptics, hapticsProvider } from '#core/platform/haptics.ts'
import {
  type OnlineGamePreferences,
  onlineGamePreferencesProvider,
} from '#features/settings/online-game-preferences.ts'
import { MovePlacement } from '#ui/board/move-placement.ts'
import type { CoachPlayController } from './coach-play-controller.ts'

/** What a tap does: on small boards it plays at once, on others the player's way holds. */
export class CoachPlacement {
  readonly placement: MovePlacement

  constructor(
    private readonly play: Pick<CoachPlayController, 'game' | 'playStone'>,
    haptics: Haptics,
    private readonly general: Pick<OnlineGamePreferences, 'load' | 'placementModeForBoard'>,
  ) {
    this.placement = new MovePlacement(play.playStone, haptics, this.mode)
  }

  start() {
    void this.load()
    return () => {}
  }

  private get mode() {
    return this.general.placementModeForBoard(this.play.game.settings.size) ?? null
  }

  private async load() {
    await this.general.load()
    this.placement.setMode(this.mode)
  }
}

export const newCoachPlacement = (get: Get, play: CoachPlayController) =>
  new CoachPlacement(play, get(hapticsProvider), get(onlineGamePreferencesProvider))
