/*
 * Puts a made-up plugin behind `pluginChannel` and checks both directions: answers are unwrapped,
 * refusals become errors by their code, and calls from the plugin reach the listener.
 */
import { expect, it, vi } from 'vitest'
import { ChannelFailure, type ChannelPlugin, ChannelUnavailable, pluginChannel } from './channels.ts'

const refuse = (code: string | undefined) => async () => {
  throw Object.assign(new Error('No'), { code, data: { reason: 1 } })
}

it("reads a plugin's answers as a channel's", async () => {
  const remove = vi.fn(async () => {})
  const plugin = {
    isAvailable: async () => ({ value: true }),
    // An answer without a map reads as undefined instead of failing.
    disable: async () => undefined,
    signIn: refuse('CANCELED'),
    newer: refuse('UNIMPLEMENTED'),
    addListener: async (_: 'call', handler: (call: { method: string; payload: unknown }) => void) => {
      // Calls at once, while listening is still being set up, so the call is heard although the
      // test stops immediately.
      handler({ method: 'stateChanged', payload: 'INBOX_INVALIDATED' })
      return { remove }
    },
  } as unknown as ChannelPlugin
  const channel = pluginChannel('net.kaloran.app/push', plugin)
  expect([await channel.invoke('isAvailable'), await channel.invoke('disable')]).toEqual([true, undefined])
  await expect(channel.invoke('signIn')).rejects.toEqual(new ChannelFailure('CANCELED', 'No', { reason: 1 }))
  await expect(channel.invoke('newer')).rejects.toBeInstanceOf(ChannelUnavailable)
  const heard = vi.fn()
  channel.listen(heard)()
  // Removal waits for the promise of `addListener`, hence the polling.
  await expect.poll(() => remove).toHaveBeenCalledOnce()
  expect(heard).toHaveBeenCalledWith('stateChanged', 'INBOX_INVALIDATED')
})
