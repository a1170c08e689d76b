import { Capacitor } from '@capacitor/core'
import { Device as NativeDevice } from '@capacitor/device'
import { provider } from '../container.ts'

/** What the device says of itself; empty where it keeps silent. */
export interface DeviceFacts {
  readonly manufacturer: string
  readonly brand: string
  readonly model: string
}

export interface Device {
  read(): Promise<DeviceFacts>
}

interface UserAgentData {
  readonly platform: string
  getHighEntropyValues(names: readonly string[]): Promise<{ readonly model?: string }>
}

const systems: readonly (readonly [RegExp, string])[] = [
  [/android/i, 'Android'],
  [/iphone|ipad|ipod/i, 'Apple'],
  [/windows/i, 'Windows'],
  [/mac/i, 'macOS'],
  [/linux|cros/i, 'Linux'],
]

/** A browser names its system and, on a phone, sometimes the model. */
const browserDevice: Device = {
  async read() {
    const brand = systems.find(([pattern]) => pattern.test(navigator.userAgent))?.[1] ?? ''
    const { userAgentData } = navigator as Navigator & { readonly userAgentData?: UserAgentData }
    const model = (await userAgentData?.getHighEntropyValues(['model']).catch(() => undefined))?.model ?? ''
    return { manufacturer: '', brand, model }
  },
}

const nativeDevice: Device = {
  async read() {
    const { manufacturer, model } = await NativeDevice.getInfo()
    return { manufacturer, brand: '', model }
  },
}

export const deviceProvider = provider<Device>(() => (Capacitor.isNativePlatform() ? nativeDevice : browserDevice))
