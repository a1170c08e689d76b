import { ChevronDown } from 'lucide-react'
import { useId, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { ChoiceChips } from '#ui/kit/fields/choice.tsx'
import { SmallBoard } from '#ui/kit/game/small-board.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import { rankLabel, ranks, recommendedBoardSize, recommendedBoardText } from './rank.ts'

export interface RankPickerProps {
  readonly value: string | undefined
  readonly onValueChange: (rank: string) => void
  readonly disabled?: boolean
  readonly 'data-key'?: string
}

const groups = ([9, 13, 19] as const).map((boardSize) => ({
  boardSize,
  ranks: ranks.filter((rank) => recommendedBoardSize(rank) === boardSize),
}))

/** A field that opens all ranks, weakest first, by the board they play on. */
export function RankPicker({ value, onValueChange, disabled, 'data-key': dataKey }: RankPickerProps) {
  const texts = useTexts()
  const id = useId()
  const [open, setOpen] = useState(false)
  const choose = (rank: string) => {
    onValueChange(rank)
    setOpen(false)
  }
  return (
    <div className="flex flex-col gap-1.5">
      <span id={id} className="text-sm font-semibold">
        {texts.rank}
      </span>
      <button
        type="button"
        data-key={dataKey}
        aria-labelledby={`${id} ${id}-value`}
        aria-haspopup="dialog"
        disabled={disabled}
        className="text-field min-h-12 gap-2 px-3.5 text-start disabled:opacity-45"
        onClick={() => setOpen(true)}
      >
        <span id={`${id}-value`} className={classNames('flex-1', value ? 'font-semibold' : 'text-muted')}>
          {value ? rankLabel(texts, value) : texts.chooseARankFirst}
        </span>
        <ChevronDown aria-hidden className="size-5 text-muted" />
      </button>
      <Sheet open={open} onClose={() => setOpen(false)} title={texts.rank}>
        <div className="flex flex-col gap-6 px-4">
          {groups.map((group) => (
            <section key={group.boardSize} className="flex flex-col gap-3">
              <h3 className="flex items-center gap-3 text-sm font-semibold text-muted">
                <SmallBoard lines={group.boardSize} className="w-9" />
                {recommendedBoardText(texts, group.ranks[0]!)}
              </h3>
              <ChoiceChips
                label={recommendedBoardText(texts, group.ranks[0]!)}
                choices={group.ranks.map((rank) => ({ value: rank, label: rankLabel(texts, rank) }))}
                value={value}
                onValueChange={choose}
                onKeep={() => setOpen(false)}
                className="grid grid-cols-4 [&>label]:justify-center [&>label]:px-1"
              />
            </section>
          ))}
        </div>
      </Sheet>
    </div>
  )
}
