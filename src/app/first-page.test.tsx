// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import { Container } from '#core/container.ts'
import { Services } from '#ui/services.ts'
import { firstPageProvider } from './first-page.ts'
import { PageView } from './routes/page-view.tsx'
import type { LoadPage } from './routes/table.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

it.each([
  ['until it is drawn', 5000, 5000],
  ['but not for ever', 60_000, 10_000],
])('everything else waits for the first page, %s', async (_, codeComes, restComes) => {
  const container = new Container()
  const rest = vi.fn()
  void container.get(firstPageProvider).stands.then(rest)
  const load: LoadPage = () => pause(codeComes).then(() => ({ default: () => 'page' }))
  await act(async () =>
    createRoot(document.createElement('div')).render(
      <Services value={container}>
        <PageView screen={{ load, comesFirst: true }} />
      </Services>,
    ),
  )
  await pass(restComes - 1)
  expect(rest).not.toHaveBeenCalled()
  await pass(1)
  expect(rest).toHaveBeenCalledOnce()
})
