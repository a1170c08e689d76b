import { ChevronRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { sessionControllerProvider } from '#features/account/session.ts'
import { useAnswer } from '#ui/answer.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { HintButton } from '#ui/kit/overlay/hint.tsx'
import { PressableSurface } from '#ui/kit/pressable.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { rankLabel, ranks } from './rank.ts'
import { type MyRating, type RatingStanding, ratingServiceProvider } from './rating.ts'
import { rankTexts } from './texts.ts'

/** The signed-in player's rating; everything that follows it asks for it once. */
function useMyRating() {
  const ratings = useService(ratingServiceProvider)
  const { viewer } = useService(sessionControllerProvider)
  return useAnswer(['rating'], () => ratings.myRating(), { enabled: viewer !== undefined })
}

/** The player's rank and the way to the next one, leading on to all about it. */
export const RatingSummary = observer(function RatingSummary() {
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const { data, state } = useMyRating()
  if (!data && (state === 'failed' || !viewer?.goRank)) return null
  return (
    <CompactRatingCard
      rating={data ?? usualRating(viewer!.goRank!)}
      isWaiting={!data}
      onTap={() => navigation.push('/rating')}
      onSetRank={() => navigation.push('/onboarding/rank')}
    />
  )
})

type ShownRating = Pick<
  MyRating,
  'configured' | 'goRank' | 'rankPoints' | 'nextRank' | 'pointsToNextRank' | 'estimatedWinsToNextRank'
> & { readonly standing: Pick<RatingStanding, 'position' | 'ineligibleReason'> }

/** Takes as much room as the one that is coming. */
const usualRating = (goRank: string): ShownRating => ({
  configured: true,
  goRank,
  rankPoints: 50,
  nextRank: ranks[ranks.indexOf(goRank) + 1],
  pointsToNextRank: 50,
  estimatedWinsToNextRank: 5,
  standing: { position: undefined, ineligibleReason: undefined },
})

interface CompactRatingCardProps {
  rating: ShownRating
  /** Only the rank is known yet. */
  isWaiting: boolean
  onTap: () => void
  onSetRank: () => void
}

function CompactRatingCard({ rating, isWaiting, onTap, onSetRank }: CompactRatingCardProps) {
  const texts = useTexts()
  const { noPlaceYet } = useOwnTexts(rankTexts)
  const { goRank, nextRank, rankPoints, pointsToNextRank, estimatedWinsToNextRank, standing } = rating
  if (!rating.configured) {
    return (
      <AppCard data-key="rating.card.unset" className="flex items-center gap-3 p-4">
        <span className="flex-1">{texts.youHaventSetARankYet}</span>
        <Button kind="soft" size="small" data-key="rating.card.set_rank" onClick={onSetRank}>
          {texts.setRank}
        </Button>
      </AppCard>
    )
  }
  const way = nextRank &&
    pointsToNextRank !== undefined && [
      texts.xPtsToX(pointsToNextRank.toFixed(2), rankLabel(texts, nextRank)),
      ...(estimatedWinsToNextRank === undefined ? [] : [texts.aboutXMoreWins(estimatedWinsToNextRank)]),
    ]
  const place =
    standing.position !== undefined
      ? texts.rankPosition(`${standing.position}`)
      : standing.ineligibleReason !== 'notListed' && noPlaceYet
  const later = isWaiting && 'invisible'
  return (
    <div className="relative" aria-busy={isWaiting}>
      <PressableSurface
        data-key="rating.card.compact"
        className="card raised flex w-full flex-col gap-2 p-4"
        onTap={onTap}
      >
        <span className="flex w-full flex-wrap items-baseline gap-x-3">
          <span data-key="rating.card.rank" className="font-display text-2xl font-semibold">
            {goRank && rankLabel(texts, goRank)}
          </span>
          <span data-key="rating.card.points" className={classNames('text-sm text-muted tabular-nums', later)}>
            {rankPoints.toFixed(2)}
            {nextRank && ' / 100'}
          </span>
          {place && (
            <span data-key="rating.card.position" className={classNames('ms-auto text-sm text-muted', later)}>
              {place}
            </span>
          )}
        </span>
        <AccentProgressBar value={isWaiting ? 0 : nextRank ? rankPoints / 100 : 1} height={8} />
        <span className="flex w-full items-end text-sm text-muted">
          <span data-key="rating.card.next" className={classNames('flex-1', nextRank && 'pe-7', later)}>
            {way ? way.join(' · ') : texts.topRankReached}
          </span>
          <ChevronRight aria-hidden className="-me-1 h-5 w-4.5" />
        </span>
      </PressableSurface>
      {nextRank && !isWaiting && (
        // A button of its own: it can't lie inside the other one.
        <HintButton
          data-key="rating.card.estimate_hint"
          hint={texts.eachWinAdds911Points}
          className="absolute end-5 bottom-1.25 w-10"
        />
      )}
    </div>
  )
}
