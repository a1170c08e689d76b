import { createContext, use } from 'react'

/** How the person wants boards to look. */
export interface BoardAppearance {
  readonly boardTexture: string
  readonly stoneStyle: string
  readonly showCoordinates: boolean
  /** Raised, tactile surfaces: a tilted board, and the depth of cards and buttons. */
  readonly board3d: boolean
}

export const defaultBoardAppearance: BoardAppearance = {
  boardTexture: 'wood',
  stoneStyle: 'gradient',
  showCoordinates: false,
  board3d: true,
}

/** What is sold of it, by name. */
export const shopItems: Readonly<Record<string, string>> = {
  galaxy: 'board.theme.galaxy',
  inkJade: 'board.theme.inkJade',
  cartoon: 'board.theme.cartoon',
  jade: 'stone.style.jade',
  amber: 'stone.style.amber',
}

/** The app's root publishes the settings here; every board reads them. */
export const BoardAppearanceScope = createContext(defaultBoardAppearance)

export function useBoardAppearance(): BoardAppearance {
  return use(BoardAppearanceScope)
}
