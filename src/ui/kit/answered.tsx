import type { ReactNode } from 'react'
import type { Answer } from '../answer.ts'
import { ErrorState, LoadingState } from './message.tsx'

export interface AnsweredProps<T> {
  answer: Answer<T>
  children: (data: T) => ReactNode
  loading?: ReactNode
  /** Says what did not come. */
  failure?: ReactNode
  /** Shown when there is nothing: an empty list, unless `isEmpty` knows better. */
  empty?: ReactNode
  isEmpty?: (data: T) => boolean
}

const isEmptyList = (data: unknown) => Array.isArray(data) && data.length === 0

/**
 * Shows an answer of the backend as soon as it is there, and until then how it is doing:
 *
 *     <Answered answer={useAnswer(['records'], …)} empty={<EmptyState … />}>{(records) => …}</Answered>
 */
export function Answered<T>({
  answer: { data, state, error, refresh },
  children,
  loading = <LoadingState />,
  failure,
  empty,
  isEmpty = isEmptyList,
}: AnsweredProps<T>) {
  if (data === undefined)
    return state === 'failed' ? <ErrorState text={failure} error={error} onRetry={refresh} /> : loading
  return empty !== undefined && isEmpty(data) ? empty : children(data)
}
