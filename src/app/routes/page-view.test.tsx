// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Services } from '#ui/services.ts'
import { fetchPage, PageView } from './page-view.tsx'
import type { LoadPage } from './table.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('./stand-ins.tsx', () => ({ UnreachablePage: () => 'unreachable' }))

const page = { default: () => 'page' }

function open(load: LoadPage) {
  const place = document.createElement('div')
  const view = (
    <Services value={new Container()}>
      <PageView screen={{ load, comesFirst: true }} />
    </Services>
  )
  act(() => createRoot(place).render(view))
  return place
}

it('shows a page at once when its code is there', async () => {
  const load: LoadPage = async () => page
  await fetchPage(load)
  expect(open(load).textContent).toBe('page')
})

it('asks again for a page whose code did not come', async () => {
  vi.stubGlobal('reportError', vi.fn())
  const load = vi.fn<LoadPage>().mockRejectedValueOnce(new Error('No network')).mockResolvedValue(page)
  const first = open(load)
  await act(async () => {})
  expect(first.textContent).toBe('unreachable')
  const next = open(load)
  await act(async () => {})
  expect(next.textContent).toBe('page')
})
