import { provider } from '../container.ts'

export type Haptic = 'selection' | 'light' | 'medium' | 'heavy' | 'vibrate'

export interface Haptics {
  play(haptic: Haptic): void
}

const milliseconds: Record<Haptic, number> = { selection: 5, light: 10, medium: 20, heavy: 30, vibrate: 200 }

/** Silent where the device has no motor or the person has not touched the page yet. */
export const browserHaptics: Haptics = {
  play: (haptic) => void (navigator.userActivation?.hasBeenActive && navigator.vibrate?.(milliseconds[haptic])),
}

export const hapticsProvider = provider<Haptics>(() => browserHaptics)
