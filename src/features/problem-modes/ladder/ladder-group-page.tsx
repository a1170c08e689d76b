import { ArrowRight, Ban, CloudOff, GitBranch, Lightbulb, RotateCcw, Settings2, Timer } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import type { ProblemPlayer } from '#features/problems/player/problem-player.ts'
import { ProblemStage } from '#features/problems/player/problem-stage.tsx'
import { newPuzzleCoach, usePuzzleCoach } from '#features/problems/player/puzzle-coach.ts'
import { tryPlayTools } from '#features/problems/player/try-play-tools.tsx'
import { wrongProblemsProvider } from '#features/problems/player/wrong-problem.ts'
import { ProblemMenu } from '#features/problems/report-sheet.tsx'
import { startAll, useController } from '#ui/controller.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { RadioRows } from '#ui/kit/fields/choice.tsx'
import { ToolRow, type Tools } from '#ui/kit/game/tool-row.tsx'
import { EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { ladderCompletionsProvider } from './completions.ts'
import { GroupClimb } from './group/group-climb.ts'
import { GroupPassed } from './group/group-passed.tsx'
import { ProblemDots } from './group/problem-dots.tsx'
import { TakeDown } from './group/take-down.ts'
import { TakeDownSheet } from './group/take-down-sheet.tsx'
import { ladderServiceProvider } from './ladder-service.ts'

/** The problems of one group of the ladder. */
const LadderGroupPage = observer(function LadderGroupPage({ groupNo }: { groupNo: number }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  usePuzzleCoach()
  const { climb, takeDown } = useController((get) => {
    const services = {
      ladder: get(ladderServiceProvider),
      completions: get(ladderCompletionsProvider),
      mistakes: get(wrongProblemsProvider),
      session: get(sessionControllerProvider),
      sounds: get(soundEffectsProvider),
      coach: newPuzzleCoach(get),
      tell: get(snackBarsProvider).show,
    }
    const climb = new GroupClimb(groupNo, services)
    const takeDown = new TakeDown(climb, services)
    return { climb, takeDown, start: startAll(climb, takeDown) }
  }, groupNo)
  const { player, group, loading, failure } = climb
  if (group && climb.isPassed) return <GroupPassed group={group} usedAnswer={climb.usedAnswer} />
  const top = (
    <AppBar title={texts.groupX(groupNo)} back="/ladder" actions={<Actions climb={climb} takeDown={takeDown} />} />
  )
  if (player && !failure) return <Solving climb={climb} player={player} top={top} />
  return (
    <PageBackground className="flex h-full flex-col">
      {top}
      {!failure || loading.isRunning ? (
        <LoadingState />
      ) : climb.isLocked ? (
        <EmptyState
          feeling="puzzled"
          title={say(failure)}
          action={
            <Button data-key="ladder.backToMap" onClick={() => navigation.back('/ladder')}>
              {texts.backToPuzzleClimb}
            </Button>
          }
        />
      ) : (
        <ErrorState text={say(failure)} onRetry={climb.load} />
      )}
    </PageBackground>
  )
})

interface SolvingProps {
  readonly climb: GroupClimb
  readonly player: ProblemPlayer
}

const Solving = observer(function Solving({ climb, player, top }: SolvingProps & { top: ReactNode }) {
  return (
    <ProblemStage
      player={player}
      name="ladder.problem"
      top={top}
      stripKey={`ladder.to_play.${player.player}`}
      aboveStrip={<ProblemDots climb={climb} />}
      strip={<Clock player={player} />}
      keepStarPoint
      coachKey="ladder.coach"
      bottom={
        <ActionBar docked className="px-3">
          <Ways climb={climb} player={player} />
        </ActionBar>
      }
    />
  )
})

const Clock = observer(function Clock({ player }: { player: ProblemPlayer }) {
  const texts = useTexts()
  const { seconds } = player.clock
  const clock = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  return (
    <span
      data-key="ladder.problem.countdown"
      title={texts.timeRemainingX(clock)}
      className={`-my-1 -mr-2.5 flex items-center gap-1 rounded-full px-2 py-1 tabular-nums ${
        seconds <= 10 ? 'bg-red-soft font-semibold text-on-red-soft' : 'text-muted'
      }`}
    >
      <Timer aria-hidden className="size-4" />
      {clock}
    </span>
  )
})

/** The one thing to do now, or the tools for finding the answer. */
const Ways = observer(function Ways({ climb, player }: SolvingProps) {
  const texts = useTexts()
  if (player.state === 'mistaken') {
    return (
      <Button wide icon={<RotateCcw />} data-key="ladder.confirmWrong" onClick={player.tryAgain}>
        {texts.confirmAndRetry}
      </Button>
    )
  }
  if (player.state === 'broken') {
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
          {climb.toNext.isRunning ? texts.nextX(climb.toNext.seconds) : texts.nextProblem}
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
  if (player.tryPlay) return <ToolRow tools={tryPlayTools(texts, player, 'ladder.research')} />
  const { hintQuota, asking, isFree } = climb
  const tools: Tools = [
    {
      key: 'ladder.toolbar.reset',
      icon: <RotateCcw />,
      label: texts.reset,
      run: isFree ? climb.restart : undefined,
    },
    {
      key: 'ladder.toolbar.hint',
      icon: asking.isRunning ? <StonesTurning className="text-[23px]" /> : <Lightbulb />,
      label: texts.hint,
      main: true,
      badge: hintQuota?.mode === 'LIMITED' ? (hintQuota.remaining ?? 0) : undefined,
      run: climb.canHint ? climb.askHint : undefined,
    },
    {
      key: 'ladder.toolbar.research',
      icon: <GitBranch />,
      label: texts.tryMoves,
      run: isFree ? player.explore : undefined,
    },
  ]
  return <ToolRow tools={tools} />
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
          {takeDown.sending.isRunning ? <StonesTurning className="text-[20px]" /> : <Ban className="text-red" />}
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
      {slot && <ProblemMenu problem={slot.problem} source="LADDER" onReport={climb.openReport} />}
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
