import type { QueryClient } from '@tanstack/react-query'
import type { Get } from '#core/container.ts'
import { sessionScopeKey } from '#core/net/credentials/session-scope.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { type Answer, outdate, useAnswer } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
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

/** For views that observe. */
export function useDailyEdition(get: Get): Answer<DailyProblemSet> {
  const answer = useAnswer([name], () => loadDailyEdition(get))
  return answer.data ? { ...answer, data: applySolves(answer.data, get(dailySolvesProvider).waiting) } : answer
}
