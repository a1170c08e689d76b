import { Ellipsis, Flag, GitBranch, Lightbulb, RotateCcw, RotateCw, SkipForward, Star } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { Switch, SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { type Tool, ToolRow, type Tools } from '#ui/kit/game/tool-row.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { useAiSolveTool } from '../ai-solve/ai-solve-tool.tsx'
import { useFavourite } from '../favourites/favourite.ts'
import type { ProblemPlayer } from '../player/problem-player.ts'
import { tryPlayTools } from '../player/try-play-tools.tsx'
import { problemTexts } from '../texts.ts'
import type { PracticeSession } from './practice-session.ts'

interface PracticeToolsProps {
  readonly session: PracticeSession
  readonly player: ProblemPlayer
}

const confirmKeys = { cancel: 'problems.move.cancel', play: 'problems.move.confirm' }

/** What lies under the board: the tools, or those for free moves. */
export const PracticeTools = observer(function PracticeTools({ session, player }: PracticeToolsProps) {
  const texts = useTexts()
  const own = useOwnTexts(problemTexts)
  const navigation = useNavigation()
  const [aiSolve, question] = useAiSolveTool(player, 'problems.toolbar.aiSolve')
  const { replay, tryPlay, problem } = player
  const isResting = session.advancing.isRunning
  const toNext: Tool | undefined = session.isOver
    ? {
        key: 'problems.toolbar.finish',
        icon: <Flag />,
        label: texts.finish,
        main: true,
        run: session.count > 1 ? session.end : () => navigation.back('/problems'),
      }
    : session.hasNext
      ? {
          key: 'problems.toolbar.next',
          icon: <SkipForward />,
          label: own.toNext,
          main: player.state === 'solved',
          run: isResting ? undefined : session.next,
        }
      : undefined
  const more: Tool = {
    key: 'problems.toolbar.more',
    icon: <Ellipsis />,
    label: texts.more,
    run: isResting ? undefined : () => session.openOptions(true),
  }
  const solving: Tools = [
    {
      key: 'problems.toolbar.hint',
      icon: <Lightbulb />,
      label: texts.hint,
      main: true,
      run: player.canHint && !isResting ? session.showHint : undefined,
    },
    aiSolve,
    {
      key: 'problems.toolbar.reset',
      icon: <RotateCcw />,
      label: texts.reset,
      run: isResting ? undefined : session.restart,
    },
    {
      key: 'problems.toolbar.research',
      icon: <GitBranch />,
      label: texts.tryMoves,
      run: player.isBusy || replay || isResting ? undefined : player.explore,
    },
    toNext,
    more,
  ]
  return (
    <ActionBar docked className="flex-col gap-1 px-2">
      <PlacementConfirmationBar placement={session.placement} boardSize={problem.boardSize} keys={confirmKeys}>
        <ToolRow
          tools={tryPlay ? [aiSolve, ...tryPlayTools(texts, player, 'problems.research'), toNext, more] : solving}
        />
        <AutoNext session={session} />
      </PlacementConfirmationBar>
      <SolvingSettings session={session} player={player} />
      {question}
    </ActionBar>
  )
})

const AutoNext = observer(function AutoNext({ session }: { session: PracticeSession }) {
  const texts = useTexts()
  const id = useId()
  return (
    <div className="flex w-full items-center justify-between gap-3 border-t border-line px-3 pt-2 text-sm">
      <label htmlFor={id}>{texts.autoNext}</label>
      <Switch
        id={id}
        checked={session.autoNext}
        onCheckedChange={session.setAutoNext}
        disabled={session.advancing.isRunning}
        data-key="problems.toolbar.autoNext"
      />
    </div>
  )
})

/** The rarer things: favourites, the way the board lies, confirmed moves. */
const SolvingSettings = observer(function SolvingSettings({ session, player }: PracticeToolsProps) {
  const texts = useTexts()
  const close = () => session.openOptions(false)
  const favourite = useFavourite(player.problem.id)
  const rotate = (turns: 1 | 3) => () => {
    session.rotate(turns)
    close()
  }
  return (
    <Sheet open={session.hasOptionsOpen} onClose={close} title={texts.problemOptions}>
      {favourite.isPossible && (
        <ListRow
          icon={favourite.isBusy ? <StonesTurning className="text-[22px]" /> : <Star />}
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
        subtitle={session.placement.playsSecondTap ? undefined : texts.selectAPointThenUseThe}
        checked={session.confirmsMoves}
        onCheckedChange={session.setConfirmsMoves}
        data-key="problems.toolbar.confirmMove"
      />
    </Sheet>
  )
})
