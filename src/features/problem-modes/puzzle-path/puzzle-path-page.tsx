import { runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { type SoundEffect, soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { learnRepositoryProvider } from '#features/lessons/data/learn-repository.ts'
import { learningProgressProvider } from '#features/lessons/data/progress.ts'
import { useController } from '#ui/controller.ts'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { reducedMotion } from '#ui/kit/motion.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageInSight, usePageReturn } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { shellTintProvider } from '#ui/tint.ts'
import { ChaptersMenu, PracticeMenu } from './path-menus.tsx'
import { pathProgressProvider } from './path-progress.ts'
import { mapStepRoute, type PathStep, stepsOfJourney } from './path-steps.ts'
import { PuzzlePath } from './puzzle-path.ts'
import { PuzzlePathView } from './puzzle-path-view.tsx'
import { sceneFolder } from './scene/scene-file.ts'
import type { SceneHandle, ShownPathStep } from './scene/scene-view.tsx'
import { TierUpCelebration } from './tier-up-celebration.tsx'
import { usePublishedMaps } from './use-published-maps.ts'

async function loadScene(): Promise<unknown> {
  const answer = await fetch(`${sceneFolder}/scene.json`)
  if (!answer.ok) throw new Error(`The scene answers with ${answer.status}`)
  return answer.json()
}

/** The path of puzzles, from the pond in the forest to the stars. */
const PuzzlePathPage = observer(function PuzzlePathPage() {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const progress = useService(pathProgressProvider)
  const sounds = useService(soundEffectsProvider)
  const haptics = useService(hapticsProvider)
  const shellTint = useService(shellTintProvider)
  const maps = usePublishedMaps()
  const path = useController(
    (get) =>
      new PuzzlePath(locale, {
        progress,
        lessons: get(learningProgressProvider),
        learn: get(learnRepositoryProvider),
        speech: get(coachSpeechControllerFor('puzzlePath')),
        loadScene,
      }),
    `${progress.owner} ${locale}`,
  )
  const { data } = maps
  useEffect(() => {
    if (data) path.setMaps(data)
  }, [path, data])

  const isInSight = usePageInSight()
  useEffect(() => path.guide.setInSight(isInSight && !path.isBusy), [path, isInSight, path.isBusy])
  usePageReturn(() => void path.returned())
  useEffect(() => {
    // The page of a step shall be there before somebody opens one.
    import('./path-step-page.tsx').catch(() => {})
  }, [])

  const scene = useRef<SceneHandle>(null)
  const [above, setAbove] = useState<'practice' | 'chapters'>()
  const { standing, celebration } = path
  if (!path.scene) {
    return (
      <PageBackground className="h-full">
        {path.hasFailed ? <ErrorState text={texts.couldntLoadTryAgain} onRetry={path.load} /> : <LoadingState />}
      </PageBackground>
    )
  }

  const open = (step: PathStep | undefined, group?: number) => {
    setAbove(undefined)
    if (step && path.open(step, group !== undefined)) navigation.push(mapStepRoute(step, group))
  }
  const stepNamed = (key: string) => standing.steps.find((step) => step.key === key)
  /** Whoever wants calm has it quiet as well. */
  const celebrate = (effect: SoundEffect) => {
    if (reducedMotion().matches) return
    void sounds.play(effect)
    haptics.play('light')
  }
  const shownSteps = standing.steps.map(
    (step): ShownPathStep => ({
      key: step.key,
      sceneStep: step.sceneStep,
      title: step.node.title ?? '',
      isDone: standing.isDone(step),
      isPlayable: standing.isPlayable(step),
    }),
  )
  const { stone, guide } = path
  const isJourney = celebration?.isJourney === true
  return (
    <>
      <PuzzlePathView
        scene={path.scene}
        steps={shownSteps}
        current={stone}
        savedPosition={path.savedPosition}
        celebrationCount={path.celebrationCount}
        loaded
        refreshing={maps.state === 'loading'}
        failure={path.hasFailed ? 'progress' : maps.error ? 'content' : undefined}
        onRetry={() => {
          void path.load()
          void maps.refresh()
        }}
        busy={path.isBusy}
        sceneRef={scene}
        coach={<CoachSpeechPanel speech={guide.speech} />}
        onSceneStepTapped={(tapped) => {
          if (tapped.length === 1) open(stepNamed(tapped[0]!.key))
        }}
        onLockedStepTapped={() => {
          guide.waitIdly()
          guide.say('locked')
        }}
        onArrived={() => celebrate('stoneFirm')}
        onOffScreenDirection={(direction) => {
          guide.isAway = direction !== 0
        }}
        onScrollSettled={path.savePosition}
        onTint={(tint) => runInAction(() => shellTint.set(tint))}
        onScroll={guide.waitIdly}
        onPracticeMenu={() => setAbove('practice')}
      />
      <PracticeMenu
        open={above === 'practice'}
        onClose={() => setAbove(undefined)}
        doneSteps={standing.doneSteps}
        steps={standing.steps.flatMap((step) => {
          const { key, node, sceneStep } = step
          const groupCount = node.freePractice?.groupCount ?? 0
          if (groupCount < 1) return []
          return {
            key,
            title: node.title ?? '',
            chapter: sceneStep.chapter,
            isDone: standing.isDone(step),
            isPlayable: standing.isPlayable(step),
            groupCount,
            touched: path.groupsBegunOn(step),
          }
        })}
        onChapters={() => setAbove('chapters')}
        onPractise={({ key }, group) => open(stepNamed(key), group)}
      />
      <ChaptersMenu
        open={above === 'chapters'}
        onClose={() => setAbove(undefined)}
        chapters={path.scene.chapters.map(({ key }) => ({
          key,
          doneSteps: standing.doneIn(key),
          isCurrent: key === stone.chapter,
        }))}
        onPick={({ key }) => {
          setAbove(undefined)
          const first = path.scene?.chapters.find((chapter) => chapter.key === key)?.steps[0]
          if (first) scene.current?.scrollSceneToY(first.y)
        }}
      />
      <TierUpCelebration
        open={celebration !== undefined}
        chapter={celebration?.chapter ?? stone.chapter}
        journeyComplete={isJourney}
        title={isJourney ? texts.puzzleJourneyComplete : texts.chapterComplete}
        body={isJourney ? texts.progressXX(stepsOfJourney, stepsOfJourney) : texts.aNewSceneUnlockedKeepGoing}
        buttonLabel={isJourney ? texts.returnToPath : texts.continue}
        onContinue={path.endCelebration}
        onShown={() => celebrate('victoryFanfare')}
      />
    </>
  )
})

export default PuzzlePathPage
