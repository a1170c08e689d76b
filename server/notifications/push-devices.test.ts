import { expect, test } from 'vitest'
import { type Asking, ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const register = (player: Asking, token: string) =>
  ask(
    server.home,
    `mutation registerPushDevice($input: RegisterPushDeviceInput!) {
      registerPushDevice(input: $input) { enabled } }`,
    {
      input: {
        provider: 'FCM',
        environment: 'PRODUCTION',
        token,
        authorizationStatus: 'AUTHORIZED',
        appVersion: '1.2.50',
        buildNumber: '65',
        locale: 'en-US',
        distributionChannel: 'WEBSITE',
      },
    },
    player,
  )
const isEnabled = async (player: Asking) =>
  (await ask(server.home, 'query pushDeviceState { pushDeviceState { enabled } }', {}, player)).data.enabled

test('a device belongs to whoever signed in on it last, until they sign out', async () => {
  const ann = await newPlayer(server.home)
  const ben = { ...(await newPlayer(server.home)), device: ann.device }
  const otherDevice = { ...ann, device: 'another device' }
  expect(await isEnabled(ann)).toBe(false)
  expect((await register(ann, 'token-1')).data.enabled).toBe(true)
  expect([await isEnabled(ann), await isEnabled(otherDevice)]).toEqual([true, false])

  await register(ben, 'token-1')
  expect([await isEnabled(ann), await isEnabled(ben)]).toEqual([false, true])
  await ask(server.home, 'mutation unregisterPushDevice { unregisterPushDevice { ok } }', {}, ben)
  expect(await isEnabled(ben)).toBe(false)
  expect((await register(ben, '')).code).toBe('PUSH_DEVICE_INVALID')
})

test('a player is reached on as many devices as can be signed in, the newest', async () => {
  const player = await newPlayer(server.home)
  const devices = Array.from({ length: 7 }, (_, number) => ({ ...player, device: `device ${number}` }))
  for (const device of devices) await register(device, `token of ${device.device}`)
  const enabled = await Promise.all(devices.map(isEnabled))
  expect(enabled).toEqual([false, false, true, true, true, true, true])
})

test('devices may change hands all at once', async () => {
  const players = [await newPlayer(server.home), await newPlayer(server.home)]
  const answers = await Promise.all(Array.from({ length: 20 }, (_, n) => register(players[n % 2]!, `shared ${n % 3}`)))
  expect(answers.map(({ code }) => code)).toEqual(Array(20).fill(undefined))
})
