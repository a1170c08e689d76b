import { expect, it, vi } from 'vitest'
import { SignedInDevices } from './signed-in-devices.ts'
import type { UserSession } from './user-session.ts'

const device = (id: string, hour: number, deviceLabel = id): UserSession => ({
  id,
  clientType: 'android',
  deviceLabel,
  current: id === 'this',
  lastSeenAt: new Date(2026, 2, 1, hour),
})

function devicesOf(...sessions: UserSession[]) {
  const accounts = {
    mySessions: vi.fn(async () => sessions),
    revokeMySession: vi.fn(async (id: string) => {
      sessions = sessions.filter((session) => session.id !== id)
    }),
  }
  const session = { logoutAllDevices: vi.fn(async () => {}) }
  const identity = { load: async () => ({ displayName: 'Xiaomi 13T' }) as never }
  return { accounts, session, devices: new SignedInDevices(accounts, session, identity) }
}

const idsOf = ({ sessions }: SignedInDevices) => sessions.map(({ id }) => id)

it('lists this device first, then the latest used', async () => {
  const { devices } = devicesOf(device('ten', 10), device('twelve', 12), device('this', 8))
  await devices.loadSessions()
  expect(idsOf(devices)).toEqual(['this', 'twelve', 'ten'])
})

it.each([
  ['this', ' Android', 'Xiaomi 13T'],
  ['this', 'Pixel 9', 'Pixel 9'],
  ['other', 'Android', 'Android'],
])('names the device "%s" with the label "%s" %s', async (id, label, name) => {
  const { devices } = devicesOf(device(id, 8, label))
  await devices.loadSessions()
  expect(devices.sessionDisplayName(devices.sessions[0]!)).toBe(name)
})

it('signs out one device at a time and shows who is left', async () => {
  const { devices, accounts } = devicesOf(device('this', 8), device('a', 9), device('b', 10))
  await devices.loadSessions()
  const [, b, a] = devices.sessions
  await Promise.all([devices.signOutDevice(a!), devices.signOutDevice(b!)])
  expect(accounts.revokeMySession).toHaveBeenCalledExactlyOnceWith('a')
  expect(idsOf(devices)).toEqual(['this', 'b'])
})

it('keeps the list when a sign-out fails, and says so', async () => {
  const { devices, accounts, session } = devicesOf(device('this', 8), device('a', 9))
  await devices.loadSessions()
  accounts.revokeMySession.mockRejectedValue(new Error('No'))
  session.logoutAllDevices.mockRejectedValue(new Error('No'))
  expect(await devices.signOutDevice(devices.sessions[1]!)).toBe(false)
  expect(await devices.signOutEverywhere()).toBe(false)
  expect(devices).toMatchObject({ busy: false, loadFailed: false })
  expect(idsOf(devices)).toEqual(['this', 'a'])
})
