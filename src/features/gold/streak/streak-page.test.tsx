// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { observable, runInAction } from 'mobx'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { Services } from '#ui/services.ts'
import { goldServiceProvider } from '../gold-service.ts'
import StreakPage from './streak-page.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('./protection-cards.ts', () => ({ useProtectionCards: () => ({}) }))
vi.mock('./streak-view.tsx', () => ({
  StreakView: ({ days: { data, state } }: { days: { data?: unknown; state: string } }) => (data ? 'calendar' : state),
  BuyProtectionDialog: () => null,
}))

test('who cannot be told which day it is may ask again', async () => {
  const day = observable({ value: undefined as unknown, hasFailed: true })
  const gold = { features: async () => ({}), learningDays: async () => ({ streakDays: 3 }) }
  const container = new Container()
    .set(currentBusinessDay, day as never)
    .set(sessionControllerProvider, { viewer: {} } as never)
    .set(goldServiceProvider, gold as never)
  const place = document.createElement('div')
  const root = createRoot(place)
  onTestFinished(() => act(() => root.unmount()))
  await act(async () =>
    root.render(
      <Services value={container}>
        <QueryClientProvider client={new QueryClient()}>
          <StreakPage />
        </QueryClientProvider>
      </Services>,
    ),
  )
  await act(() => vi.waitFor(() => expect(place.textContent).toBe('failed')))
  act(() => runInAction(() => Object.assign(day, { value: { date: '2027-01-02' }, hasFailed: false })))
  await act(() => vi.waitFor(() => expect(place.textContent).toBe('calendar')))
})
