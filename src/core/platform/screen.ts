import { Capacitor, SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core'
import { ScreenOrientation as ShellOrientation } from '@capacitor/screen-orientation'
import { provider } from '../container.ts'

export type Orientation = 'portrait' | 'landscape' | 'any'
export type SystemUiMode = 'immersiveSticky' | 'edgeToEdge'

/** What the app may wish of the device's screen. A device that cannot do it goes on as it is. */
export interface DeviceScreen {
  lockOrientation(orientation: Orientation): void
  /** Whether the system has bars that the app can hide; those of a browser belong to its user. */
  readonly hasSystemBars: boolean
  applySystemUiMode(mode: SystemUiMode): void
  /** The page lies under the system's bars: the signs at its head and at its foot have to stand out from it. */
  contrastSystemBars(isHeadDark: boolean, isFootDark: boolean): void
}

type LockableOrientation = ScreenOrientation & { lock?(orientation: Orientation): Promise<void> }

const hasSystemBars = Capacitor.isNativePlatform()

const browserScreen: DeviceScreen = {
  lockOrientation(orientation) {
    // A web view leaves that to its app.
    if (Capacitor.isNativePlatform()) {
      const change = orientation === 'any' ? ShellOrientation.unlock() : ShellOrientation.lock({ orientation })
      return void change.catch(() => {})
    }
    const lockable: LockableOrientation | undefined = globalThis.screen?.orientation
    lockable?.lock?.(orientation).catch(() => {})
  },
  hasSystemBars,
  applySystemUiMode(mode) {
    if (!hasSystemBars) return
    const change = mode === 'immersiveSticky' ? SystemBars.hide() : SystemBars.show()
    change.catch(() => {})
  },
  contrastSystemBars(isHeadDark, isFootDark) {
    const dress = (bar: SystemBarType, isDark: boolean) =>
      SystemBars.setStyle({ bar, style: isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light }).catch(() => {})
    void dress(SystemBarType.StatusBar, isHeadDark)
    void dress(SystemBarType.NavigationBar, isFootDark)
  },
}

export const deviceScreenProvider = provider<DeviceScreen>(() => browserScreen)
