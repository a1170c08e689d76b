import { expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { ChannelUnavailable } from '#core/platform/channels.ts'
import { PushBridge } from '#core/platform/push.ts'
import { PushRegistration } from './push-registration.ts'

type Reply = Record<string, unknown> | null

function device(replies: Record<string, Reply | (() => Promise<Reply>)>, enabled = false) {
  const calls: string[] = []
  let tell: (method: string, payload?: unknown) => void = () => {}
  const bridge = new PushBridge({
    async invoke(method) {
      calls.push(method)
      const reply = replies[method]
      if (reply === undefined) throw new ChannelUnavailable(method)
      return typeof reply === 'function' ? reply() : reply
    },
    listen(handler) {
      tell = handler
      return () => {}
    },
  })
  const { api, sent } = testBackend(({ operationName }) => ({ data: { [operationName]: { enabled } } }))
  const push = new PushRegistration(api, bridge, { viewer: undefined }, new Events() as never)
  return { push, calls, sent, operations: () => sent.map(({ operationName }) => operationName), tell: () => tell }
}

const allowed = { supported: true, authorizationStatus: 'AUTHORIZED', token: 't1' }

it.each([
  ['allows notifications', { getState: allowed }, true, ['registerPushDevice']],
  [
    'has no token yet',
    { getState: { ...allowed, token: '' }, activateAuthorized: allowed },
    true,
    ['registerPushDevice'],
  ],
  ['never gets one', { getState: { ...allowed, token: '' }, activateAuthorized: null }, false, []],
  [
    'allows them no longer',
    { getState: { ...allowed, authorizationStatus: 'DENIED' } },
    false,
    ['pushDeviceState', 'unregisterPushDevice'],
  ],
  ['is a browser', {}, false, []],
])('a device that %s', async (_, replies, isRegistered, operations) => {
  const { push, operations: sent } = device(replies, true)
  await push.setActive(true)
  expect([push.isRegistered, sent()]).toEqual([isRegistered, operations])
})

it('tells the backend how to reach the device', async () => {
  const { push, sent } = device({ getState: allowed })
  await push.setActive(true)
  expect(sent[0]?.variables.input).toMatchObject({
    provider: 'FCM',
    token: 't1',
    appVersion: '1.3.0',
    buildNumber: '70',
  })
})

it('serves all who ask during a run with one more, and ends with the last word', async () => {
  let answer = (_: Reply) => {}
  const getState = vi.fn(() => new Promise<Reply>((resolve) => (answer = resolve)))
  const { push, calls } = device({ getState, disable: null })
  const first = push.setActive(true)
  for (const isActive of [true, true, false]) void push.setActive(isActive)
  await expect.poll(() => getState).toHaveBeenCalledOnce()
  answer(allowed)
  await expect.poll(() => getState).toHaveBeenCalledTimes(2)
  answer(allowed)
  await first
  expect(calls).toEqual(['getState', 'disable', 'getState'])
  expect([push.isRegistered, push.isSyncing]).toEqual([false, false])
})
