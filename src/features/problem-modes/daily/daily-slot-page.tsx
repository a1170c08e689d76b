import { ArrowRight, Check } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { FavouriteButton } from '#features/problems/favourites/favourite-button.tsx'
import { ProblemPlayerView } from '#features/problems/player/problem-player-view.tsx'
import { ProblemMenu } from '#features/problems/report-sheet.tsx'
import { problemServiceProvider } from '#features/problems/service.ts'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button } from '#ui/kit/button.tsx'
import { LoadingState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { currentDailyEdition, outdateDailyEdition } from './daily-edition.ts'
import { DailyFailure } from './daily-failure.tsx'
import { dailyGuestProgressProvider, dailyProblemRepositoryProvider } from './daily-problems.ts'
import { DailySlot } from './daily-slot.ts'

/** One of today's eight problems. */
const DailySlotPage = observer(function DailySlotPage({ slotNo }: { slotNo: number }) {
  const texts = useTexts()
  const slot = useController(
    (get) =>
      new DailySlot(slotNo, {
        repository: get(dailyProblemRepositoryProvider),
        guests: get(dailyGuestProgressProvider),
        problems: get(problemServiceProvider),
        session: get(sessionControllerProvider),
        currentEdition: () => currentDailyEdition(get),
        outdateEdition: () => outdateDailyEdition(get(queryClientProvider)),
        tellFailure: (retry) =>
          get(snackBarsProvider).show(texts.couldNotSaveThisProblemTry, { label: texts.retry, run: retry }),
      }),
  )
  const { problem, loading } = slot
  const title = texts.problemX(slotNo + 1)
  if (!problem) {
    return (
      <PageBackground className="flex h-full flex-col">
        <AppBar title={title} back="/problems/daily" />
        {loading.error ? <DailyFailure error={loading.error} onRetry={slot.load} /> : <LoadingState />}
      </PageBackground>
    )
  }
  return (
    <ProblemPlayerView
      data-key="daily.problem_player_slot"
      problem={problem}
      host={slot}
      afterMistake="end"
      solutionFree={slot.wasSolved}
      header={
        <AppBar
          title={title}
          back="/problems/daily"
          actions={
            <>
              <FavouriteButton problemId={problem.id} />
              <ProblemMenu problem={problem} source="DAILY" />
            </>
          }
        />
      }
      footer={slot.isSolved && <SolvedPanel slot={slot} />}
    />
  )
})

const SolvedPanel = observer(function SolvedPanel({ slot }: { slot: DailySlot }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { completionFailure, completing } = slot
  return (
    <div className="flex flex-col gap-2 bg-surface px-4 pb-[max(16px,env(safe-area-inset-bottom))]">
      {completionFailure ? (
        <>
          <p role="alert" className="text-sm text-red">
            {say(completionFailure)}
          </p>
          <Button kind="secondary" wide busy={completing.isRunning} onClick={slot.complete}>
            {texts.retry}
          </Button>
        </>
      ) : (
        <Button
          wide
          icon={slot.hasNext ? <ArrowRight /> : <Check />}
          busy={completing.isRunning}
          data-key="daily.next"
          onClick={async () => navigation.go(await slot.nextAddress())}
        >
          {slot.hasNext ? texts.dailyNextProblem : texts.finish}
        </Button>
      )}
    </div>
  )
})

export default DailySlotPage
