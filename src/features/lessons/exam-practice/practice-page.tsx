import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { learnRepositoryProvider } from '../data/learn-repository.ts'
import { puzzleProgressKey } from '../puzzles/puzzle-set-player.ts'
import { PuzzleSetView } from '../puzzles/puzzle-set-view.tsx'
import { ExamFrame } from './exam-views.tsx'
import { practiceAnswersProvider } from './practice-answers.ts'
import { PracticeBar, PracticeResult } from './practice-views.tsx'

interface PracticePageProps {
  readonly slug: string
}

interface Run {
  readonly number: number
  /** Only these exercises; without it all. */
  readonly steps?: readonly string[]
}

/** The exercises of a lesson, all of them or those that went wrong. */
export default observer(function PracticePage({ slug }: PracticePageProps) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const learn = useService(learnRepositoryProvider)
  const answers = useService(practiceAnswersProvider)
  const { playerId } = useService(sessionControllerProvider)
  const { data: course } = useAnswer(['course', locale], () => learn.loadCourse(locale, texts.course))
  const title = course?.lessons.find((lesson) => lesson.slug === slug)?.title ?? texts.practice

  const [run, setRun] = useState<Run>({ number: 0 })
  /** How many exercises there were, once all are done. */
  const [itemCount, setItemCount] = useState<number>()
  /** Whether each exercise of this run was answered without a mistake and without help. */
  const results = useRef(new Map<string, boolean>())
  const begin = (steps?: readonly string[]) => {
    results.current.clear()
    setItemCount(undefined)
    setRun({ number: run.number + 1, ...(steps && { steps }) })
  }
  const leave = () => navigation.back('/learn')

  if (itemCount !== undefined) {
    const wrong = [...results.current].flatMap(([step, isFlawless]) => (isFlawless ? [] : step))
    return (
      <ExamFrame bar={<PracticeBar title={title} onBack={leave} count={itemCount} muted={false} onMute={() => {}} />}>
        <PracticeResult
          itemCount={itemCount}
          correctCount={itemCount - wrong.length}
          wrongCount={wrong.length}
          onRedoWrong={() => begin(wrong)}
          onRedoAll={() => begin()}
          onBack={leave}
        />
      </ExamFrame>
    )
  }
  const scope = run.number === 0 ? 'practice' : `practice-again-${run.number}`
  return (
    <PuzzleSetView
      set={{
        progressKey: puzzleProgressKey(`${playerId ?? 'guest'}:${scope}`, locale, slug),
        load: () => learn.loadLesson(slug, locale),
        steps: ({ segments }) => segments.filter(({ id }) => run.steps?.includes(id) ?? true),
        answered: (step, path, isFlawless) => {
          results.current.set(step.id, isFlawless)
          if (playerId) void answers.add({ lessonSlug: slug, segmentKey: step.id, path })
        },
        finished: async () => {},
        showResults: ({ independent, withHints, revealed }) => setItemCount(independent + withHints + revealed),
      }}
      title={title}
      onLeave={leave}
    />
  )
})
