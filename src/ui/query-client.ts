import { onlineManager, QueryClient } from '@tanstack/react-query'
import { provider } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { outdate, renewOld } from './answer.ts'

/** Keeps the backend's answers that are only shown. Requests have their own retries, so a failed one is told at once. */
export const queryClientProvider = provider((get) => {
  const client = new QueryClient({
    defaultOptions: {
      queries: {
        // The device answers much by itself; the rest has to fail, not to look as if it were loading.
        networkMode: 'always',
        // Done below, where no player hears of a line that leads nowhere.
        refetchOnReconnect: false,
        retry: false,
        staleTime: 30_000,
        refetchOnWindowFocus: false,
      },
    },
  })
  const api = get(apiClientProvider)
  onlineManager.subscribe((isOnline) => void (isOnline && renewOld(client, api)))
  api.answers.listen(({ outdates }) => {
    if (outdates.length > 0) void outdate(client, ...outdates)
  })
  return client
})
