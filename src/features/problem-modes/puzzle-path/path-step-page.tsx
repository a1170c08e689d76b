import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { learnRepositoryProvider } from '#features/lessons/data/learn-repository.ts'
import { LessonHeaderBar } from '#features/lessons/player/lesson-header-bar.tsx'
import { LessonLoadErrorView, LessonLoadingView } from '#features/lessons/player/lesson-views.tsx'
import { PuzzleCompleteDialog } from '#features/lessons/puzzle-complete-dialog.tsx'
import { PuzzleSetView } from '#features/lessons/puzzles/puzzle-set-view.tsx'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { pathProgressProvider } from './path-progress.ts'
import { PathStepMenu } from './path-step-menu.tsx'
import { PathStepSession } from './path-step-session.ts'
import { findMapStep, type MapStep } from './path-steps.ts'
import { outcomeOf } from './step-problems.ts'
import { usePublishedMaps } from './use-published-maps.ts'

export interface PathStepPageProps {
  readonly map: string
  readonly node: string
  /** The group of its practice, counted from 0. */
  readonly group?: number | undefined
}

/** A step of the path, played on a page of its own. */
export default function PathStepPage({ map, node, group }: PathStepPageProps) {
  const maps = usePublishedMaps()
  const found = maps.data && findMapStep(maps.data, map, node)
  // The map may be another one by the time that the step is done.
  const [step, setStep] = useState(found)
  if (!step && found) setStep(found)
  if (step) return <StepPlay step={step} group={group} />
  return <StepFrame title="" hasFailed={maps.state !== 'loading'} onRetry={maps.refresh} />
}

interface StepFrameProps {
  readonly title: string
  readonly hasFailed: boolean
  readonly onRetry: () => void
}

/** Stands there until the puzzles do. */
function StepFrame({ title, hasFailed, onRetry }: StepFrameProps) {
  const navigation = useNavigation()
  return (
    <PageBackground className="flex h-full flex-col">
      <LessonHeaderBar
        title={title}
        isPuzzleSet
        muted={false}
        progress={0}
        onClose={() => navigation.back('/puzzle-path')}
      />
      {hasFailed ? <LessonLoadErrorView onRetry={onRetry} /> : <LessonLoadingView />}
    </PageBackground>
  )
}

const StepPlay = observer(function StepPlay({ step, group }: { step: MapStep; group: number | undefined }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const progress = useService(pathProgressProvider)
  const session = useController((get) => {
    const services = { progress, learn: get(learnRepositoryProvider), snackBars: get(snackBarsProvider) }
    return new PathStepSession(step, locale, services, group)
  }, `${progress.owner} ${locale}`)
  // The dialog holds the way back: it closes first.
  const [goOn, setGoOn] = useState<() => void>()
  useEffect(() => {
    goOn?.()
    if (goOn) setGoOn(undefined)
  }, [goOn])
  const after = (act: () => void) => () => setGoOn(() => act)
  const { set, results, visit } = session
  const title = step.node.title ?? ''
  const leave = () => navigation.back('/puzzle-path')
  if (!set) {
    return <StepFrame title={title} hasFailed={session.hasFailed} onRetry={session.retry} />
  }
  const isPractice = session.group !== undefined
  const again = session.hasNewGroups ? texts.practiceNextGroup : texts.pathPracticeAgain
  const hasPractice = session.groupCount > 0
  return (
    <>
      <PuzzleSetView
        key={visit}
        set={set}
        title={title}
        titleView={(release) => <PathStepMenu session={session} release={release} />}
        onLeave={leave}
        isHeld={results !== undefined}
      />
      <PuzzleCompleteDialog
        open={results !== undefined}
        onClose={session.closeResults}
        independent={results?.independent ?? 0}
        withHints={results?.withHints ?? 0}
        revealed={results?.revealed ?? 0}
        outcome={results ? outcomeOf(results) : 'other'}
        offersNextGroup={isPractice}
        nextKey={isPractice ? 'puzzle-complete-next-group' : 'puzzle-complete-free-practice'}
        nextLabel={hasPractice ? (isPractice ? again : texts.startFreePractice) : undefined}
        onNext={hasPractice ? after(() => void session.open(session.nextGroup)) : undefined}
        onReturn={after(leave)}
      />
    </>
  )
})
