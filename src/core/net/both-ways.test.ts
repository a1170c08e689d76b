import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pause } from '../alarm.ts'
import { BothWays } from './both-ways.ts'
import { noAnswer, testBackend } from './test-backend.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const hello = { name: 'hello', document: 'query hello { hello }' }
const answer = { data: { hello: 'hi' } }

it('asks over the live connection too when no answer comes, but not because a request was given up', async () => {
  let isSilent = true
  const { api } = testBackend(() => (isSilent ? new Promise<never>(() => {}) : pause(100).then(() => answer)))
  const socket = { check: vi.fn(), request: vi.fn(async () => answer) }
  const ways = new BothWays(api, socket)
  const leaving = new AbortController()
  ways.ask(hello, { parse: String, signal: leaving.signal }).catch(() => {})
  leaving.abort()
  await vi.advanceTimersByTimeAsync(3000)
  isSilent = false
  const answered = ways.ask(hello, { parse: String })
  await vi.advanceTimersByTimeAsync(3000)
  expect([await answered, socket.request.mock.calls]).toEqual(['hi', []])
  isSilent = true
  const asked = ways.ask(hello, { parse: String })
  await vi.advanceTimersByTimeAsync(2500)
  expect(await asked).toBe('hi')
})

it('insists without a network too, unless somebody wants to know at once', async () => {
  const { api } = testBackend(() => Promise.reject(noAnswer))
  const ways = new BothWays(api, { check() {}, request: async () => answer })
  expect(await ways.ask(hello, { parse: String })).toBe('hi')
  await expect(ways.ask(hello, { parse: String, brief: true })).rejects.toBe(noAnswer)
})

it('asks by request again where no live connection gets through', async () => {
  let requests = 0
  const { api } = testBackend(() => (requests++ ? answer : Promise.reject(noAnswer)))
  const asked = new BothWays(api, { check() {}, request: () => new Promise(() => {}) }).ask(hello, { parse: String })
  await vi.advanceTimersByTimeAsync(1000)
  expect([await asked, requests]).toEqual(['hi', 2])
})

it('tells the player of a failure only when both ways have failed', async () => {
  const { api } = testBackend(() => Promise.reject(noAnswer))
  const told = vi.fn()
  api.apiFailures.listen(told)
  const loud = { ...hello, isLoud: true }
  await new BothWays(api, { check() {}, request: async () => answer }).ask(loud, { parse: String })
  expect(told).not.toHaveBeenCalled()
  const cutOff = new BothWays(api, { check() {}, request: () => Promise.reject(noAnswer) })
  await expect(cutOff.ask(loud, { parse: String })).rejects.toBe(noAnswer)
  expect(told).toHaveBeenCalledExactlyOnceWith({ kind: 'network', operation: 'hello' })
})
