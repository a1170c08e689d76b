import { Star } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { IconButton } from '#ui/kit/button.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { useFavourite } from './favourite.ts'

/** The star of one problem. */
export const FavouriteButton = observer(function FavouriteButton({
  problemId,
  'data-key': key = 'problem.favorite',
}: {
  problemId: string
  'data-key'?: string
}) {
  const texts = useTexts()
  const { isPossible, isOn, isBusy, hasFailed, toggle } = useFavourite(problemId)
  if (!isPossible) return null
  return (
    <IconButton
      label={hasFailed ? texts.retry : isOn ? texts.removeFavorite : texts.favorite}
      aria-pressed={isOn}
      disabled={isBusy}
      data-key={key}
      onClick={toggle}
    >
      {isBusy ? (
        <StonesTurning className="text-[20px]" />
      ) : (
        <Star className={isOn ? 'fill-amber text-amber' : undefined} />
      )}
    </IconButton>
  )
})
