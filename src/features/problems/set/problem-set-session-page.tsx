import { observer } from 'mobx-react-lite'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button } from '#ui/kit/button.tsx'
import { formatClock } from '#ui/kit/game/clock.tsx'
import { EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page, PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { ProblemSetSettings } from '../payloads.ts'
import { ProblemPlayerView } from '../player/problem-player-view.tsx'
import { problemServiceProvider } from '../service.ts'
import { ProblemSet } from './problem-set.ts'

const back = '/problems/set'

/** A set of problems from the first to the last, then how it went. */
const ProblemSetSessionPage = observer(function ProblemSetSessionPage({ settings }: { settings: ProblemSetSettings }) {
  const texts = useTexts()
  const set = useController((get) => new ProblemSet(settings, get(problemServiceProvider)))
  const { state, problem } = set
  if (state === 'finished') return <Summary set={set} />
  if (state === 'running' && problem) {
    return (
      <ProblemPlayerView
        data-key="problem_set.problem_player_slot"
        attempt={set.index}
        problem={problem}
        host={set}
        isCounted
        header={<SetHeader set={set} />}
      />
    )
  }
  return (
    <PageBackground className="flex h-full flex-col">
      <AppBar title={settings.title} back={back} />
      {state === 'empty' ? (
        <EmptyState
          title={texts.noProblemsAvailable}
          action={
            <Button kind="secondary" onClick={set.begin}>
              {texts.retry}
            </Button>
          }
        />
      ) : state === 'failed' ? (
        <ErrorState text={texts.failedToLoadProblems} onRetry={set.begin} />
      ) : (
        <LoadingState />
      )}
    </PageBackground>
  )
})

const SetHeader = observer(function SetHeader({ set }: { set: ProblemSet }) {
  const texts = useTexts()
  const { settings, remaining, index, count, correct, wrong } = set
  return (
    <>
      <AppBar
        title={settings.title}
        back={back}
        actions={
          settings.timeLimit && (
            <span
              data-key="problem_set.clock"
              className={`pr-4 text-lg font-semibold tabular-nums ${remaining <= 30 ? 'text-red' : ''}`}
            >
              {formatClock(1000 * remaining)}
            </span>
          )
        }
      />
      <p className="flex justify-between px-4 pb-2 text-sm text-muted">
        <span data-key="problem_set.progress">{texts.problemXOfX(index + 1, count)}</span>
        <span>{texts.xCorrectXWrong(correct, wrong)}</span>
      </p>
    </>
  )
})

const Summary = observer(function Summary({ set }: { set: ProblemSet }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { correct, wrong, duration, count } = set
  return (
    <Page title={texts.setSummary} back={back} className="items-center justify-center text-center">
      <p data-key="problem_set.correct" className="font-display text-3xl font-semibold">
        {texts.xCorrect(correct)}
      </p>
      <p className="text-lg">{texts.xWrong(wrong)}</p>
      <p className="text-muted">{texts.timeX(formatClock(1000 * duration))}</p>
      <p className="text-muted">{texts.finishedXX(correct + wrong, count)}</p>
      <div className="mt-6 flex w-full max-w-100 flex-col gap-3">
        <Button wide onClick={set.begin}>
          {texts.practiceAgain}
        </Button>
        <Button wide kind="secondary" onClick={() => navigation.go('/problems')}>
          {texts.backToProblems}
        </Button>
      </div>
    </Page>
  )
})

export default ProblemSetSessionPage
