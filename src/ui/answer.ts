import { type Query, type QueryClient, useQuery } from '@tanstack/react-query'
import { createContext, use } from 'react'
import type { ApiClient } from '#core/net/api-client.ts'
import { sessionScopeKey } from '#core/net/credentials/session-scope.ts'
import type { AnswerName } from '#core/net/document.ts'
import type { Snapshots } from '#core/platform/snapshots.ts'

/** Whose answers the views show: the session's scope, put in front of every key so that nobody sees another's. */
export const SessionScope = createContext('guest')

/** What an answer is called, with everything that it depends on. */
export type AnswerKey = readonly [name: AnswerName, ...about: readonly unknown[]]

export interface Answer<T> {
  readonly data: T | undefined
  /** Once an answer is there it stays, also when a later one fails to come. */
  readonly state: 'loading' | 'failed' | 'ready'
  readonly error: unknown
  /** Asks again, unless it is being asked for or is not to be; what stands stays meanwhile. False where no answer came. */
  refresh(): Promise<boolean>
}

export interface AnswerOptions<T> {
  /** False while it is not to be asked for. */
  readonly enabled?: boolean
  /** Shown at once, until the backend has answered. */
  readonly placeholder?: T | undefined
  /** In how many milliseconds to ask again, as long as the app is in sight; false for never. */
  readonly again?: (data: T | undefined) => number | false
}

/**
 * Shows something that the backend knows, kept and shared between pages:
 *
 *     const rating = useAnswer(['rating'], () => ratings.myRating())
 *
 * Where something else stands in for an answer that is late, `renew` puts the answer in its place.
 */
export function useAnswer<T>(
  key: AnswerKey,
  load: (signal: AbortSignal, renew: (answer: T) => void) => Promise<T>,
  { enabled = true, placeholder, again }: AnswerOptions<T> = {},
): Answer<T> {
  const scope = use(SessionScope)
  const query = useQuery({
    queryKey: [scope, ...key],
    queryFn: ({ signal, client, queryKey }) => load(signal, (answer) => client.setQueryData(queryKey, answer)),
    enabled,
    refetchInterval: again && (({ state }) => again(state.data)),
  })
  const data = query.data === undefined ? placeholder : query.data
  return {
    data,
    state: data !== undefined ? 'ready' : query.isError ? 'failed' : 'loading',
    error: query.error,
    async refresh() {
      return !enabled || (await query.refetch({ cancelRefetch: false })).isSuccess
    },
  }
}

/** The same for what is no view: the answer that pages show, asked for again only when it is old. */
export function keptAnswer<T>(
  client: QueryClient,
  playerId: string | undefined,
  key: AnswerKey,
  load: () => Promise<T>,
): Promise<T> {
  return client.fetchQuery({ queryKey: [sessionScopeKey(playerId), ...key], queryFn: load })
}

type Part = Pick<Answer<unknown>, 'state' | 'refresh'> & { readonly data?: unknown; readonly error?: unknown }
type DataOf<Parts extends readonly Part[]> = { [K in keyof Parts]: Exclude<Parts[K]['data'], undefined> }

/** Answers or lists that a page shows only together: there once all are, and asked for again as one. */
export function together<const Parts extends readonly Part[]>(...parts: Parts): Answer<DataOf<Parts>> {
  const state = (['failed', 'loading'] as const).find((each) => parts.some((part) => part.state === each)) ?? 'ready'
  return {
    data: state === 'ready' ? (parts.map(({ data }) => data) as DataOf<Parts>) : undefined,
    state,
    error: parts.find((part) => part.state === 'failed')?.error,
    refresh: async () => (await Promise.all(parts.map((part) => part.refresh()))).every(Boolean),
  }
}

/**
 * What this player was shown last time, also by an earlier run of the app: a placeholder until the backend has answered.
 * Undefined until the device has found it. Who has the answer writes it: `snapshots.write(scope, answer)`.
 */
export function useSnapshot<T>(snapshots: Snapshots<T>): T | undefined {
  const scope = use(SessionScope)
  // Its end draws the view anew.
  useAnswer(['snapshot', snapshots.prefix], async () => (await snapshots.read(scope)) !== undefined)
  return snapshots.cached(scope)
}

const areNamed =
  (names: readonly AnswerName[]) =>
  ({ queryKey }: Query) =>
    names.includes(queryKey[1] as AnswerName)

/**
 * Something has changed these answers: those on a page are asked for again, the others when next shown. Commands of the
 * player need no call: `gql` names what they change.
 */
export function outdate(client: QueryClient, ...names: readonly AnswerName[]): Promise<void> {
  return client.invalidateQueries({ predicate: areNamed(names) })
}

/** Done once the pages show these answers as they are now: a command may just have outdated them. */
export function whenRenewed(client: QueryClient, ...names: readonly AnswerName[]): Promise<void> {
  return client.refetchQueries({ type: 'active', predicate: areNamed(names) }, { cancelRefetch: false })
}

/** Whether one of these answers is on a page and did not come when it was last asked for. */
export function haveFailed(client: QueryClient, ...names: readonly AnswerName[]): boolean {
  const shown = client.getQueryCache().findAll({ type: 'active', predicate: areNamed(names) })
  return shown.some(({ state }) => state.status === 'error')
}

type Api = Pick<ApiClient, 'quietly'>

/** No player has asked for it, so none hears of it where no answer comes. */
const askAgain = (client: QueryClient, api: Api, isWanted: (query: Query) => boolean): Promise<void> =>
  api.quietly(() => client.refetchQueries({ type: 'active', predicate: isWanted }, { cancelRefetch: false }))

/** Asks again for what failed and is on a page: the network may be back. */
export const retryFailed = (client: QueryClient, api: Api) =>
  askAgain(client, api, ({ state }) => state.status === 'error')

/** The same for what is old. */
export const renewOld = (client: QueryClient, api: Api) => askAgain(client, api, (query) => query.isStale())
