import { Check } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ReviewedGame } from '../reviewed-game.ts'

interface MovePickerProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly game: ReviewedGame
  readonly at: number
  readonly onPick: (moveNumber: number) => void
}

/** Every move of the game, to go straight to one. */
export function MovePicker({ open, onClose, ...props }: MovePickerProps) {
  const texts = useTexts()
  return (
    <Sheet open={open} onClose={onClose} title={texts.browseMoves} data-key="review.move_picker">
      <Moves {...props} />
    </Sheet>
  )
}

function Moves({ game: { record }, at, onPick }: Omit<MovePickerProps, 'open' | 'onClose'>) {
  const texts = useTexts()
  const current = useRef<HTMLDivElement>(null)
  useEffect(() => current.current?.scrollIntoView({ block: 'center' }), [])
  const titles = record.moves.map(({ color, point }, index) =>
    texts.moveWithDetails(
      index + 1,
      texts[color],
      point ? formatPointLabel(record.size, point.column, point.row) : texts.passMove,
    ),
  )
  return (
    <div className="pb-4">
      {[texts.replayStart, ...titles].map((title, number) => (
        <div key={title} ref={number === at ? current : undefined} className="[content-visibility:auto]">
          <ListRow
            title={title}
            aria-current={number === at}
            data-key={`review.move_picker.${number}`}
            end={number === at && <Check aria-hidden className="size-5 text-primary" />}
            onClick={() => onPick(number)}
          />
        </div>
      ))}
    </div>
  )
}
