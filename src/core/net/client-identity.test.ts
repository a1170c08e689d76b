import { expect, it } from 'vitest'
import { memoryPreferences } from '../platform/preferences.ts'
import { brandName, ClientIdentity, clientVersionText, deviceDisplayName } from './client-identity.ts'
import { runGraphQlRequest } from './request.ts'
import { testBackend } from './test-backend.ts'

it('puts the device and the app on every request', async () => {
  const { api, sent } = testBackend(() => ({ data: { hello: 1 } }))
  api.language = 'ja'
  const ask = () => runGraphQlRequest(api, { name: 'hello', document: '' }, { parse: Number })
  await Promise.all([ask(), ask()])
  expect(sent[0]!.headers).toEqual({
    'Content-Type': 'application/json',
    'Accept-Language': 'ja',
    'X-Game-Protocol-Version': '2',
    'X-Client-Type': 'android',
    'X-Client-Version': '1.3.0+70',
    'X-Client-Channel': 'WEBSITE',
    'X-Client-Time-Zone': expect.any(String),
    'X-Device-Id': expect.stringMatching(/^[0-9a-f]{32}$/),
    'X-Device-Brand': 'Xiaomi',
    'X-Device-Model': '13T',
    'X-Request-Id': expect.stringMatching(/^[0-9a-f]{14,}$/),
  })
  expect(sent[0]!.headers['X-Request-Id']).not.toBe(sent[1]!.headers['X-Request-Id'])
  expect(sent[0]!.headers['X-Device-Id']).toBe(sent[1]!.headers['X-Device-Id'])
})

it('stands on its own feet when the device tells nothing', async () => {
  const preferences = memoryPreferences({ 'app.device_id.v1': ` ${'d'.repeat(130)} ` })
  const silent = { read: () => Promise.reject(new Error('No answer')) }
  expect(await new ClientIdentity(preferences, silent, silent).load()).toEqual({
    deviceId: 'd'.repeat(128),
    brand: 'Android',
    model: '',
    displayName: 'Android',
    clientVersion: '1.2.50+65',
  })
  expect(await preferences.readText('app.device_id.v1')).toBe('d'.repeat(128))
})

it.each([
  [65, '1.2.50', '1.2.50+65'],
  [70, ' 1.3 ', '1.3.0+70'],
  [70, '1.3.0-beta', undefined],
  [0, '1.2.50', undefined],
])('build %i of %s reads %s', (code, name, text) => expect(clientVersionText(code, name)).toBe(text))

it.each([
  ['XIAOMI', 'Mi 9', 'Xiaomi Mi 9'],
  ['vivo', 'VIVO X90', 'VIVO X90'],
  ['fairphone', '', 'Fairphone'],
  ['', '', 'Android'],
])('a device of "%s", model "%s", is called %s', (brand, model, name) =>
  expect(deviceDisplayName(brandName(brand), model)).toBe(name),
)
