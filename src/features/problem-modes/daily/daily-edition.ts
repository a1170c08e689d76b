import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import type { Get } from '#core/container.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { sessionScopeKey } from '#core/net/credentials/session-scope.ts'
import type { AnswerName } from '#core/net/document.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { type Answer, outdate, useAnswer } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { useService } from '#ui/services.ts'
import {
  applyGuestProgress,
  applySolves,
  type DailyProblemSet,
  dailyGuestProgressProvider,
  dailyProblemRepositoryProvider,
  dailySolvesProvider,
} from './daily-problems.ts'

const name = 'daily-edition'

export const outdateDailyEdition = (client: QueryClient) => outdate(client, name)

/** Today's eight, with what this player has solved of them. */
async function loadDailyEdition(get: Get): Promise<DailyProblemSet> {
  const edition = await get(dailyProblemRepositoryProvider).fetchDailyProblemSet()
  if (get(sessionControllerProvider).viewer) return edition
  return applyGuestProgress(edition, await get(dailyGuestProgressProvider).solvedMask(edition.editionId))
}

/** The edition that the pages show, asked for only when nobody has it. */
export function currentDailyEdition(get: Get): Promise<DailyProblemSet> {
  const queryKey = [sessionScopeKey(get(sessionControllerProvider).viewer?.id), name]
  const edition = get(queryClientProvider).fetchQuery({ queryKey, queryFn: () => loadDailyEdition(get) })
  return edition.then((found) => applySolves(found, get(dailySolvesProvider).waiting))
}

/** For views that observe: what these answers tell is another thing tomorrow. */
export function useNewDay(...names: readonly AnswerName[]): void {
  const client = useQueryClient()
  const date = useService(currentBusinessDay).value?.date
  const shownDate = useRef(date)
  const latest = useRef(names)
  useEffect(() => {
    if (shownDate.current && date && date !== shownDate.current) void outdate(client, ...latest.current)
    if (date) shownDate.current = date
  }, [client, date])
}

/** For views that observe: a new day brings a new edition. */
export function useDailyEdition(get: Get): Answer<DailyProblemSet> {
  useNewDay(name)
  const answer = useAnswer([name], () => loadDailyEdition(get))
  return answer.data ? { ...answer, data: applySolves(answer.data, get(dailySolvesProvider).waiting) } : answer
}
