import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type BoardAppearance, defaultBoardAppearance, shopItems } from '#ui/board/appearance.ts'

const keys: Record<keyof BoardAppearance, string> = {
  boardTexture: 'settings.board_texture',
  stoneStyle: 'settings.stone_style',
  showCoordinates: 'settings.show_coordinates',
  board3d: 'settings.board_3d',
}

const fields = Object.keys(keys) as (keyof BoardAppearance)[]

export class BoardAppearanceNotifier {
  appearance = defaultBoardAppearance
  /** Undefined until it is known: nothing is locked then. */
  ownedItems: ReadonlySet<string> | undefined

  constructor(private readonly preferences: Preferences) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** What the boards wear: what is sold goes with its owner, not with the device. */
  get shown(): BoardAppearance {
    const { appearance, ownedItems } = this
    const isLocked = (name: string) => name in shopItems && ownedItems?.has(shopItems[name]!) === false
    return {
      ...appearance,
      boardTexture: isLocked(appearance.boardTexture) ? 'wood' : appearance.boardTexture,
      stoneStyle: isLocked(appearance.stoneStyle) ? 'gradient' : appearance.stoneStyle,
    }
  }

  setOwnedItems(ownedItems: ReadonlySet<string> | undefined) {
    this.ownedItems = ownedItems
  }

  async loadBoardAppearance() {
    const [boardTexture, stoneStyle, showCoordinates, board3d] = await Promise.all([
      this.preferences.readText(keys.boardTexture),
      this.preferences.readText(keys.stoneStyle),
      this.preferences.readFlag(keys.showCoordinates),
      this.preferences.readFlag(keys.board3d),
    ])
    await this.updateBoardAppearance({ boardTexture, stoneStyle, showCoordinates, board3d })
  }

  /** What is missing or an empty text stays as it is. */
  async updateBoardAppearance(
    change: { readonly [Field in keyof BoardAppearance]?: BoardAppearance[Field] | undefined },
  ) {
    const old = this.appearance
    const next: BoardAppearance = {
      boardTexture: change.boardTexture || old.boardTexture,
      stoneStyle: change.stoneStyle === 'classic' ? 'gradient' : change.stoneStyle || old.stoneStyle,
      showCoordinates: change.showCoordinates ?? old.showCoordinates,
      board3d: change.board3d ?? old.board3d,
    }
    if (fields.every((field) => next[field] === old[field])) return
    runInAction(() => {
      this.appearance = next
    })
    await Promise.all(fields.map((field) => this.preferences.write(keys[field], next[field])))
  }
}

export const boardAppearanceProvider = provider((get) => new BoardAppearanceNotifier(get(preferencesProvider)))
