import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import { Container } from '#core/container.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { firstPageProvider } from './first-page.ts'
import { type Router, routerProvider } from './routes/router.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

const comes = () => pause(5000)
const fails = () => pause(5000).then(() => Promise.reject(new TypeError('Failed to fetch')))

it.each([comes, fails])('the rest waits until it is known who is here and the code of their page %o', async (load) => {
  const session = observable({ isReady: false })
  const container = new Container()
    .set(sessionControllerProvider, session as SessionController)
    .set(routerProvider, { topScreen: { load } } as unknown as Router)
  const rest = vi.fn()
  void container.get(firstPageProvider).then(rest)

  await vi.advanceTimersByTimeAsync(10_000)
  runInAction(() => {
    session.isReady = true
  })
  await vi.advanceTimersByTimeAsync(4999)
  expect(rest).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(rest).toHaveBeenCalledOnce()
})
