import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { moveGraphToProblem } from '#core/problems/problem.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import { ProblemPlayerView } from '#features/problems/player/problem-player-view.tsx'
import { BoardAppearanceScope, defaultBoardAppearance } from '#ui/board/appearance.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const problem = moveGraphToProblem(parseProblemContentEnvelope(testEnvelope()))
const host = { solved: (path: unknown) => console.info('solved', path), mistake: () => console.info('mistake') }

/** One problem to solve, as runs, stages and the daily eight show it: "?problems&flat&one-shot". */
export default function ProblemsPage() {
  return (
    <Stage>
      <BoardAppearanceScope value={{ ...defaultBoardAppearance, board3d: !query.has('flat') }}>
        <ProblemPlayerView
          problem={problem}
          host={host}
          oneShot={query.has('one-shot')}
          solutionFree={query.has('free')}
          header={<AppBar title={problem.title} />}
        />
      </BoardAppearanceScope>
    </Stage>
  )
}
