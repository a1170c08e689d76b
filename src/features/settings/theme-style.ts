import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'

export const themeStyles = ['system', 'blue', 'warm', 'white', 'dark'] as const

export type AppThemeStyle = (typeof themeStyles)[number]

const key = 'settings.theme_style'

/** The warm scheme was once the only light one, and is still stored under that name. */
const storedWarm = 'light'

function parseThemeStyle(text: string | undefined): AppThemeStyle {
  return text === storedWarm ? 'warm' : (themeStyles.find((style) => style === text) ?? 'system')
}

export class ThemeStyleNotifier {
  style: AppThemeStyle = 'system'

  constructor(private readonly preferences: Preferences) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  async loadThemeStyle() {
    const stored = await this.preferences.readText(key)
    runInAction(() => {
      this.style = parseThemeStyle(stored)
    })
  }

  async setThemeStyle(style: AppThemeStyle) {
    this.style = style
    await this.preferences.write(key, style === 'warm' ? storedWarm : style)
  }
}

export const themeStyleProvider = provider((get) => new ThemeStyleNotifier(get(preferencesProvider)))
