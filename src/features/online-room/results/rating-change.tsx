import { clamp } from '#core/clamp.ts'
import './results.css'
import { TrendingDown, TrendingUp } from 'lucide-react'
import type { CSSProperties } from 'react'
import { rankLabel } from '#features/ranks/rank.ts'
import { Button } from '#ui/kit/button.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import type { RatingSettlement } from '../session/game-session.ts'
import { formatRatingDelta } from './outcome.ts'

const share = (points: number | undefined) => clamp((points ?? 0) / 100)

/** What the game has done to the player's rating, in as much detail as the server tells. */
export function RatingChangePanel({ settlement }: { settlement: RatingSettlement }) {
  const texts = useTexts()
  const { delta, goRankAfter, rankPointsAfter } = settlement
  if (rankPointsAfter === undefined) {
    const Trend = delta < 0 ? TrendingDown : TrendingUp
    const rank = goRankAfter && rankLabel(texts, goRankAfter)
    return (
      <p className="flex items-center justify-center gap-1.5 tabular-nums">
        <Trend aria-hidden className="size-5" />
        {[texts.thisGameX(formatRatingDelta(delta)), rank].filter(Boolean).join(' · ')}
      </p>
    )
  }
  return <RatingCard settlement={settlement} />
}

/** The bar moves from before to after. */
function RatingCard({ settlement }: { settlement: RatingSettlement }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const { delta, goRankAfter, rankPointsBefore, rankPointsAfter, rankChange } = settlement
  const from = { UP: 0, DOWN: 1 }[rankChange ?? ''] ?? share(rankPointsBefore)
  return (
    <div data-key="game_result.rating" className="flex flex-col gap-2 rounded-lg bg-surface-mid p-4">
      <div className="flex items-baseline justify-between gap-3">
        <span className="font-display text-xl font-semibold">{rankLabel(texts, goRankAfter)}</span>
        <span className={`text-lg font-semibold tabular-nums ${delta < 0 ? 'text-muted' : 'text-green'}`}>
          {formatRatingDelta(delta)}
        </span>
      </div>
      <div
        className="rating-bar"
        style={{ '--from': from, '--to': share(rankPointsAfter) } as CSSProperties}
        aria-hidden
      />
      <p className="text-sm text-muted tabular-nums">
        {texts.beforeXAfterX((rankPointsBefore ?? 0).toFixed(2), (rankPointsAfter ?? 0).toFixed(2))}
      </p>
      {(rankChange === 'UP' || rankChange === 'DOWN') && (
        <p
          data-key="game_result.rank_change"
          className={rankChange === 'UP' ? 'font-semibold text-green' : 'text-muted'}
        >
          {rankChange === 'UP'
            ? texts.upToX(rankLabel(texts, goRankAfter))
            : texts.downToX(rankLabel(texts, goRankAfter))}
        </p>
      )}
      <Button
        kind="quiet"
        size="small"
        className="-me-3 -mt-4 -mb-3.5 self-end"
        data-key="game_result.rating_history"
        onClick={() => navigation.push('/rating')}
      >
        {texts.ratingHistory}
      </Button>
    </div>
  )
}
