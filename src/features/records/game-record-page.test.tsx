// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { appLocalizationsForLocale } from '#core/l10n/locale.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import GameRecordPage from './game-record-page.tsx'
import { keptGamesProvider } from './kept-game.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('#features/review/workspace/review-page.tsx', () => ({ ReviewPage: () => 'review' }))
vi.mock('./record-replay-page.tsx', () => ({ default: () => 'replay' }))
vi.mock('./share-review.tsx', () => ({ useShareReview: () => [] }))

test('a review stays open when the server is asked again and does not answer', async () => {
  const hasReviews = vi.fn().mockResolvedValueOnce(true).mockRejectedValue(new Error('offline'))
  const container = new Container().set(keptGamesProvider, { hasReviews } as never)
  const client = new QueryClient()
  const texts = await appLocalizationsForLocale('en')
  const place = document.createElement('div')
  const root = createRoot(place)
  onTestFinished(() => act(() => root.unmount()))
  await act(async () =>
    root.render(
      <Services value={container}>
        <QueryClientProvider client={client}>
          <LanguageScope value={{ locale: 'en', texts }}>
            <GameRecordPage recordId="7" />
          </LanguageScope>
        </QueryClientProvider>
      </Services>,
    ),
  )
  await act(() => vi.waitFor(() => expect(place.textContent).toBe('review')))
  await act(async () => {
    await client.invalidateQueries()
    await new Promise((drawn) => setTimeout(drawn, 20))
  })
  expect(hasReviews).toHaveBeenCalledTimes(2)
  expect(place.textContent).toBe('review')
})
