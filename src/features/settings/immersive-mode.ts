import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type DeviceScreen, deviceScreenProvider, type SystemUiMode } from '#core/platform/screen.ts'

/** What the page in front asks for. */
export interface ImmersiveWish {
  readonly wantsImmersive: boolean
  /** Hides the bars in landscape whatever the setting says. */
  readonly immersiveInLandscape?: boolean
}

type Shape = 'tabletLandscape' | 'default'

const keys: Record<Shape, string> = {
  tabletLandscape: 'settings.board_immersive.tablet_landscape',
  default: 'settings.board_immersive.default',
}

const screenSize = () => ({ width: window.innerWidth, height: window.innerHeight })

/** Gives boards the whole screen: hides the system's bars where the player wants it and the page allows it. */
export class ImmersiveModeController {
  /** The player's choice for each way to hold the device. */
  settings: Readonly<Record<Shape, boolean>> = { tabletLandscape: true, default: false }
  private wish: ImmersiveWish = { wantsImmersive: false }
  private size = screenSize()

  constructor(
    private readonly preferences: Preferences,
    private readonly screen: DeviceScreen,
    private readonly lifecycle: Lifecycle,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get shape(): Shape {
    const { width, height } = this.size
    return Math.min(width, height) >= 600 && width > height ? 'tabletLandscape' : 'default'
  }

  get isOnForShape(): boolean {
    return this.settings[this.shape]
  }

  get mode(): SystemUiMode {
    const isLandscape = this.size.width > this.size.height
    const isImmersive =
      this.wish.wantsImmersive && (this.isOnForShape || (this.wish.immersiveInLandscape === true && isLandscape))
    return isImmersive ? 'immersiveSticky' : 'edgeToEdge'
  }

  start() {
    const measure = () =>
      runInAction(() => {
        this.size = screenSize()
      })
    window.addEventListener('resize', measure)
    void this.load()
    const stops = [
      reaction(() => this.mode, this.screen.applySystemUiMode),
      // The system may have brought its bars back while the app was away.
      this.lifecycle.listen((state) => {
        if (state === 'resumed' && this.mode === 'immersiveSticky') this.screen.applySystemUiMode(this.mode)
      }),
    ]
    return () => {
      window.removeEventListener('resize', measure)
      for (const stop of stops) stop()
    }
  }

  setTopPage(wish: ImmersiveWish) {
    this.wish = wish
  }

  async toggleForCurrentShape() {
    const { shape } = this
    const isOn = !this.settings[shape]
    this.settings = { ...this.settings, [shape]: isOn }
    await this.preferences.write(keys[shape], isOn).catch(() => {})
  }

  private async load() {
    const [tabletLandscape, other] = await Promise.all([
      this.preferences.readFlag(keys.tabletLandscape),
      this.preferences.readFlag(keys.default),
    ])
    runInAction(() => {
      this.settings = {
        tabletLandscape: tabletLandscape ?? this.settings.tabletLandscape,
        default: other ?? this.settings.default,
      }
    })
  }
}

export const immersiveModeProvider = provider(
  (get) => new ImmersiveModeController(get(preferencesProvider), get(deviceScreenProvider), get(lifecycleProvider)),
)
