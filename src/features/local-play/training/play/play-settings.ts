import { makeAutoObservable, runInAction } from 'mobx'
import type { Haptics } from '#core/platform/haptics.ts'
import type { OnlineGamePreferences } from '#features/settings/online-game-preferences.ts'
import { MovePlacement } from '#ui/board/move-placement.ts'
import type { PinnedMistake } from '../data/pins.ts'
import { directPlaySizes, type LocalPlayPrefs, usualPreferences } from '../data/preferences.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'
import type { TrainingGameController } from './training-play.ts'

/** How the player plays: what a tap does, what is shown, and what he wants to think of. */
export class PlaySettings {
  preferences: LocalPlayPrefs = usualPreferences
  pins: readonly PinnedMistake[] = []
  readonly placement: MovePlacement

  constructor(
    private readonly play: TrainingGameController,
    private readonly store: TrainingStore,
    private readonly general: OnlineGamePreferences,
    haptics: Haptics,
    private readonly proposesFirst = false,
  ) {
    this.placement = new MovePlacement((column, row) => play.play(column, row), haptics, 'confirm')
    this.placement.playsSecondTap = proposesFirst
    makeAutoObservable(this, { placement: false }, { autoBind: true, deep: false })
  }

  start() {
    void this.load()
    return () => {}
  }

  /** A tap can play at once on the small boards only: their points are easy to hit. */
  get canPlayDirectly(): boolean {
    return !this.proposesFirst && directPlaySizes.includes(this.boardSize)
  }

  get isDirect(): boolean {
    return this.canPlayDirectly && this.preferences.directPlay[this.boardSize] === true
  }

  get offersLoupe(): boolean {
    return this.general.moveOffsetLoupe
  }

  setDirect(isOn: boolean) {
    const directPlay = { ...this.preferences.directPlay, [this.boardSize]: isOn }
    this.preferences = { ...this.preferences, directPlay }
    this.applyPlacement()
    void this.store.writePreferences(this.preferences).catch(logFailure('Training.preferences'))
  }

  get boardSize(): number {
    return this.play.game.config.boardSize
  }

  private async load() {
    const [preferences, pins] = await Promise.all([
      this.store.readPreferences().catch(() => usualPreferences),
      this.store.readPins().catch(() => []),
      this.general.load().catch(logFailure('Training.placement')),
    ])
    runInAction(() => {
      this.preferences = preferences
      this.pins = pins
      this.play.standingWanted = preferences.standingBar
      this.applyPlacement()
    })
  }

  private applyPlacement() {
    const usual = this.isDirect ? null : this.general.movePlacementMode
    this.placement.setMode(this.proposesFirst ? (this.boardSize > 12 ? 'confirm' : null) : usual)
  }
}
