import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import type { MovePlacementMode } from '#ui/board/move-placement.ts'

const matchBoardLayouts = ['compact', 'max', 'auto'] as const

export type MatchBoardLayout = (typeof matchBoardLayouts)[number]

const placementModeNames = new Map<string, MovePlacementMode>([
  ['double_tap', 'doubleTap'],
  ['doubleTap', 'doubleTap'],
  ['DOUBLE_TAP', 'doubleTap'],
  ['swipe', 'swipe'],
  ['swipeConfirm', 'swipe'],
  ['swipe_confirm', 'swipe'],
  ['SWIPE', 'swipe'],
])

const storedPlacementModes: Record<MovePlacementMode, string> = {
  doubleTap: 'double_tap',
  swipe: 'swipe',
  confirm: 'confirm',
}

/** Reads the stored and the server's spellings; anything unknown asks for a confirmation, the safest way to move. */
export function parseMovePlacementMode(text: string | undefined): MovePlacementMode {
  return placementModeNames.get(text?.trim() ?? '') ?? 'confirm'
}

/** As the account's settings have it. */
export const movePlacementWireName = (mode: MovePlacementMode) => storedPlacementModes[mode].toUpperCase()

/** What "confirm" meant before the modes were told apart is a double tap now. */
function parseLegacyPlacementMode(text: string | undefined): MovePlacementMode {
  return text?.trim() === 'confirm' ? 'doubleTap' : parseMovePlacementMode(text)
}

const keys = {
  placementMode: 'settings.online_move_placement_mode.v2',
  legacyPlacementMode: 'settings.move_placement_mode',
  boardLayout: 'settings.online_board_layout',
  offsetLoupe: 'settings.online_move_offset_loupe',
}

/** How online games are played on this device. */
export class OnlineGamePreferences {
  movePlacementMode: MovePlacementMode = 'confirm'
  boardLayout: MatchBoardLayout = 'auto'
  /** Whether the magnifier shows a point beside the finger. */
  moveOffsetLoupe = true

  constructor(private readonly preferences: Preferences) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  async load() {
    const [mode, legacyMode, layout, loupe] = await Promise.all([
      this.preferences.readText(keys.placementMode),
      this.preferences.readText(keys.legacyPlacementMode),
      this.preferences.readText(keys.boardLayout),
      this.preferences.readFlag(keys.offsetLoupe),
    ])
    runInAction(() => {
      this.movePlacementMode = mode === undefined ? parseLegacyPlacementMode(legacyMode) : parseMovePlacementMode(mode)
      this.boardLayout = matchBoardLayouts.find((known) => known === layout) ?? 'auto'
      this.moveOffsetLoupe = loupe ?? true
    })
  }

  /** Small boards have points big enough to tap: there the caller's own default holds. */
  placementModeForBoard(size: number): MovePlacementMode | undefined {
    return size > 12 ? this.movePlacementMode : undefined
  }

  async setMovePlacementMode(mode: MovePlacementMode) {
    this.movePlacementMode = mode
    await this.preferences.write(keys.placementMode, storedPlacementModes[mode])
    await this.preferences.remove(keys.legacyPlacementMode)
  }

  async setBoardLayout(layout: MatchBoardLayout) {
    this.boardLayout = layout
    await this.preferences.write(keys.boardLayout, layout)
  }

  async setMoveOffsetLoupe(on: boolean) {
    this.moveOffsetLoupe = on
    await this.preferences.write(keys.offsetLoupe, on)
  }
}

export const onlineGamePreferencesProvider = provider((get) => new OnlineGamePreferences(get(preferencesProvider)))
