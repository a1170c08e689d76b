import {
  ChevronFirst,
  Ellipsis,
  Flag,
  GitBranch,
  GitBranchMinus,
  Lightbulb,
  RotateCcw,
  RotateCw,
  SkipForward,
  Star,
  Undo2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useId, useState } from 'react'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { Switch, SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ToolButton } from '#ui/kit/game/practice-stage.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { AiSolveButton } from '../ai-solve/ai-solve-button.tsx'
import { SolutionControls } from '../board/solution-controls.tsx'
import { useFavourite } from '../favourites/favourite.ts'
import type { ProblemPlayer } from '../player/problem-player.ts'
import type { PracticeSession } from './practice-session.ts'

interface Tools {
  readonly session: PracticeSession
  readonly player: ProblemPlayer
}

const confirmKeys = { cancel: 'problems.move.cancel', play: 'problems.move.confirm' }

/** What lies under the board: the tools, or the steps of the solution, or the free moves. */
export const PracticeTools = observer(function PracticeTools({ session, player }: Tools) {
  const { replay, tryPlay, problem } = player
  if (replay && !tryPlay) {
    return <SolutionControls replay={replay} onStep={replay.goTo} onTry={player.explore} onEnd={player.leaveSolution} />
  }
  return (
    <ActionBar docked className="flex-col gap-1 px-2">
      <PlacementConfirmationBar placement={session.placement} boardSize={problem.boardSize} keys={confirmKeys}>
        {tryPlay ? <FreeMoves session={session} player={player} /> : <Toolbar session={session} player={player} />}
      </PlacementConfirmationBar>
    </ActionBar>
  )
})

const FreeMoves = observer(function FreeMoves({ session, player }: Tools) {
  const texts = useTexts()
  const hasMoves = Boolean(player.tryPlay?.moves.length)
  return (
    <div className="flex w-full gap-1">
      <AiSolveButton player={player} data-key="problems.toolbar.aiSolve" />
      <ToolButton
        icon={<Undo2 />}
        label={texts.undoMove}
        data-key="problems.research.undo"
        onClick={hasMoves ? player.undoTryMove : undefined}
      />
      <ToolButton
        icon={<ChevronFirst />}
        label={texts.resetVariation}
        data-key="problems.research.reset"
        onClick={hasMoves ? player.resetTryPlay : undefined}
      />
      <ToolButton
        icon={player.isAfterMistake ? <RotateCcw /> : <GitBranchMinus />}
        label={player.isAfterMistake ? texts.tryAgain : texts.endTryPlay}
        main
        data-key="problems.research.exit"
        onClick={player.endTryPlay}
      />
      <NextButton session={session} />
    </div>
  )
})

/** To the next problem, or on from the last one. */
const NextButton = observer(function NextButton({ session }: { session: PracticeSession }) {
  const texts = useTexts()
  const navigation = useNavigation()
  if (session.isOver) {
    return (
      <ToolButton
        icon={<Flag />}
        label={texts.finish}
        main
        data-key="problems.toolbar.finish"
        onClick={session.count > 1 ? session.end : () => navigation.back('/problems')}
      />
    )
  }
  if (!session.hasNext) return null
  return (
    <ToolButton
      icon={<SkipForward />}
      label={texts.next}
      main={session.player?.state === 'solved'}
      data-key="problems.toolbar.next"
      onClick={session.advancing.isRunning ? undefined : session.next}
    />
  )
})

const Toolbar = observer(function Toolbar({ session, player }: Tools) {
  const texts = useTexts()
  const [isOpen, setOpen] = useState(false)
  const autoNext = useId()
  const isResting = session.advancing.isRunning
  return (
    <>
      <div className="flex w-full gap-1">
        <ToolButton
          icon={<Lightbulb />}
          label={texts.hint}
          main
          data-key="problems.toolbar.hint"
          onClick={player.canHint && !isResting ? session.showHint : undefined}
        />
        <AiSolveButton player={player} data-key="problems.toolbar.aiSolve" />
        <ToolButton
          icon={<RotateCcw />}
          label={texts.reset}
          data-key="problems.toolbar.reset"
          onClick={isResting ? undefined : session.restart}
        />
        <ToolButton
          icon={<GitBranch />}
          label={texts.tryMoves}
          data-key="problems.toolbar.research"
          onClick={player.isBusy || isResting ? undefined : player.explore}
        />
        <NextButton session={session} />
        <ToolButton
          icon={<Ellipsis />}
          label={texts.more}
          data-key="problems.toolbar.more"
          onClick={isResting ? undefined : () => setOpen(true)}
        />
      </div>
      <div className="flex w-full items-center justify-between gap-3 border-t border-line px-3 pt-2 text-sm">
        <label htmlFor={autoNext}>{texts.autoNext}</label>
        <Switch
          id={autoNext}
          checked={session.autoNext}
          onCheckedChange={session.setAutoNext}
          disabled={isResting}
          data-key="problems.toolbar.autoNext"
        />
      </div>
      <SolvingSettings session={session} player={player} open={isOpen} onClose={() => setOpen(false)} />
    </>
  )
})

/** The rarer things: favourites, the way the board lies, confirmed moves. */
const SolvingSettings = observer(function SolvingSettings({
  session,
  player,
  open,
  onClose,
}: Tools & { open: boolean; onClose: () => void }) {
  const texts = useTexts()
  const favourite = useFavourite(player.problem.id)
  const rotate = (turns: 1 | 3) => () => {
    session.rotate(turns)
    onClose()
  }
  return (
    <Sheet open={open} onClose={onClose} title={texts.problemOptions}>
      {favourite.isPossible && (
        <ListRow
          icon={<Star />}
          title={favourite.isOn ? texts.removeFavorite : texts.favorite}
          data-key="problems.toolbar.favorite"
          disabled={favourite.isBusy}
          onClick={favourite.toggle}
        />
      )}
      <ListRow icon={<RotateCw />} title={texts.rotate} data-key="problems.toolbar.rotate" onClick={rotate(1)} />
      <ListRow
        icon={<RotateCcw />}
        title={texts.rotateLeft}
        data-key="problems.toolbar.rotateLeft"
        onClick={rotate(3)}
      />
      <SwitchRow
        title={texts.confirmBeforeMove}
        checked={session.confirmsMoves}
        onCheckedChange={session.setConfirmsMoves}
        data-key="problems.toolbar.confirmMove"
      />
    </Sheet>
  )
})
