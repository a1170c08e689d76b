// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { en } from '#core/l10n/messages/en.ts'
import { type Navigation, NavigationScope, PlaceScope } from '#ui/navigation.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import { fetchPage, PageView } from './page-view.tsx'
import type { LoadPage } from './table.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const page = { default: () => 'page' }
const navigation: Navigation = { push() {}, go() {}, back() {} }
const place = { path: '/somewhere', query: new URLSearchParams() }

function open(load: LoadPage) {
  const root = document.createElement('div')
  const view = (
    <Services value={new Container()}>
      <LanguageScope value={{ locale: 'en', texts: en }}>
        <NavigationScope value={navigation}>
          <PlaceScope value={place}>
            <PageView screen={{ load, comesFirst: true }} />
          </PlaceScope>
        </NavigationScope>
      </LanguageScope>
    </Services>
  )
  act(() => createRoot(root).render(view))
  return root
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
  expect(first.textContent).toContain(en.cantConnectCheckYourConnectionAnd)
  const next = open(load)
  await act(async () => {})
  expect(next.textContent).toBe('page')
})
