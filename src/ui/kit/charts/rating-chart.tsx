import { clamp } from '#core/clamp.ts'
import './charts.css'
import { classNames } from '../class-names.ts'

export interface RatingPoint {
  readonly rating: number
  /** Whether a game led here; otherwise the rank was set. */
  readonly byGame: boolean
}

/** How a rating went, on a scale of ranks. It needs two points to say anything. */
export function RatingChart({
  points,
  label,
  className,
  'data-key': dataKey,
}: {
  points: readonly RatingPoint[]
  label: string
  className?: string
  'data-key'?: string
}) {
  if (points.length < 2) return null
  const { low, high, levels } = ratingScale(points.map(({ rating }) => rating))
  const down = (rating: number) => ((high - rating) / (high - low)) * 100
  const across = (index: number) => (index / (points.length - 1)) * 100
  return (
    <div role="img" aria-label={label} data-key={dataKey} className={classNames('rating-chart', className)}>
      {levels.map((level) => (
        <div key={level} className="level" style={{ top: `${down(100 * level)}%` }}>
          {rankOfLevel(level)}
        </div>
      ))}
      <svg aria-hidden>
        <svg viewBox="0 0 100 100" preserveAspectRatio="none" overflow="visible" aria-hidden>
          <path
            d={`M${points.map(({ rating }, index) => `${across(index)} ${down(rating)}`).join('L')}`}
            className="curve"
            vectorEffect="non-scaling-stroke"
          />
        </svg>
        {points.map(({ rating, byGame }, index) => (
          <circle
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place in the history.
            key={index}
            cx={`${across(index)}%`}
            cy={`${down(rating)}%`}
            r={byGame ? 3 : 4}
            className={byGame ? 'game' : 'set'}
          />
        ))}
      </svg>
    </div>
  )
}

/** What the chart reaches over, with some air, and the ranks that get a line: a handful at the most. */
export function ratingScale(ratings: readonly number[]) {
  let low = Math.min(...ratings)
  let high = Math.max(...ratings)
  if (high - low < 20) {
    const middle = (low + high) / 2
    ;[low, high] = [middle - 10, middle + 10]
  }
  const air = (high - low) / 10
  low -= air
  high += air
  const [first, last] = [Math.ceil(low / 100), Math.floor(high / 100)]
  const step = Math.max(1, Math.ceil((last - first + 1) / 5))
  const levels: number[] = []
  for (let level = first; level <= last; level += step) levels.push(level)
  return { low, high, levels }
}

/** Each hundred points are a rank: 0 is 30k, 30 is 1d. */
function rankOfLevel(level: number): string {
  const rank = clamp(level, 0, 38)
  return rank > 29 ? `${rank - 29}d` : `${30 - rank}k`
}
