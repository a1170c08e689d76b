import { type InfiniteData, useInfiniteQuery, useQueryClient } from '@tanstack/react-query'
import { use, useMemo } from 'react'
import type { ListPart } from '#core/net/list-part.ts'
import { type AnswerKey, SessionScope } from '../answer.ts'

type Parts<T, Cursor> = InfiniteData<ListPart<T, Cursor>, Cursor | undefined>

export interface PagedListState<T> {
  readonly items: readonly T[]
  /** How many there are in the whole list, where the backend tells. */
  readonly total?: number | undefined
  /** How the first part is doing. */
  readonly state: 'loading' | 'failed' | 'ready'
  readonly error?: unknown
  readonly hasMore: boolean
  /** How the next part is doing: it waits while those that stand are asked for again. */
  readonly more: 'idle' | 'waiting' | 'loading' | 'failed'
  /** Does nothing while something loads, or at the end. */
  loadMore(): void
  /** Begins again at the top; what stands stays until the answer is there. Tells whether it came. */
  refresh(): Promise<boolean>
}

export interface PagedListOptions<T, Cursor> {
  /** Names the list and everything that it depends on. */
  key: AnswerKey
  load: (cursor: Cursor | undefined, signal: AbortSignal) => Promise<ListPart<T, Cursor>>
  /** Items that moved between two parts are shown once. */
  keyOf: (item: T) => string | number
  enabled?: boolean
}

/** A list of the backend that comes in parts. Answers that belong to an earlier key or refresh are dropped. */
export function usePagedList<T, Cursor = string>({
  key,
  load,
  keyOf,
  enabled,
}: PagedListOptions<T, Cursor>): PagedListState<T> {
  const queryKey = [use(SessionScope), ...key]
  const client = useQueryClient()
  const query = useInfiniteQuery({
    queryKey,
    queryFn: ({ pageParam, signal }) => load(pageParam as Cursor | undefined, signal),
    initialPageParam: undefined as Cursor | undefined,
    getNextPageParam: (last) => last.next ?? undefined,
    enabled,
  })
  const parts = query.data?.pages
  const items = useMemo(
    () => [
      ...new Map((parts ?? []).flatMap((part) => part.items.map((item) => [keyOf(item), item] as const))).values(),
    ],
    [parts, keyOf],
  )
  return {
    items,
    total: parts?.at(-1)?.total,
    state: query.data ? 'ready' : query.isError ? 'failed' : 'loading',
    error: query.error,
    hasMore: query.hasNextPage,
    more: query.isFetchingNextPage
      ? 'loading'
      : query.isFetchNextPageError
        ? 'failed'
        : query.isFetching
          ? 'waiting'
          : 'idle',
    loadMore() {
      if (query.hasNextPage && !query.isFetching) void query.fetchNextPage({ cancelRefetch: false })
    },
    async refresh() {
      await client.cancelQueries({ queryKey, exact: true })
      client.setQueryData<Parts<T, Cursor>>(
        queryKey,
        (data) => data && { pages: data.pages.slice(0, 1), pageParams: data.pageParams.slice(0, 1) },
      )
      return (await query.refetch()).isSuccess
    },
  }
}
