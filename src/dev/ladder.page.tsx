import { QueryClientProvider } from '@tanstack/react-query'
import { Container } from '#core/container.ts'
import LadderPage from '#features/problem-modes/ladder/ladder-page.tsx'
import { type LadderService, ladderServiceProvider } from '#features/problem-modes/ladder/ladder-service.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const number = (name: string, otherwise: number) => Number(query.get(name) ?? otherwise)

const highestPassed = number('passed', 16)
const container = new Container()
container.set(ladderServiceProvider, {
  fetchOverview: async () => ({
    releaseId: 'dev',
    releaseVersion: 1,
    totalGroups: number('groups', 136),
    highestPassed,
    currentGroup: highestPassed + 1,
    lastPlayedGroup: undefined,
  }),
} as Partial<LadderService> as LadderService)

/** The mountain without a server: "?ladder&groups=300&passed=104". */
export default function LadderMapPage() {
  return (
    <Stage container={container}>
      <QueryClientProvider client={container.get(queryClientProvider)}>
        <LadderPage />
      </QueryClientProvider>
    </Stage>
  )
}
