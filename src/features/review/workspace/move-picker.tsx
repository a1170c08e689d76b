import { Check } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { ListRow } from '#ui/kit/list.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import { titleOfPlay } from './records.ts'
import type { ReviewController } from './review-controller.ts'

interface MovePickerProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly review: ReviewController
}

/** Every move of the game, to go straight to one. */
export function MovePicker({ open, onClose, review }: MovePickerProps) {
  const texts = useTexts()
  return (
    <Sheet open={open} onClose={onClose} title={texts.browseMoves} data-key="review.move_picker">
      <Moves review={review} onClose={onClose} />
    </Sheet>
  )
}

const Moves = observer(function Moves({ review, onClose }: Omit<MovePickerProps, 'open'>) {
  const texts = useTexts()
  const { game, at } = review
  const current = useRef<HTMLDivElement>(null)
  useEffect(() => {
    current.current?.scrollIntoView({ block: 'center' })
  }, [])
  if (!game) return null
  const { record } = game
  const titles = record.moves.map((move, index) => titleOfPlay(index + 1, move, record.size, texts))
  return (
    <div className="pb-4">
      {[texts.replayStart, ...titles].map((title, number) => (
        <div
          key={title}
          ref={number === at ? current : undefined}
          // A row that nobody has seen counts as high as the others, or there would be nowhere to scroll to.
          className="[contain-intrinsic-height:auto_3.5rem] [content-visibility:auto]"
        >
          <ListRow
            title={title}
            aria-current={number === at}
            data-key={`review.move_picker.${number}`}
            end={number === at && <Check aria-hidden className="size-5 text-primary" />}
            onClick={() => {
              onClose()
              review.go(number)
            }}
          />
        </div>
      ))}
    </div>
  )
})
