import { ChevronFirst, ChevronLast, ChevronLeft, ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTexts } from '#ui/texts.ts'
import { IconButton } from '../button.tsx'
import { RepeatButton } from '../repeat-button.tsx'

interface MoveStepsProps {
  /** So many moves are on the board, of so many. */
  readonly at: number
  readonly last: number
  /** How far one can go back: a line that is played out keeps its first move. */
  readonly first?: number
  readonly onGo: (to: number) => void
  /** Whole games have ways to their start and end. */
  readonly isGame?: boolean
  /** Names the buttons: "training.line" has "training.line_back" and "training.line_next". */
  readonly name: string
  /** In place of "3 / 12". */
  readonly children?: ReactNode
}

/** Goes through a game or a line, move by move. */
export function MoveSteps({ at, last, first = 0, onGo, isGame = false, name, children }: MoveStepsProps) {
  const texts = useTexts()
  const isAtStart = at <= first
  const isAtEnd = at >= last
  return (
    <div className="flex min-w-0 flex-1 items-center justify-center gap-2">
      {isGame && (
        <IconButton label={texts.goToTheStartingPosition} disabled={isAtStart} onClick={() => onGo(first)}>
          <ChevronFirst />
        </IconButton>
      )}
      <RepeatButton
        kind="raised"
        label={texts.previousMove}
        disabled={isAtStart}
        data-key={`${name}_back`}
        onStep={() => onGo(at - 1)}
      >
        <ChevronLeft />
      </RepeatButton>
      {children ?? (
        <b role="status" data-key={`${name}_position`} className="min-w-20 text-center tabular-nums">
          {at} / {last}
        </b>
      )}
      <RepeatButton
        kind="raised"
        label={texts.nextMove}
        disabled={isAtEnd}
        data-key={`${name}_next`}
        onStep={() => onGo(at + 1)}
      >
        <ChevronRight />
      </RepeatButton>
      {isGame && (
        <IconButton label={texts.goToTheFinalPosition} disabled={isAtEnd} onClick={() => onGo(last)}>
          <ChevronLast />
        </IconButton>
      )}
    </div>
  )
}
