import { describe, expect, it } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { BoardAppearanceNotifier } from './board-appearance.ts'
import { OnlineGamePreferences } from './online-game-preferences.ts'
import { ThemeStyleNotifier } from './theme-style.ts'

describe('the look of boards', () => {
  it('reads an old stone style, and stores its new name with the next change', async () => {
    const preferences = memoryPreferences({ 'settings.stone_style': 'classic', 'settings.board_texture': '' })
    const board = new BoardAppearanceNotifier(preferences)
    await board.loadBoardAppearance()
    expect(board.appearance).toEqual({
      boardTexture: 'wood',
      stoneStyle: 'gradient',
      showCoordinates: false,
      board3d: true,
    })
    await board.updateBoardAppearance({ showCoordinates: true })
    expect(await preferences.readText('settings.stone_style')).toBe('gradient')
    expect(await preferences.readFlag('settings.show_coordinates')).toBe(true)
  })
})

describe('the theme', () => {
  it.each([
    ['light', 'warm', 'light'],
    ['warm', 'warm', 'light'],
    ['dark', 'dark', 'dark'],
    ['pink', 'system', 'system'],
  ] as const)('stored as "%s" is %s', async (stored, style, written) => {
    const preferences = memoryPreferences({ 'settings.theme_style': stored })
    const theme = new ThemeStyleNotifier(preferences)
    await theme.loadThemeStyle()
    expect(theme.style).toBe(style)
    await theme.setThemeStyle(style)
    expect(await preferences.readText('settings.theme_style')).toBe(written)
  })
})

describe('placing online moves', () => {
  const [now, old] = ['settings.online_move_placement_mode.v2', 'settings.move_placement_mode']
  it.each([
    [{}, 'confirm'],
    [{ [old]: 'confirm' }, 'doubleTap'],
    [{ [old]: 'swipe' }, 'swipe'],
    [{ [now]: 'confirm', [old]: 'swipe' }, 'confirm'],
    [{ [now]: 'direct' }, 'confirm'],
    [{ [now]: ' SWIPE ' }, 'swipe'],
  ] as const)('reads %j as %s', async (stored, mode) => {
    const online = new OnlineGamePreferences(memoryPreferences(stored))
    await online.load()
    expect(online.movePlacementMode).toBe(mode)
  })

  it('forgets the old setting with the first change; small boards have none', async () => {
    const preferences = memoryPreferences({ [old]: 'confirm' })
    const online = new OnlineGamePreferences(preferences)
    await online.setMovePlacementMode('doubleTap')
    expect(await preferences.keys()).toEqual([now])
    expect([online.placementModeForBoard(9), online.placementModeForBoard(13)]).toEqual([undefined, 'doubleTap'])
  })
})
