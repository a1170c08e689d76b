import { QueryClient } from '@tanstack/react-query'
import { provider } from '#core/container.ts'

/** Keeps the backend's answers that are only shown. Requests have their own retries, so a failed one is told at once. */
export const queryClientProvider = provider(
  () =>
    new QueryClient({ defaultOptions: { queries: { retry: false, staleTime: 30_000, refetchOnWindowFocus: false } } }),
)
