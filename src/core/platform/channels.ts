import { Capacitor, type PluginListenerHandle, registerPlugin } from '@capacitor/core'
import { provider } from '../container.ts'
import { jsonMapOrEmpty } from '../json.ts'

/** The native side is missing, or does not know the call. */
export class ChannelUnavailable extends Error {
  override name = 'ChannelUnavailable'
}

/** A refusal of the native side, with its own code. */
export class ChannelFailure extends Error {
  override name = 'ChannelFailure'
  constructor(
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message)
  }
}

/** A named line to the native side of the app: calls out, calls in. */
export interface NativeChannel {
  invoke(method: string, payload?: unknown): Promise<unknown>
  /** Listens to calls of the native side; returns what ends the listening. */
  listen(handler: (method: string, payload: unknown) => void): () => void
}

export type ChannelName =
  | 'net.kaloran.app/ai_practice_device'
  | 'net.kaloran.app/app_link'
  | 'net.kaloran.app/apple_login'
  | 'net.kaloran.app/google_login'
  | 'net.kaloran.app/photo_image_codec'
  | 'net.kaloran.app/push'
  | 'net.kaloran.app/share'
  | 'net.kaloran.app/store_update'
  | 'net.kaloran.app/store_update/events'
  | 'net.kaloran.app/update'

export interface NativeChannels {
  channel(name: ChannelName): NativeChannel
}

/** What a browser has: every call answers as a native side that is not there. */
const unavailableChannels: NativeChannels = {
  channel: (name) => ({
    invoke: (method) => Promise.reject(new ChannelUnavailable(`No implementation found for ${method} on ${name}`)),
    listen: () => () => {},
  }),
}

/** A shell's plugin that bears a channel's name. It answers with `{ value }`, and calls in as the event "call". */
export type ChannelPlugin = Readonly<Record<string, (payload?: unknown) => Promise<unknown>>> & {
  addListener(
    event: 'call',
    handler: (call: { method: string; payload?: unknown }) => void,
  ): Promise<PluginListenerHandle>
}

const missingCodes: readonly unknown[] = ['UNIMPLEMENTED', 'UNAVAILABLE']

export function pluginChannel(name: ChannelName, plugin: ChannelPlugin): NativeChannel {
  return {
    async invoke(method, payload) {
      try {
        return jsonMapOrEmpty(await plugin[method]!(payload)).value
      } catch (error) {
        const { code, message, data } = Object(error)
        if (missingCodes.includes(code)) throw new ChannelUnavailable(`${name} does not know ${method}`)
        throw new ChannelFailure(`${code ?? 'error'}`, `${message ?? error}`, data)
      }
    },
    listen(handler) {
      const listening = plugin.addListener('call', ({ method, payload }) => handler(method, payload))
      return () => void listening.then((handle) => handle.remove())
    },
  }
}

/** What a shell has: some plugins, not always all, and each registered once. */
function shellChannels(): NativeChannels {
  const known = new Map<ChannelName, NativeChannel>()
  const find = (name: ChannelName) =>
    Capacitor.isPluginAvailable(name)
      ? pluginChannel(name, registerPlugin<ChannelPlugin>(name))
      : unavailableChannels.channel(name)
  return {
    channel(name) {
      const channel = known.get(name) ?? find(name)
      known.set(name, channel)
      return channel
    },
  }
}

export const nativeChannelsProvider = provider<NativeChannels>(() =>
  Capacitor.isNativePlatform() ? shellChannels() : unavailableChannels,
)
