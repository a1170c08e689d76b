import { MistakeBoard } from '#features/review/mistake-board.tsx'
import { useTexts } from '#ui/texts.ts'
import type { PinnedMistake } from '../data/pins.ts'

/** The mistakes that the player wants to think of while playing. */
export function PinnedMistakes({ pins }: { pins: readonly PinnedMistake[] }) {
  const texts = useTexts()
  return (
    <div className="flex flex-col gap-3 px-4 pb-4">
      {pins.map(({ key, size, stones, actual, best, number, isOnlyMove, note }) => (
        <article key={key} className="card flex items-center gap-3 p-3" data-key={`training.pin.${number}`}>
          <MistakeBoard boardSize={size} stones={stones} actual={actual} best={best} className="size-30 flex-none" />
          <div className="min-w-0">
            <h3 className="font-semibold">{texts.moveX(number)}</h3>
            <p className="text-sm text-muted">{isOnlyMove ? texts.onlyOneOrTwoMovesHeld : texts.noteMistake}</p>
            {note && <p className="pt-1 break-words">“{note}”</p>}
          </div>
        </article>
      ))}
    </div>
  )
}
