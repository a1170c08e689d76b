import { Capacitor } from '@capacitor/core'
import { provider } from '../../container.ts'
import { intForm, jsonMapOrEmpty, textForm } from '../../json.ts'
import {
  ChannelFailure,
  ChannelUnavailable,
  type NativeChannel,
  nativeChannelsProvider,
} from '../../platform/channels.ts'

/** Whether the engine could run on this device now, as the device sees it. */
export interface DeviceEligibility {
  readonly supported: boolean
  readonly supportedAbis: readonly string[]
  readonly powerSaveMode: boolean
  readonly thermalStatus: number
  readonly availableMemoryBytes: number
  readonly lowMemory: boolean
}

export type ReadDeviceEligibility = () => Promise<DeviceEligibility>

const ineligible: DeviceEligibility = {
  supported: false,
  supportedAbis: [],
  powerSaveMode: false,
  thermalStatus: 0,
  availableMemoryBytes: 0,
  lowMemory: true,
}

export function parseDeviceEligibility(value: unknown): DeviceEligibility {
  const json = jsonMapOrEmpty(value)
  if (json.supported !== true) return ineligible
  return {
    supported: true,
    supportedAbis: Array.isArray(json.supportedAbis) ? json.supportedAbis.map(textForm) : [],
    powerSaveMode: json.powerSaveMode === true,
    thermalStatus: intForm(json.thermalStatus),
    availableMemoryBytes: intForm(json.availableMemoryBytes),
    lowMemory: json.lowMemory === true,
  }
}

async function askShell(channel: NativeChannel): Promise<DeviceEligibility> {
  try {
    return parseDeviceEligibility(await channel.invoke('getEligibilityState'))
  } catch (error) {
    if (error instanceof ChannelUnavailable || error instanceof ChannelFailure) return ineligible
    throw error
  }
}

/** A browser runs the engine as WebAssembly whatever its processor is, and tells at most how much memory there is. */
function askBrowser(): DeviceEligibility {
  const { deviceMemory = 2 } = navigator as Navigator & { readonly deviceMemory?: number }
  return {
    supported: true,
    supportedAbis: ['wasm32'],
    powerSaveMode: false,
    thermalStatus: 0,
    availableMemoryBytes: deviceMemory * 2 ** 30,
    lowMemory: false,
  }
}

export const deviceEligibilityProvider = provider<ReadDeviceEligibility>((get) => {
  const channel = get(nativeChannelsProvider).channel('net.kaloran.app/ai_practice_device')
  return async () => (Capacitor.isNativePlatform() ? askShell(channel) : askBrowser())
})
