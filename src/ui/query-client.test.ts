import { onlineManager, QueryObserver } from '@tanstack/react-query'
import { expect, it, onTestFinished, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { refusal, testBackend } from '#core/net/test-backend.ts'
import { retryFailed, whenRenewed } from './answer.ts'
import { queryClientProvider } from './query-client.ts'

it('asks again for what a command has changed, and for nothing else', async () => {
  const removeFavorite = gql`
    mutation removeFavorite($problem: ID!) { removeFavorite(problem: $problem) { ok } }`.changes('favourites')
  let answer: object = { data: { removeFavorite: { ok: true } } }
  const { api } = testBackend(() => ({ ...answer }))
  const client = new Container().set(apiClientProvider, api).get(queryClientProvider)
  const asked = vi.fn(async ({ queryKey }: { queryKey: readonly unknown[] }) => queryKey[1])
  for (const name of ['favourites', 'progress']) {
    const page = new QueryObserver(client, { queryKey: ['mei', name], queryFn: asked })
    onTestFinished(page.subscribe(() => {}))
  }
  const askedBy = async (work?: Promise<unknown>) => {
    await work?.catch(() => {})
    await vi.waitFor(() => expect(client.isFetching()).toBe(0))
    return asked.mock.calls.splice(0).map(([{ queryKey }]) => queryKey[1])
  }
  const remove = () => runGraphQlRequest(api, removeFavorite, { variables: { problem: '7' }, parse: () => {} })
  expect(await askedBy()).toEqual(['favourites', 'progress'])
  expect(await askedBy(remove())).toEqual(['favourites'])
  expect(await askedBy(remove().then(() => whenRenewed(client, 'favourites')))).toEqual(['favourites'])
  answer = refusal('NOT_FOUND')
  expect(await askedBy(remove())).toEqual([])
})

it('keeps it to itself when what it asks again does not come, but not when the player asks', async () => {
  const { api } = testBackend(() => 503)
  const client = new Container().set(apiClientProvider, api).get(queryClientProvider)
  const notifications = loudGql`query notifications { notifications }`
  const load = () => runGraphQlRequest(api, notifications, { parse: String })
  const page = new QueryObserver(client, { queryKey: ['mei', 'notifications'], queryFn: load })
  const heard = vi.fn()
  api.apiFailures.listen(heard)
  onTestFinished(page.subscribe(() => {}))
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(1))
  await retryFailed(client, api)
  for (const isOnline of [false, true]) onlineManager.setOnline(isOnline)
  await vi.waitFor(() => expect(page.getCurrentResult().errorUpdateCount).toBe(3))
  expect(heard).toHaveBeenCalledTimes(1)
  await page.refetch()
  expect(heard).toHaveBeenCalledTimes(2)
})

it('asks also without a network: the device may know, and a failure is told', async () => {
  onTestFinished(() => onlineManager.setOnline(true))
  const client = new Container().set(apiClientProvider, testBackend(() => 503).api).get(queryClientProvider)
  onlineManager.setOnline(false)
  const ask = (name: string, queryFn: () => Promise<string>) => {
    const page = new QueryObserver(client, { queryKey: ['mei', name], queryFn })
    onTestFinished(page.subscribe(() => {}))
    return page
  }
  const kept = ask('course', async () => 'kept')
  const lost = ask('progress', () => Promise.reject(new Error('offline')))
  await vi.waitFor(() =>
    expect([kept, lost].map((page) => page.getCurrentResult().status)).toEqual(['success', 'error']),
  )
})
