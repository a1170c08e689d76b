import { observer } from 'mobx-react-lite'
import { lazy, type ReactNode, Suspense } from 'react'
import { CoachPicker } from '#features/coach/coach-picker.tsx'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { isBattle, textIn } from '../content/lesson.ts'
import type { LessonPlayer } from './lesson-player.ts'
import { LessonStepSheet } from './lesson-step-sheet.tsx'
import { LessonLoadErrorView, LessonLoadingView } from './lesson-views.tsx'
import type { StepPlay } from './step-play.ts'

const BattleStep = lazy(() => import('../battle/battle-step.tsx'))

interface WalkViewProps {
  readonly player: Pick<LessonPlayer, 'walk' | 'load' | 'next' | 'goTo' | 'hold'>
  readonly speech: CoachSpeechController
  readonly header: ReactNode
  /** What lies over the step. */
  readonly above: 'steps' | 'coaches' | undefined
  readonly isPuzzleSet?: boolean
  readonly onClose: () => void
  readonly onLeave: () => void
  /** A step that is not fought out. */
  readonly children: (play: StepPlay) => ReactNode
}

/** The step where somebody stands, with the way to the others and to the coaches. */
export const WalkView = observer(function WalkView(props: WalkViewProps) {
  const { player, speech, header, above, isPuzzleSet = false, onClose, onLeave, children } = props
  const { walk } = player
  const { play } = walk
  const missing = (
    <PageBackground className="flex h-full flex-col">
      {header}
      {walk.state === 'loading' ? <LessonLoadingView /> : <LessonLoadErrorView onRetry={player.load} />}
    </PageBackground>
  )
  if (!play) return missing
  return (
    <>
      {isBattle(play.step) ? (
        <Suspense fallback={<LessonLoadingView />}>
          <BattleStep
            key={play.step.id}
            lesson={play.lesson}
            step={play.step}
            coach={speech.profile}
            onWon={walk.pass}
            onNext={player.next}
            onClose={onLeave}
          />
        </Suspense>
      ) : play.isFaulty ? (
        // The steps behind it can be reached by its title.
        missing
      ) : (
        children(play)
      )}
      <CoachPicker speech={speech} open={above === 'coaches'} onClose={onClose} />
      <LessonStepSheet
        open={above === 'steps'}
        isPuzzleSet={isPuzzleSet}
        steps={walk.steps.map((step) => ({
          title: textIn(step.title, walk.language),
          completed: walk.hasPassed(step),
        }))}
        stepIndex={walk.stepIndex}
        onClose={onClose}
        onPick={(index) => {
          onClose()
          // Nobody is led away from a step that is held.
          player.hold(false)
          player.goTo(index)
        }}
      />
    </>
  )
})
