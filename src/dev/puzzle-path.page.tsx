import { useEffect, useRef, useState } from 'react'
import { builtInCoaches, nameOfCoach } from '#features/coach/catalogue/coach.ts'
import { ChaptersMenu, PracticeMenu } from '#features/problem-modes/puzzle-path/path-menus.tsx'
import { PuzzlePathView } from '#features/problem-modes/puzzle-path/puzzle-path-view.tsx'
import { allSceneSteps, sceneStepKey } from '#features/problem-modes/puzzle-path/scene/places.ts'
import {
  type PuzzlePathScene,
  readPuzzlePathScene,
  sceneFolder,
} from '#features/problem-modes/puzzle-path/scene/scene-file.ts'
import type { SceneHandle, ShownPathStep } from '#features/problem-modes/puzzle-path/scene/scene-view.tsx'
import { TierUpCelebration } from '#features/problem-modes/puzzle-path/tier-up-celebration.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { SpeechBubble } from '#ui/kit/coach/speech-bubble.tsx'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { pathTitles } from './learning/path-titles.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const show = query.get('show') ?? ''

/**
 * The path: "?puzzle-path&done=5". Opening the current step solves it: one sees the way to the next stone, after 11 the
 * end of a chapter, after 59 that of the journey. `show` jumps to a state: "practice", "chapters", "tier", "journey",
 * "loading", "refreshing", "offline", "unsaved", "empty" (no steps published), "long".
 */
export default function PuzzlePathPage() {
  const [scene, setScene] = useState<PuzzlePathScene>()
  useEffect(() => {
    fetch(`${sceneFolder}/scene.json`)
      .then((answer) => answer.json())
      .then((json) => setScene(readPuzzlePathScene(json)))
  }, [])
  return <Stage>{scene && <Path scene={scene} />}</Stage>
}

const lines = {
  start: { en: 'Tap the first lesson and let’s get started!', zh: '点第一课，我们就出发吧。' },
  resume: { en: 'Your stone missed you. On to the next stop!', zh: '你的棋子还在等你，继续下一课吧。' },
  allDone: { en: 'You cleared the whole path! What a run!', zh: '整条路都走完了，辛苦了，真了不起。' },
  locked: { en: 'Not yet! Clear the lessons before this one.', zh: '这一站还没开，先完成前面的课吧。' },
} as const

function Path({ scene }: { scene: PuzzlePathScene }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const language = locale.startsWith('zh') ? 'zh' : 'en'
  const [done, setDone] = useState(Number(query.get('done') ?? 5))
  const [count, setCount] = useState(0)
  const [said, setSaid] = useState<keyof typeof lines>(done === 0 ? 'start' : done === 60 ? 'allDone' : 'resume')
  const [above, setAbove] = useState(show)
  const handle = useRef<SceneHandle>(null)
  const all = allSceneSteps(scene)
  const steps = all.map((sceneStep, index): ShownPathStep => {
    const title = pathTitles[index]![language]
    return {
      key: sceneStepKey(sceneStep),
      sceneStep,
      title: show === 'long' ? `${title} ${pathTitles[(index + 9) % 60]![language]}, ${title}` : title,
      isDone: index < done,
      isPlayable: index <= done,
    }
  })
  const current = all[Math.min(done, all.length - 1)]!
  const walkOn = () => {
    setAbove('')
    setDone(Math.min(60, done + 1))
    setCount(count + 1)
    setSaid('resume')
  }
  const open = ([step]: readonly ShownPathStep[]) => {
    if (!step || step.isDone) return
    if (step.sceneStep.number === 60) setAbove('journey')
    else if (step.sceneStep.number % 12 === 0) setAbove('tier')
    else walkOn()
  }
  const coach = builtInCoaches[language === 'zh' ? 0 : 2]!
  const isWhole = above === 'journey'
  return (
    <>
      <PuzzlePathView
        scene={scene}
        steps={show === 'empty' ? [] : steps}
        current={show === 'empty' ? all[0]! : current}
        celebrationCount={count}
        loaded={show !== 'loading'}
        refreshing={show === 'refreshing' || show === 'loading'}
        failure={show === 'offline' ? 'content' : show === 'unsaved' ? 'progress' : undefined}
        sceneRef={handle}
        coach={
          <div className="flex items-end gap-2">
            <CoachFigure coach={coach} size={72} className="rounded-full" />
            <div className="coach-bubbles">
              <SpeechBubble id={said} title={nameOfCoach(coach, locale)}>
                {lines[said][language]}
              </SpeechBubble>
            </div>
          </div>
        }
        onRetry={() => console.info('retry')}
        onSceneStepTapped={open}
        onLockedStepTapped={() => setSaid('locked')}
        onArrived={() => console.info('arrived')}
        onScrollSettled={(y) => console.info('settled', y)}
        onOffScreenDirection={() => {}}
        onTint={() => {}}
        onScroll={() => {}}
        onPracticeMenu={() => setAbove('practice')}
      />
      <PracticeMenu
        open={above === 'practice'}
        onClose={() => setAbove('')}
        doneSteps={done}
        steps={steps.flatMap(({ key, title, sceneStep, isDone, isPlayable }, index) => {
          const { groups } = pathTitles[index]!
          const touched = new Set(index % 3 === 1 ? [0] : [])
          return groups
            ? [{ key, title, chapter: sceneStep.chapter, isDone, isPlayable, groupCount: groups, touched }]
            : []
        })}
        onChapters={() => setAbove('chapters')}
        onPractise={(step, group) => console.info(step.key, group)}
      />
      <ChaptersMenu
        open={above === 'chapters'}
        onClose={() => setAbove('')}
        chapters={scene.chapters.map(({ key }, index) => ({
          key,
          doneSteps: Math.min(12, Math.max(0, done - 12 * index)),
          isCurrent: key === current.chapter,
        }))}
        onPick={({ key }) => {
          setAbove('')
          handle.current?.scrollSceneToY(scene.chapters.find((chapter) => chapter.key === key)!.steps[0]!.y)
        }}
      />
      <TierUpCelebration
        open={above === 'tier' || isWhole}
        chapter={current.chapter}
        journeyComplete={isWhole}
        title={isWhole ? texts.puzzleJourneyComplete : texts.chapterComplete}
        body={isWhole ? texts.progressXX(60, 60) : texts.aNewSceneUnlockedKeepGoing}
        buttonLabel={isWhole ? texts.returnToPath : texts.continue}
        onContinue={walkOn}
        onShown={() => console.info('fanfare')}
      />
    </>
  )
}
