import { expect, it, vi } from 'vitest'
import type { UserSession } from '../user-session.ts'
import { DeviceSignOut, signedInDevices } from './signed-in-devices.ts'

const device = (id: string, hour: number, deviceLabel = id): UserSession => ({
  id,
  clientType: 'android',
  deviceLabel,
  current: id === 'this',
  lastSeenAt: new Date(2026, 2, 1, hour),
})

const identity = { load: async () => ({ displayName: 'Xiaomi 13T' }) as never }
const devicesOf = (...sessions: UserSession[]) => signedInDevices({ mySessions: async () => sessions }, identity)

it('lists this device first, then the latest used', async () => {
  const devices = await devicesOf(device('ten', 10), device('twelve', 12), device('this', 8))
  expect(devices.map(({ id }) => id)).toEqual(['this', 'twelve', 'ten'])
})

it.each([
  ['this', ' Android', 'Xiaomi 13T'],
  ['this', 'Pixel 9', 'Pixel 9'],
  ['other', 'Android', 'Android'],
])('names the device "%s" with the label "%s" %s', async (id, label, name) => {
  const [only] = await devicesOf(device(id, 8, label))
  expect(only?.deviceLabel).toBe(name)
})

it('signs out one device at a time, and remembers why it failed', async () => {
  const revokeMySession = vi.fn(async (_id: string) => {})
  const signOut = new DeviceSignOut({ revokeMySession }, { logoutAllDevices: () => Promise.reject(new Error('No')) })
  const answers = [signOut.signOutDevice(device('a', 9)), signOut.signOutDevice(device('b', 10))]
  expect(await Promise.all(answers)).toEqual([true, false])
  expect(revokeMySession).toHaveBeenCalledExactlyOnceWith('a')
  expect(await signOut.signOutEverywhere()).toBe(false)
  expect(signOut.working.error).toEqual(new Error('No'))
})
