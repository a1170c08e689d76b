import { ChevronFirst, GitBranchMinus, RotateCcw, Undo2 } from 'lucide-react'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { Tool } from '#ui/kit/game/tool-row.tsx'
import type { ProblemPlayer } from './problem-player.ts'

/** Back and out of moves that are only tried; `name` is whose board it is. */
export function tryPlayTools(
  texts: AppLocalizations,
  player: ProblemPlayer,
  name: string,
  exit = 'exit',
): readonly Tool[] {
  const hasMoves = Boolean(player.tryPlay?.moves.length)
  const { isAfterMistake } = player
  return [
    { key: `${name}.undo`, icon: <Undo2 />, label: texts.undoMove, run: hasMoves ? player.undoTryMove : undefined },
    {
      key: `${name}.reset`,
      icon: <ChevronFirst />,
      label: texts.resetVariation,
      run: hasMoves ? player.resetTryPlay : undefined,
    },
    {
      key: `${name}.${exit}`,
      icon: isAfterMistake ? <RotateCcw /> : <GitBranchMinus />,
      label: isAfterMistake ? texts.tryAgain : texts.endTryPlay,
      main: true,
      run: player.endTryPlay,
    },
  ]
}
