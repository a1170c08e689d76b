import { QueryClient } from '@tanstack/react-query'
import { provider } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { outdate } from './answer.ts'

/** Keeps the backend's answers that are only shown. Requests have their own retries, so a failed one is told at once. */
export const queryClientProvider = provider((get) => {
  const client = new QueryClient({
    defaultOptions: {
      queries: {
        // The device answers much by itself; the rest has to fail, not to look as if it were loading.
        networkMode: 'always',
        refetchOnReconnect: true,
        retry: false,
        staleTime: 30_000,
        refetchOnWindowFocus: false,
      },
    },
  })
  get(apiClientProvider).answers.listen(({ outdates }) => {
    if (outdates.length > 0) void outdate(client, ...outdates)
  })
  return client
})
