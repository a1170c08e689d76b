import { provider } from '../container.ts'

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

export const channelNames = [
  'net.kaloran.app/ai_practice_device',
  'net.kaloran.app/ai_practice_journal',
  'net.kaloran.app/app_link',
  'net.kaloran.app/apple_login',
  'net.kaloran.app/google_login',
  'net.kaloran.app/photo_image_codec',
  'net.kaloran.app/push',
  'net.kaloran.app/store_update',
  'net.kaloran.app/store_update/events',
  'net.kaloran.app/update',
] as const

export type ChannelName = (typeof channelNames)[number]

export interface NativeChannels {
  channel(name: ChannelName): NativeChannel
}

/** What a browser has: every call answers as a native side that is not there. */
export const unavailableChannels: NativeChannels = {
  channel: (name) => ({
    invoke: (method) => Promise.reject(new ChannelUnavailable(`No implementation found for ${method} on ${name}`)),
    listen: () => () => {},
  }),
}

export const nativeChannelsProvider = provider<NativeChannels>(() => unavailableChannels)
