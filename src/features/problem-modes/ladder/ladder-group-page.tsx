import {
  ArrowRight,
  Ban,
  ChevronFirst,
  CloudOff,
  GitBranch,
  GitBranchMinus,
  Lightbulb,
  RotateCcw,
  Settings2,
  Timer,
  Undo2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { answerEffects, answerMarks } from '#features/problems/board/answer-marks.ts'
import { ObjectiveStrip } from '#features/problems/board/objective-strip.tsx'
import { ProblemBoard } from '#features/problems/board/problem-board.tsx'
import { ProblemDialogue } from '#features/problems/board/problem-dialogue.tsx'
import { newPuzzleCoach, usePuzzleCoach } from '#features/problems/player/puzzle-coach.ts'
import { ProblemMenu } from '#features/problems/report-sheet.tsx'
import { problemServiceProvider } from '#features/problems/service.ts'
import { useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { RadioRows } from '#ui/kit/fields/choice.tsx'
import { PracticeStage, ToolButton } from '#ui/kit/game/practice-stage.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { ladderCompletionsProvider } from './completions.ts'
import { GroupClimb } from './group/group-climb.ts'
import { GroupPassed } from './group/group-passed.tsx'
import type { LadderProblem } from './group/ladder-problem.ts'
import { ProblemDots } from './group/problem-dots.tsx'
import { TakeDown } from './group/take-down.ts'
import { TakeDownSheet } from './group/take-down-sheet.tsx'
import { ladderServiceProvider } from './ladder-service.ts'

/** The problems of one group of the ladder. */
const LadderGroupPage = observer(function LadderGroupPage({ groupNo }: { groupNo: number }) {
  const texts = useTexts()
  const say = useSay()
  usePuzzleCoach()
  const { climb, takeDown } = useController((get) => {
    const services = {
      ladder: get(ladderServiceProvider),
      completions: get(ladderCompletionsProvider),
      problems: get(problemServiceProvider),
      session: get(sessionControllerProvider),
      sounds: get(soundEffectsProvider),
      coach: newPuzzleCoach(get),
      silenceCoach: get(coachSpeechControllerFor('puzzlePlay')).stopSpeaking,
      tell: (what: Parameters<typeof say>[0], retry?: () => void) =>
        get(snackBarsProvider).show(say(what), retry && { label: texts.retry, run: retry }),
    }
    const climb = new GroupClimb(groupNo, services)
    const takeDown = new TakeDown(climb, services)
    const start = () => {
      const stops = [climb.start(), takeDown.start()]
      return () => {
        for (const stop of stops) stop()
      }
    }
    return { climb, takeDown, start }
  }, groupNo)
  const { problem, group, loading, failure } = climb
  if (group && climb.isPassed) return <GroupPassed group={group} usedAnswer={climb.usedAnswer} />
  const top = (
    <AppBar title={texts.groupX(groupNo)} back="/ladder" actions={<Actions climb={climb} takeDown={takeDown} />} />
  )
  if (problem && !failure) return <Solving climb={climb} problem={problem} top={top} />
  return (
    <PageBackground className="flex h-full flex-col">
      {top}
      {failure && !loading.isRunning ? <ErrorState text={say(failure)} onRetry={climb.load} /> : <LoadingState />}
    </PageBackground>
  )
})

const Solving = observer(function Solving({
  climb,
  problem: playing,
  top,
}: {
  climb: GroupClimb
  problem: LadderProblem
  top: ReactNode
}) {
  const texts = useTexts()
  const { problem, research, shownAnswer, secondsLeft, isLate, state } = playing
  const clock = `${Math.floor(secondsLeft / 60)}:${String(secondsLeft % 60).padStart(2, '0')}`
  const tone = state === 'solved' ? 'right' : shownAnswer.wrong || state === 'mistaken' ? 'wrong' : 'plain'
  return (
    <PracticeStage
      top={top}
      strip={
        <div className="flex flex-col gap-1" data-key={`ladder.to_play.${problem.playerToMove}`}>
          <ProblemDots climb={climb} />
          <ObjectiveStrip problem={problem} tries={research?.toPlay}>
            <span
              data-key="ladder.problem.countdown"
              title={texts.timeRemainingX(clock)}
              className={`-my-1 -mr-2.5 flex items-center gap-1 rounded-full px-2 py-1 tabular-nums ${
                isLate ? 'bg-red-soft font-semibold text-on-red-soft' : 'text-muted'
              }`}
            >
              <Timer aria-hidden className="size-4" />
              {clock}
            </span>
          </ObjectiveStrip>
        </div>
      }
      board={
        <ProblemBoard
          dataKey="ladder.problem.board"
          problem={problem}
          stones={playing.stones}
          lastMove={playing.lastMove}
          marks={answerMarks(shownAnswer)}
          effects={answerEffects('ladder', shownAnswer)}
          effectKey={playing.effectKey}
          toPlay={playing.toPlay}
          onPlay={playing.tap}
          keepStarPoint
        />
      }
      verdict={playing.verdict}
      bottom={
        <ActionBar docked className="px-3">
          <Tools climb={climb} problem={playing} />
        </ActionBar>
      }
    >
      <ProblemDialogue problem={problem} message={playing.message} tone={tone} />
    </PracticeStage>
  )
})

interface ToolsProps {
  readonly climb: GroupClimb
  readonly problem: LadderProblem
}

/** The one thing to do now, or the tools for finding the answer. */
const Tools = observer(function Tools({ climb, problem }: ToolsProps) {
  const texts = useTexts()
  if (problem.state === 'mistaken') {
    return (
      <Button wide icon={<RotateCcw />} data-key="ladder.confirmWrong" onClick={problem.tryAgain}>
        {texts.confirmAndRetry}
      </Button>
    )
  }
  if (problem.state === 'broken') {
    return (
      <Button wide data-key="ladder.retryContent" onClick={climb.load}>
        {texts.retry}
      </Button>
    )
  }
  switch (climb.afterSolve) {
    case 'goOn':
      return (
        <Button wide icon={<ArrowRight />} data-key="ladder.nextProblem" onClick={climb.goOn}>
          {climb.secondsToNext === undefined ? texts.nextProblem : texts.nextX(climb.secondsToNext)}
        </Button>
      )
    case 'saving':
      return (
        <Button wide busy data-key="ladder.savingProgress">
          {texts.savingProgress}
        </Button>
      )
    case 'saveFailed':
      return (
        <Button wide icon={<CloudOff />} data-key="ladder.retrySave" onClick={climb.saveAgain}>
          {texts.failedToSaveProgress} · {texts.retry}
        </Button>
      )
  }
  return problem.research ? <ResearchTools problem={problem} /> : <SolvingTools climb={climb} problem={problem} />
})

const SolvingTools = observer(function SolvingTools({ climb, problem }: ToolsProps) {
  const texts = useTexts()
  const { hintQuota, asking, isHeld } = climb
  const isFree = problem.state === 'active' && !isHeld
  return (
    <div className="flex w-full gap-1">
      <ToolButton
        icon={<RotateCcw />}
        label={texts.reset}
        data-key="ladder.toolbar.reset"
        onClick={isFree ? climb.restart : undefined}
      />
      <ToolButton
        icon={asking.isRunning ? <StonesTurning className="text-[23px]" /> : <Lightbulb />}
        label={texts.hint}
        main
        badge={hintQuota?.mode === 'LIMITED' ? (hintQuota.remaining ?? 0) : undefined}
        data-key="ladder.toolbar.hint"
        onClick={climb.canHint ? climb.askHint : undefined}
      />
      <ToolButton
        icon={<GitBranch />}
        label={texts.tryMoves}
        data-key="ladder.toolbar.research"
        onClick={isFree ? problem.toggleResearch : undefined}
      />
    </div>
  )
})

/** While moves are only tried. */
const ResearchTools = observer(function ResearchTools({ problem }: { problem: LadderProblem }) {
  const texts = useTexts()
  const hasMoves = Boolean(problem.research?.moves.length)
  return (
    <div className="flex w-full gap-1">
      <ToolButton
        icon={<Undo2 />}
        label={texts.undoMove}
        data-key="ladder.research.undo"
        onClick={hasMoves ? problem.undoResearch : undefined}
      />
      <ToolButton
        icon={<ChevronFirst />}
        label={texts.resetVariation}
        data-key="ladder.research.reset"
        onClick={hasMoves ? problem.resetResearch : undefined}
      />
      <ToolButton
        icon={<GitBranchMinus />}
        label={texts.endTryPlay}
        main
        data-key="ladder.research.exit"
        onClick={problem.toggleResearch}
      />
    </div>
  )
})

const Actions = observer(function Actions({ climb, takeDown }: { climb: GroupClimb; takeDown: TakeDown }) {
  const texts = useTexts()
  const completions = useService(ladderCompletionsProvider)
  const [isOpen, setOpen] = useState(false)
  const { slot, preferences } = climb
  return (
    <>
      {takeDown.pending ? (
        <IconButton
          label={texts.retry}
          data-key="ladder.problem.offline.retry"
          disabled={takeDown.sending.isRunning}
          onClick={takeDown.send}
        >
          <Ban className="text-red" />
        </IconButton>
      ) : (
        takeDown.isAllowed &&
        slot && (
          <IconButton
            label={texts.takeOfflineNow}
            data-key="ladder.problem.offline"
            disabled={climb.isHeld}
            onClick={takeDown.open}
          >
            <Ban />
          </IconButton>
        )
      )}
      {completions.waiting.length > 0 &&
        (completions.hasFailed ? (
          <IconButton
            label={texts.failedToSaveProgress}
            data-key="ladder.progressSync.retry"
            onClick={completions.retry}
          >
            <CloudOff className="text-red" />
          </IconButton>
        ) : (
          <span role="status" aria-label={texts.savingProgress} data-key="ladder.progressSync.pending" className="px-3">
            <StonesTurning className="text-[20px]" />
          </span>
        ))}
      <IconButton
        label={texts.nextProblemSettings}
        data-key="ladder.advance.settings"
        disabled={!climb.group || climb.isHeld}
        onClick={() => setOpen(true)}
      >
        <Settings2 />
      </IconButton>
      {slot && <ProblemMenu problem={slot.problem} source="LADDER" />}
      <Sheet open={isOpen} onClose={() => setOpen(false)} title={texts.nextProblemSettings}>
        <RadioRows
          label={texts.nextProblemSettings}
          value={preferences.advanceMode}
          onValueChange={(mode) => {
            setOpen(false)
            void climb.setAdvanceMode(mode)
          }}
          onKeep={() => setOpen(false)}
          choices={[
            {
              value: 'autoCountdown',
              label: texts.continueAfterACountdown,
              subtitle: texts.waitXSecondsForAnimationsTo(preferences.countdownSeconds),
              key: 'ladder.advance.autoCountdown',
            },
            {
              value: 'confirm',
              label: texts.confirmBeforeContinuing,
              subtitle: texts.stayOnTheSolvedBoardUntil,
              key: 'ladder.advance.confirm',
            },
          ]}
        />
      </Sheet>
      <TakeDownSheet climb={climb} takeDown={takeDown} />
    </>
  )
})

export default LadderGroupPage
