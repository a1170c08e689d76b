import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import type { Narrator } from '#core/narrator.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useSignInQuestion } from '#features/account/sign-in/sign-in-question.tsx'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { AiSolve } from '#features/problems/ai-solve/ai-solve.ts'
import { AiSolvePanel } from '#features/problems/ai-solve/ai-solve-panel.tsx'
import { problemTexts } from '#features/problems/texts.ts'
import { startAll, useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { type LessonSegment, textIn } from '../content/lesson.ts'
import { learningProgressProvider } from '../data/progress.ts'
import { RunCounts } from '../lesson-complete-dialog.tsx'
import { boardStateOf } from '../player/lesson-board-state.ts'
import { LessonBody } from '../player/lesson-body.tsx'
import { fitCoach } from '../player/lesson-coach-remarks.ts'
import { LessonHeaderBar } from '../player/lesson-header-bar.tsx'
import { LessonHelp } from '../player/lesson-help.ts'
import { choicesOf, hintToolOf, toolsOf, tryPlayOf } from '../player/lesson-step-props.ts'
import { VoiceChoice } from '../player/lesson-voices.ts'
import { NarrationRow } from '../player/narration-row.tsx'
import { newQuestionVoice, speakerOf } from '../player/question-voice.ts'
import type { StepPlay } from '../player/step-play.ts'
import { WalkView } from '../player/walk-view.tsx'
import { AutoAdvanceStore } from './auto-advance.ts'
import { lessonAiHelp } from './lesson-ai-help.ts'
import { PuzzleCoachActions } from './puzzle-coach-actions.tsx'
import { type PuzzleSet, PuzzleSetPlayer } from './puzzle-set-player.ts'

export interface StepAccessory {
  readonly text: string
  readonly view: ReactNode
}

export interface PuzzleSetViewProps {
  readonly set: PuzzleSet
  readonly title: string
  /** In place of the title: a menu of the page. Before it leads to another set, `release` has to keep this one. */
  readonly titleView?: (release: () => Promise<boolean>) => ReactNode
  /** What the page adds to a step; its text stands in for a hint that nobody has written. */
  readonly accessory?: (step: LessonSegment) => StepAccessory | undefined
  readonly onLeave: () => void
  /** The page shows something over it. */
  readonly isHeld?: boolean
}

/**
 * A set of puzzles with its coach, as big as the place it is given. Another set is another one by its `progressKey`:
 *
 *     <PuzzleSetView set={{ progressKey: puzzleProgressKey(scope, locale, slug), load, finished, showResults }} … />
 */
export const PuzzleSetView = observer(function PuzzleSetView(props: PuzzleSetViewProps) {
  const { set, title, titleView, accessory, onLeave, isHeld = false } = props
  const locale = useAppLocale()
  const speech = useCoachSpeech('puzzlePlay')
  const { player, hints, explanations, voice, voices } = useController((get) => {
    const [api, snackBars] = [get(apiClientProvider), get(snackBarsProvider)]
    const { show } = snackBars
    const speech = get(coachSpeechControllerFor('puzzlePlay'))
    const voice = newQuestionVoice(get, 'puzzlePlay', locale, () => voices.chosen)
    const hints = new LessonHelp('hint', api, show)
    const explanations = new LessonHelp('explanation', api, show)
    const accountKey = get(sessionControllerProvider).playerId ?? 'guest'
    const player = new PuzzleSetPlayer(set, locale, {
      progress: get(learningProgressProvider),
      autoAdvance: new AutoAdvanceStore(get(preferencesProvider), accountKey),
      sounds: get(soundEffectsProvider),
      voice,
      speech,
      hints,
      explanations,
      newAi: (lesson, step) => {
        const help = lessonAiHelp(api, lesson, step)
        return help && new AiSolve(help, show)
      },
      lifecycle: get(lifecycleProvider),
      snackBars,
      fitCoach: (lesson) => fitCoach(speech, lesson),
    })
    const speaker = () => speakerOf(speech)
    const voices = new VoiceChoice(get(preferencesProvider), set.progressKey, locale, speaker, () => player.walk.lesson)
    return { player, hints, explanations, voice, voices, start: startAll(voices, player) }
  }, `${set.progressKey} ${locale}`)
  const [above, setAbove] = useState<'steps' | 'coaches'>()
  useEffect(() => player.hold(isHeld || above !== undefined), [player, isHeld, above])
  const { coach } = player
  const { state, steps, stepIndex } = player.walk
  const leave = () => {
    player.hush()
    onLeave()
  }
  const isReady = state === 'ready'
  const header = (
    <LessonHeaderBar
      title={title}
      titleView={titleView?.(player.release)}
      trailing={
        isReady && (
          <span data-key="lesson-question-directory" className="px-1 text-sm font-semibold tabular-nums">
            {stepIndex + 1}/{steps.length}
          </span>
        )
      }
      below={<NarrationRow choice={voices} />}
      isPuzzleSet
      muted={player.isMuted}
      progress={isReady ? (stepIndex + 1) / steps.length : 0}
      onClose={leave}
      onTitle={isReady ? () => setAbove('steps') : undefined}
      onNarration={isReady && coach.isReady ? player.toggleMuted : undefined}
    />
  )
  return (
    <WalkView
      player={player}
      speech={speech}
      header={header}
      above={above}
      isPuzzleSet
      onClose={() => setAbove(undefined)}
      onLeave={leave}
    >
      {(play) => (
        <Puzzle
          player={player}
          play={play}
          hints={hints}
          narrator={voice.narrator}
          explanations={explanations}
          header={header}
          accessory={accessory?.(play.step)}
          hasResults={set.showResults !== undefined}
          onCoach={() => setAbove('coaches')}
        />
      )}
    </WalkView>
  )
})

/** What the coach has to say to how it goes. */
const statusOf =
  ({ status, message, countdown, visit }: PuzzleSetPlayer['coach']): Sayable =>
  (texts) => {
    if (countdown !== undefined) return texts.nextX(countdown)
    if (status === 'streak') return texts.thatsXPuzzlesInARow(visit.streak)
    return message || texts.solvingFeedback(status ?? '')
  }

/** What is said in the bubble, where the puzzle has no words for a mistake. */
const blames: readonly PuzzleSetPlayer['coach']['status'][] = ['wrong', 'help', 'wrongRestart']

interface PuzzleProps {
  readonly player: PuzzleSetPlayer
  readonly play: StepPlay
  readonly hints: LessonHelp
  readonly narrator: Narrator
  readonly explanations: LessonHelp
  readonly header: ReactNode
  readonly accessory: StepAccessory | undefined
  /** The page shows them itself. */
  readonly hasResults: boolean
  readonly onCoach: () => void
}

const Puzzle = observer(function Puzzle(props: PuzzleProps) {
  const { player, play, hints, explanations, narrator, header, accessory, hasResults, onCoach } = props
  const texts = useTexts()
  const { toPrevious } = useOwnTexts(problemTexts)
  const say = useSay()
  const speech = useService(coachSpeechControllerFor('puzzlePlay'))
  const isSignedIn = useService(sessionControllerProvider).viewer !== undefined
  const [askToSignIn, signIn] = useSignInQuestion()
  const { coach, ai } = player
  const { stepIndex, isLastStep, language } = player.walk
  const { step, question, remark, sentence } = play
  useEffect(() => {
    if (isSignedIn) void ai?.loadStatus()
  }, [ai, isSignedIn])
  useEffect(() => {
    void hints.load()
    void explanations.load()
  }, [hints, explanations])
  const askAi = () =>
    isSignedIn
      ? void player.askAi()
      : askToSignIn({
          title: texts.signInToUseAiSolve,
          confirm: texts.aiSolveSignIn,
          confirmKey: 'problems.aiSolve.dialogAction',
        })
  const isCelebrated = question?.isEarned && question.quality === 'independent'
  const celebration = texts.solvingFeedback(question?.hasErred ? 'recovered' : 'correct')
  const status = say(statusOf(coach))
  const isBlamed = blames.includes(coach.status) && play.tone === 'wrong' && !play.feedbackText
  const isHinted = question?.usedHint && !question.feedback && !textIn(step.hintText, language)
  const isPraised = play.tone === 'right' && !play.feedbackText
  const ownWords = (isPraised && coach.praise) || (isBlamed && status) || (isHinted && accessory?.text)
  const told = remark[sentence] ?? (ownWords || say(play.caption))
  // Not what stands in the bubble already, or is celebrated in the same words.
  const isNew = status !== told && !(isCelebrated && status === celebration)
  const isTold = coach.status !== undefined || coach.countdown !== undefined
  const board = boardStateOf(play, true)
  return (
    <>
      <LessonBody
        stepId={step.id}
        header={header}
        busy={player.isBusy}
        coach={{
          coach: speech.profile,
          onCoachTap: onCoach,
          text: told,
          sentences: { index: sentence, count: remark.length, hidesCount: true, onGo: player.readSentence },
          tone: play.tone,
          expression: speech.expression,
          speaking: narrator.isHeard || speech.isTalking,
          spoken: () => narrator.progress,
          count: stepIndex * 100 + (question?.wrongCount ?? 0),
        }}
        board={{ ...board, marks: [...(board.marks ?? []), ...(ai?.marksFor(player.movesOnBoard) ?? [])] }}
        onBoardTap={play.tap}
        celebration={{
          celebrationCount: isCelebrated ? player.celebrationCount : 0,
          title: celebration,
        }}
        status={isTold && isNew && !player.isExploring ? status : undefined}
        {...tryPlayOf(play, player)}
        {...choicesOf(play, language)}
        advice={ai?.isOpen && <AiSolvePanel ai={ai} moves={player.movesOnBoard} boardSize={board.boardSize} />}
        accessory={
          <>
            {accessory?.view}
            {player.isFinished && !hasResults && (
              <div className="mx-3 mb-2">
                <RunCounts {...player.walk.counts} hidesHints />
              </div>
            )}
            <PuzzleCoachActions
              coach={coach}
              isAllowed={!player.isBusy && !player.isHeld}
              isExploring={player.isExploring}
            />
          </>
        }
        tools={{
          onPrevious: stepIndex > 0 ? player.previous : undefined,
          previousLabel: toPrevious,
          onNext: player.canAdvance ? player.next : undefined,
          nextLabel: isLastStep ? (player.isReview ? texts.backToTheReview : texts.finishSet) : texts.nextProblem,
          ...toolsOf(play, player),
          ...hintToolOf(play, player.hint, hints),
          explainBadge: explanations.left?.toString(),
          onAiSolve: ai && ai.status?.supported !== false ? askAi : undefined,
          aiSolving: ai?.isOpen || ai?.isAnalyzing || false,
          aiSolveBadge: ai?.usesLeft?.toString(),
        }}
      />
      {signIn}
    </>
  )
})
