import { QueryClientProvider } from '@tanstack/react-query'
import { Search } from 'lucide-react'
import { Container } from '#core/container.ts'
import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { moveGraphToProblem, type Problem } from '#core/problems/problem.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import { parseViewer, viewerCanInspectProblems } from '#features/account/viewer.ts'
import { ProblemNoteCard } from '#features/problems/board/problem-note-card.tsx'
import { ProblemPlayerView } from '#features/problems/player/problem-player-view.tsx'
import { type ProblemService, problemServiceProvider } from '#features/problems/service.ts'
import ProblemPage from '#features/problems/solve/problem-page.tsx'
import { BoardAppearanceScope, defaultBoardAppearance } from '#ui/board/appearance.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { queryClientProvider } from '#ui/query-client.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const problem = moveGraphToProblem(parseProblemContentEnvelope(testEnvelope()))
const host = { solved: (path: unknown) => console.info('solved', path), mistake: () => console.info('mistake') }

const viewer = parseViewer({ internalCapabilities: query.has('inspect') ? ['PROBLEM_INSPECT'] : [] })

let count = 0
const container = new Container()
container.set(problemServiceProvider, {
  fetchNextPracticeProblem: async (): Promise<Problem> => ({ ...problem, id: `p${++count}` }),
  fetchTodaysDailyProblem: async (): Promise<Problem> => ({ ...problem, id: 'today' }),
} as unknown as ProblemService)

/**
 * One problem after another, without a server, or the day's own: "?problems&daily"; or one as runs, stages and the daily
 * eight show it: "?problems&one", with a note: "&note", and for whoever may look into it: "&inspect".
 */
export default function ProblemsPage() {
  const afterMistake = query.has('end') ? 'end' : 'restart'
  return (
    <Stage container={container}>
      <QueryClientProvider client={container.get(queryClientProvider)}>
        <BoardAppearanceScope value={{ ...defaultBoardAppearance, board3d: !query.has('flat') }}>
          {query.has('one') ? (
            <ProblemPlayerView
              data-key="dev.problem"
              problem={problem}
              host={host}
              afterMistake={afterMistake}
              solutionFree={query.has('free')}
              header={
                <AppBar
                  title={problem.title}
                  actions={
                    viewerCanInspectProblems(viewer) && (
                      <IconButton label="Inspect" onClick={() => console.info(problem)}>
                        <Search />
                      </IconButton>
                    )
                  }
                />
              }
              footer={query.has('note') && <ProblemNoteCard note="The corner has few liberties." />}
            />
          ) : (
            <ProblemPage
              {...(query.has('daily') ? { problem: 'daily' } : { startPractice: true, difficulty: '15k' })}
            />
          )}
        </BoardAppearanceScope>
      </QueryClientProvider>
    </Stage>
  )
}
