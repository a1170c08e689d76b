// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { appLocalizationsForLocale } from '#core/l10n/locale.ts'
import { retryFailed } from '#ui/answer.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import GameRecordPage from './game-record-page.tsx'
import { keptGamesProvider } from './kept-game.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('#features/review/workspace/review-page.tsx', () => ({ ReviewPage: () => 'review' }))
vi.mock('./record-replay-page.tsx', () => ({ default: () => 'replay' }))
vi.mock('./share-review.tsx', () => ({ useShareReview: () => [] }))

/** Opens games of a server that answers as `hasReviews` does. */
async function openGames(hasReviews: () => Promise<boolean>) {
  const container = new Container().set(keptGamesProvider, { hasReviews } as never)
  const client = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  const texts = await appLocalizationsForLocale('en')
  const place = document.createElement('div')
  const root = createRoot(place)
  onTestFinished(() => act(() => root.unmount()))
  const open = async (recordId: string, shown: string) => {
    await act(async () =>
      root.render(
        <Services value={container}>
          <QueryClientProvider client={client}>
            <LanguageScope value={{ locale: 'en', texts }}>
              <GameRecordPage recordId={recordId} />
            </LanguageScope>
          </QueryClientProvider>
        </Services>,
      ),
    )
    await act(() => vi.waitFor(() => expect(place.textContent).toBe(shown)))
  }
  return { client, place, open }
}

test('a review stays open when the server is asked again and does not answer', async () => {
  const hasReviews = vi.fn().mockResolvedValueOnce(true).mockRejectedValue(new Error('offline'))
  const { client, place, open } = await openGames(hasReviews)
  await open('7', 'review')
  await act(async () => {
    await client.invalidateQueries()
    await new Promise((drawn) => setTimeout(drawn, 20))
  })
  expect(hasReviews).toHaveBeenCalledTimes(2)
  expect(place.textContent).toBe('review')
})

test('a game that was opened without a network gets its review when the network is back, and the next one at once', async () => {
  const hasReviews = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(true)
  const { client, place, open } = await openGames(hasReviews)
  await open('7', 'replay')
  await open('8', 'review')
  await open('7', 'review')
  hasReviews.mockRejectedValueOnce(new Error('offline'))
  await open('9', 'replay')
  await act(() => retryFailed(client, { quietly: (work) => work() }))
  await act(() => vi.waitFor(() => expect(place.textContent).toBe('review')))
})
