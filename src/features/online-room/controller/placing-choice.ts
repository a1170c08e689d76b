import {
  movePlacementWireName,
  type OnlineGamePreferences,
  parseMovePlacementMode,
} from '#features/settings/online-game-preferences.ts'
import type { UserSettingsService } from '#features/settings/user-settings.ts'
import type { MovePlacement, MovePlacementMode } from '#ui/board/move-placement.ts'

/** How the player places stones: as this device last knew it, then as the account has it, unless it is changed first. */
export class PlacingChoice {
  private isHere = false

  constructor(
    private readonly placement: MovePlacement,
    private readonly device: Pick<OnlineGamePreferences, 'movePlacementMode' | 'setMovePlacementMode'>,
    private readonly account: Pick<UserSettingsService, 'fetch' | 'update'>,
  ) {}

  start = () => {
    this.isHere = true
    this.placement.setMode(this.device.movePlacementMode)
    void this.followAccount().catch(() => {})
    return () => {
      this.isHere = false
    }
  }

  choose = (mode: MovePlacementMode) => {
    this.hold(mode)
    void this.account.update({ onlineMovePlacementMode: movePlacementWireName(mode) }).catch(() => {})
  }

  private async followAccount() {
    const { placement, device } = this
    const before = device.movePlacementMode
    const { onlineMovePlacementMode } = await this.account.fetch()
    const isUntouched = device.movePlacementMode === before && !placement.pending
    const mode = parseMovePlacementMode(onlineMovePlacementMode)
    if (this.isHere && isUntouched && mode !== before) this.hold(mode)
  }

  private hold(mode: MovePlacementMode) {
    this.placement.setMode(mode)
    void this.device.setMovePlacementMode(mode)
  }
}
