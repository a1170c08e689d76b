import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { CoachPicker } from '#features/coach/coach-picker.tsx'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { problemTexts } from '#features/problems/texts.ts'
import { useController } from '#ui/controller.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { learnRepositoryProvider } from '../data/learn-repository.ts'
import { learningProgressProvider } from '../data/progress.ts'
import { useCourse } from '../data/use-course.ts'
import { boardStateOf } from '../player/lesson-board-state.ts'
import { LessonBody } from '../player/lesson-body.tsx'
import { newLessonCoach } from '../player/lesson-coach-remarks.ts'
import { choicesOf, toolsOf, tryPlayOf } from '../player/lesson-step-props.ts'
import { FrameSteps } from '../player/lesson-steps-bar.tsx'
import { LessonLoadErrorView, LessonLoadingView } from '../player/lesson-views.tsx'
import { newQuestionVoice } from '../player/question-voice.ts'
import type { StepPlay } from '../player/step-play.ts'
import { ExamFrame } from './exam-views.tsx'
import { Practice } from './practice.ts'
import { askVerdicts, practiceAnswersProvider } from './practice-answers.ts'
import { PracticeBar, PracticeResult } from './practice-views.tsx'

interface PracticePageProps {
  readonly slug: string
}

/** The exercises of a lesson, and how they went. */
export default observer(function PracticePage({ slug }: PracticePageProps) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const learn = useService(learnRepositoryProvider)
  const { data: course } = useCourse()
  const { practice, speech } = useController((get) => {
    const coach = newLessonCoach(get)
    const practice = new Practice(slug, locale, {
      learn,
      progress: get(learningProgressProvider),
      askVerdicts: (slug) => askVerdicts(get(apiClientProvider), slug),
      answers: get(practiceAnswersProvider),
      sounds: get(soundEffectsProvider),
      coach,
      voice: newQuestionVoice(get, 'learning', locale),
    })
    return { practice, speech: coach.speech, start: practice.start }
  }, `${slug} ${locale}`)

  const { state, lesson, play, index, run, mistakes } = practice
  const leave = () => {
    practice.hush()
    navigation.back('/learn')
  }
  const bar = (
    <PracticeBar
      title={course?.lessons.find((lesson) => lesson.slug === slug)?.title ?? texts.practice}
      onBack={leave}
      tools={
        play && {
          index,
          count: run.length,
          onPick: practice.goTo,
          muted: practice.isMuted,
          onMute: practice.toggleMuted,
        }
      }
    />
  )
  if (state !== 'ready' || !lesson) {
    return (
      <ExamFrame bar={bar}>
        {state === 'failed' ? <LessonLoadErrorView onRetry={practice.load} /> : <LessonLoadingView />}
      </ExamFrame>
    )
  }
  if (!play) {
    return (
      <ExamFrame bar={bar}>
        <PracticeResult
          itemCount={lesson.segments.length}
          correctCount={practice.correctCount}
          wrongCount={mistakes.length}
          onRedoWrong={() => practice.begin(mistakes)}
          onRedoAll={() => practice.begin(lesson.segments)}
          onBack={leave}
        />
      </ExamFrame>
    )
  }
  const parent = course?.lessons.find(({ structure }) => structure?.practice?.lessonSlug === slug)
  const groupSize = parent?.structure?.practice?.groupSize || lesson.segments.length
  const place = lesson.segments.indexOf(play.step)
  const group = Math.floor(place / groupSize)
  const size = Math.min(groupSize, lesson.segments.length - group * groupSize)
  return (
    <PracticeQuestion
      practice={practice}
      play={play}
      speech={speech}
      bar={bar}
      progress={texts.setXXX(group + 1, (place % groupSize) + 1, size)}
    />
  )
})

interface PracticeQuestionProps {
  readonly practice: Practice
  readonly play: StepPlay
  readonly speech: CoachSpeechController
  readonly bar: ReactNode
  /** Which question of which group this is. */
  readonly progress: string
}

const PracticeQuestion = observer(function PracticeQuestion(props: PracticeQuestionProps) {
  const { practice, play, speech, bar, progress } = props
  const texts = useTexts()
  const { toPrevious, toNext } = useOwnTexts(problemTexts)
  const say = useSay()
  const [isChoosing, setChoosing] = useState(false)
  useEffect(() => practice.hold(isChoosing), [practice, isChoosing])
  const { step, question, clock, sequence, isExplaining, tone } = play
  const remark = speech.currentItem
  const praise = tone === 'right' && (play.feedbackText || (remark?.event === 'answerCorrect' && remark.text))
  return (
    <>
      <LessonBody
        stepId={step.id}
        header={bar}
        coach={{
          'data-key': 'lessonPractice.coach',
          coach: speech.profile,
          onCoachTap: () => setChoosing(true),
          progress,
          text: praise || say(play.caption),
          solvedLine: praise ? texts.correctBang : undefined,
          tone,
          expression: speech.expression,
          speaking: speech.isSpeaking,
          count: practice.index * 100 + (question?.wrongCount ?? 0),
        }}
        board={{
          ...boardStateOf(play, true),
          dataKey: play.tryPlay
            ? 'learn.tryPlay.board'
            : isExplaining
              ? 'lessonPractice.explanationBoard'
              : 'lessonQuestion.board',
        }}
        onBoardTap={play.tap}
        {...tryPlayOf(play, practice)}
        {...choicesOf(play, practice.language)}
        accessory={
          isExplaining &&
          sequence && (
            <FrameSteps
              index={Math.max(0, clock.frame)}
              count={sequence.frames.length}
              onGo={practice.showFrame}
              data-key="lessonPractice.explanationFrames"
            />
          )
        }
        tools={{
          'data-key': 'lessonPractice.tools',
          ...toolsOf(play, practice),
          onPrevious: practice.index > 0 ? practice.previous : undefined,
          previousLabel: toPrevious,
          onNext: practice.next,
          nextLabel: practice.isLast ? texts.finish : toNext,
        }}
      />
      <CoachPicker speech={speech} open={isChoosing} onClose={() => setChoosing(false)} />
    </>
  )
})
