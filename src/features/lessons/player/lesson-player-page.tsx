import { GitBranch, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { nameOfCoach } from '#features/coach/catalogue/coach.ts'
import { startAll, useController } from '#ui/controller.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { replacePage, useNavigation } from '#ui/navigation.ts'
import { useAppLocale, useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { type LessonContent, type LessonSegment, textIn } from '../content/lesson.ts'
import { learnRepositoryProvider, lessonRoute } from '../data/learn-repository.ts'
import { learningProgressProvider } from '../data/progress.ts'
import { LessonCompleteDialog } from '../lesson-complete-dialog.tsx'
import { openLessonLink } from '../lesson-link.ts'
import { lessonTexts, stepHeading } from '../texts.ts'
import { boardStateOf } from './lesson-board-state.ts'
import { LessonBody } from './lesson-body.tsx'
import { type LessonCoach, newLessonCoach } from './lesson-coach-remarks.ts'
import { LessonHeaderBar } from './lesson-header-bar.tsx'
import { LessonHelp } from './lesson-help.ts'
import { type LessonHost, LessonPlayer } from './lesson-player.ts'
import { choicesOf, hintToolOf, toolsOf, tryPlayOf } from './lesson-step-props.ts'
import { VoiceChoice } from './lesson-voices.ts'
import { NarrationRow } from './narration-row.tsx'
import { newQuestionVoice, speakerOf } from './question-voice.ts'
import type { StepPlay } from './step-play.ts'
import { WalkView } from './walk-view.tsx'

interface LessonPlayerPageProps {
  readonly slug: string
  /** What to call the lesson until it is there. */
  readonly title?: string | undefined
  /** What is offered to practise at its end, in place of its own exercises. */
  readonly practiceHref?: string | undefined
  readonly host?: LessonHost | undefined
}

/** A lesson, played step by step. */
const LessonPlayerPage = observer(function LessonPlayerPage(props: LessonPlayerPageProps) {
  const { slug, title, practiceHref, host } = props
  const locale = useAppLocale()
  const say = useSay()
  const navigation = useNavigation()
  const { player, coach, hints, voices } = useController((get) => {
    const learn = get(learnRepositoryProvider)
    const progress = get(learningProgressProvider)
    const say = get(snackBarsProvider).show
    const coach = newLessonCoach(get)
    const hints = new LessonHelp('hint', get(apiClientProvider), say)
    const services = {
      learn,
      progress,
      voice: newQuestionVoice(get, 'learning', locale, () => voices?.chosen),
      sounds: get(soundEffectsProvider),
      coach,
      help: hints,
      lifecycle: get(lifecycleProvider),
      say,
    }
    const player = new LessonPlayer(slug, locale, services, host)
    // In the usual course each coach has one voice.
    const voices = host?.finished
      ? new VoiceChoice(
          get(preferencesProvider),
          progress.keyOf(slug),
          locale,
          () => speakerOf(coach.speech),
          () => player.walk.lesson,
        )
      : undefined
    return { player, coach, hints, voices, start: startAll(voices, player) }
  }, `${slug} ${locale}`)
  const [above, setAbove] = useState<'steps' | 'coaches'>()
  useEffect(() => player.hold(above !== undefined), [player, above])
  // While the end is shown it holds the way back: it closes first.
  const [goOn, setGoOn] = useState<() => void>()
  useEffect(() => goOn?.(), [goOn])
  const after = (act: () => void) => () => setGoOn(() => act)

  const { state, lesson, steps, stepIndex, language, counts } = player.walk
  const leave = () => {
    player.hush()
    navigation.back('/learn')
  }
  const isReady = state === 'ready'
  const step = steps[stepIndex]
  const titleOf = (named: LessonContent | LessonSegment) => textIn(named.title, language)
  const heading = lesson && step && stepHeading(titleOf(lesson), titleOf(step), stepIndex, step.outlineSlot)
  // The page may have been opened in another language.
  const name = title?.trim() && ((lesson && titleOf(lesson).trim()) || title.trim())
  const header = (
    <LessonHeaderBar
      title={name || (heading ? say(heading) : '')}
      trailing={host?.isReview && player.play?.board && <TryMoves player={player} />}
      below={voices && <NarrationRow choice={voices} isMissing={player.isVoiceMissing} />}
      muted={player.isMuted}
      progress={isReady ? (stepIndex + 1) / steps.length : 0}
      onClose={leave}
      onTitle={isReady ? () => setAbove('steps') : undefined}
      onNarration={isReady ? player.toggleMuted : undefined}
    />
  )
  const { next, practiceSlug } = player.onward
  const replace = (path: string, payload?: unknown) => after(() => replacePage(navigation, path, payload, '/learn'))
  const practise = practiceHref
    ? () => openLessonLink(navigation, practiceHref)
    : practiceSlug && replace(lessonRoute('lesson-practice', practiceSlug))
  const { speech } = coach
  // It recommends to practise.
  const farewell = player.isEndShown &&
    practise &&
    speech.currentItem?.event === 'lessonCompleted' && {
      coach: speech.profile,
      name: nameOfCoach(speech.profile, locale),
      text: speech.currentItem.text,
    }
  return (
    <>
      <WalkView
        player={player}
        speech={coach.speech}
        header={header}
        above={above}
        onClose={() => setAbove(undefined)}
        onLeave={leave}
      >
        {(play) => (
          <LessonStep
            player={player}
            play={play}
            header={header}
            coach={coach}
            hints={hints}
            onCoach={() => setAbove('coaches')}
          />
        )}
      </WalkView>
      <LessonCompleteDialog
        open={player.isEndShown && !goOn}
        {...counts}
        coach={farewell || undefined}
        unlocks={player.completion?.newlyUnlockedPractice}
        onOpenUnlock={({ unlockId }) => navigation.push(`/learn/practice/${unlockId}`)}
        onNext={next && replace(next.path, { title: next.title })}
        onPractise={practise || undefined}
        onLeave={after(() => navigation.back('/learn'))}
      />
    </>
  )
})

/** Who looks back may try moves on every board, not only where something is asked. */
const TryMoves = observer(function TryMoves({ player }: { readonly player: LessonPlayer }) {
  const texts = useTexts()
  const own = useOwnTexts(lessonTexts)
  const isTrying = player.play?.tryPlay !== undefined
  return (
    <IconButton
      label={isTrying ? own.stopTrying : texts.tryMoves}
      aria-pressed={isTrying}
      data-key="lesson-toolbar-try-moves"
      onClick={player.toggleTryPlay}
    >
      {isTrying ? <X /> : <GitBranch />}
    </IconButton>
  )
})

interface LessonStepProps {
  readonly player: LessonPlayer
  readonly play: StepPlay
  readonly coach: LessonCoach
  readonly hints: LessonHelp
  readonly header: ReactNode
  readonly onCoach: () => void
}

const coachsWords = { right: 'answerCorrect', wrong: 'wrongMove', tryAgain: undefined, revealed: undefined } as const

/** One step: what is said, what lies on the board, and what can be done. */
const LessonStep = observer(function LessonStep({ player, play, coach, hints, header, onCoach }: LessonStepProps) {
  const texts = useTexts()
  const own = useOwnTexts(lessonTexts)
  const say = useSay()
  const { step, question, clock, sequence, tone, sentence } = play
  const { speech } = coach
  const { stepIndex, isLastStep, language } = player.walk
  const remark = speech.currentItem
  useEffect(() => {
    if (play.isQuestion && !hints.quota) void hints.load()
  }, [play, hints])
  // The coach nudges, whatever was answered before, or speaks where the lesson has no words for an answer.
  const isNudge = remark?.event === 'interactionIdle' && !question?.isClosed
  const isAnswer = question?.feedback && !play.feedbackText && remark?.event === coachsWords[question.feedback]
  const isCoachs = remark && !play.tryPlay && (isNudge || isAnswer)
  const onward = {
    onNext: player.canAdvance ? player.next : undefined,
    nextLabel: isLastStep ? texts.finishLesson : texts.next,
    onPrevious: stepIndex > 0 ? player.previous : undefined,
  }
  return (
    <LessonBody
      stepId={step.id}
      header={header}
      coach={{
        coach: speech.profile,
        onCoachTap: onCoach,
        text: play.remark[sentence] ?? (isCoachs ? remark.text : say(play.caption)),
        sentences: { index: sentence, count: play.remark.length, onGo: play.readSentence },
        tone: isNudge ? 'plain' : tone,
        expression: speech.expression,
        speaking: player.isTalking || speech.isTalking,
        spoken: isCoachs ? undefined : () => player.spoken,
        solvedLine: player.isCleanSolve && tone === 'right' ? own.firstTry : undefined,
        count: stepIndex * 100 + play.textIndex + (question?.wrongCount ?? 0),
      }}
      board={boardStateOf(play)}
      onBoardTap={play.tap}
      // Beside what was written about the solved position.
      status={play.remark.length > 0 ? play.feedbackText : undefined}
      celebration={{ celebrationCount: question?.isEarned ? player.celebrationCount : 0, title: texts.correctBang }}
      {...tryPlayOf(play, player)}
      {...choicesOf(play, language)}
      tools={
        play.isQuestion ? { ...onward, ...toolsOf(play, player), ...hintToolOf(play, player.hint, hints) } : undefined
      }
      steps={
        play.isQuestion
          ? undefined
          : {
              ...onward,
              onReplay: player.replay,
              frames: sequence && {
                index: Math.max(0, clock.frame),
                count: sequence.frames.length,
                onGo: player.showFrame,
                isLed: player.isTelling,
              },
            }
      }
    />
  )
})

export default LessonPlayerPage
