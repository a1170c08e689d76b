import { Capacitor } from '@capacitor/core'
import { ImpactStyle, Haptics as NativeHaptics } from '@capacitor/haptics'
import { provider } from '../container.ts'

export type Haptic = 'selection' | 'light' | 'medium' | 'heavy' | 'vibrate'

export interface Haptics {
  play(haptic: Haptic): void
}

const milliseconds: Record<Haptic, number> = { selection: 5, light: 10, medium: 20, heavy: 30, vibrate: 200 }

/** Silent where the device has no motor or the person has not touched the page yet. */
const browserHaptics: Haptics = {
  play: (haptic) => void (navigator.userActivation?.hasBeenActive && navigator.vibrate?.(milliseconds[haptic])),
}

const nativeActions: Record<Haptic, () => Promise<void>> = {
  selection: () => NativeHaptics.selectionChanged(),
  light: () => NativeHaptics.impact({ style: ImpactStyle.Light }),
  medium: () => NativeHaptics.impact({ style: ImpactStyle.Medium }),
  heavy: () => NativeHaptics.impact({ style: ImpactStyle.Heavy }),
  vibrate: () => NativeHaptics.vibrate({ duration: milliseconds.vibrate }),
}

const nativeHaptics: Haptics = { play: (haptic) => void nativeActions[haptic]().catch(() => {}) }

export const hapticsProvider = provider<Haptics>(() => (Capacitor.isNativePlatform() ? nativeHaptics : browserHaptics))
