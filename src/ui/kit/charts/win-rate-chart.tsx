import { clamp } from '#core/clamp.ts'
import './charts.css'
import { classNames } from '../class-names.ts'
import { type MoveQuality, moveQualityDot } from '../game/move-quality.tsx'
import { useScrub } from './scrub.ts'

/** How likely Black wins after a move, from 0 to 1; unknown for moves that nobody has judged. */
export interface WinRatePoint {
  readonly move: number
  readonly winRate?: number | undefined
}

interface GameChartProps {
  readonly label: string
  readonly points: readonly WinRatePoint[]
  /** The position after the last move. */
  readonly last: number
  readonly current?: number | undefined
  /** Goes to a move while the finger is on the chart; `onSeek` only once it has left. */
  readonly onMove?: (move: number) => void
  readonly onSeek?: (move: number) => void
  /** Gives it its height, as "h-40". */
  readonly className?: string
}

export interface WinRateChartProps extends GameChartProps {
  readonly marked?: ReadonlySet<number>
  /** Those of the marked moves that cost the most. */
  readonly blunders?: ReadonlySet<number>
}

const nothing: ReadonlySet<number> = new Set()

/** Who was winning when: Black above the middle line, White below. */
export function WinRateChart(props: WinRateChartProps) {
  const { points, last, current, marked = nothing, blunders = nothing, className } = props
  const scrub = useScrub(props)
  const rates = new Map(points.map(({ move, winRate }) => [move, winRate]))
  const cursorRate = current === undefined ? undefined : rates.get(current)
  return (
    <div className={classNames('game-chart', className)} {...scrub}>
      <svg aria-hidden>
        <line x1="0" x2="100%" y1="50%" y2="50%" className="midline" />
        <Curve points={points} last={last} />
        {[...marked].map((move) => (
          <Dot
            key={move}
            move={move}
            last={last}
            rate={rates.get(move) ?? 0.5}
            kind={blunders.has(move) ? 'blunder' : 'mark'}
          />
        ))}
        {current !== undefined && (
          <line x1={across(current, last)} x2={across(current, last)} y2="100%" className="cursor" />
        )}
        {current !== undefined && cursorRate !== undefined && (
          <Dot move={current} last={last} rate={cursorRate} kind="here" />
        )}
      </svg>
    </div>
  )
}

function Dot({
  move,
  last,
  rate,
  kind,
}: {
  move: number
  last: number
  rate: number
  kind: 'blunder' | 'mark' | 'here'
}) {
  const place = { cx: across(move, last), cy: down(rate) }
  const isBlunder = kind === 'blunder'
  return (
    <g className={kind}>
      <circle {...place} r={isBlunder ? 7 : 5.5} className="halo" />
      <circle {...place} r={isBlunder ? 4 : 3.5} />
      <circle {...place} r="1.5" className="eye" />
    </g>
  )
}

/** The runs of known rates, each a line of its own. */
function Curve({ points, last }: Pick<GameChartProps, 'points' | 'last'>) {
  let path = ''
  let isBegun = false
  for (const { move, winRate } of points) {
    const isKnown = winRate !== undefined && move >= 0 && move <= last
    if (isKnown) path += `${isBegun ? 'L' : 'M'}${move} ${1 - clamp(winRate)}`
    isBegun = isKnown
  }
  return (
    <svg viewBox={`0 0 ${Math.max(last, 1)} 1`} preserveAspectRatio="none" overflow="visible" aria-hidden>
      <path d={path} className="curve" vectorEffect="non-scaling-stroke" />
    </svg>
  )
}

export interface WinRateStripProps extends GameChartProps {
  readonly marks?: readonly { readonly move: number; readonly quality?: MoveQuality | undefined }[]
}

/** The same on a strip of 36 pixels, to be moved along by finger. */
export function WinRateStrip(props: WinRateStripProps) {
  const { points, last, current = 0, marks = [], className } = props
  const scrub = useScrub({ ...props, clicks: true })
  const known = points.filter(({ move, winRate }) => winRate !== undefined && move >= 0 && move <= last)
  const rates = new Map(known.map(({ move, winRate }) => [move, winRate!]))
  const line = known.map(({ move, winRate }) => `${move} ${1 - clamp(winRate!)}`).join('L')
  return (
    <div className={classNames('game-chart game-strip', className)} {...scrub}>
      <svg aria-hidden>
        <line x1="0" x2="100%" y1="50%" y2="50%" className="midline" />
        {last > 0 && known.length > 1 && (
          <svg viewBox={`0 0 ${last} 1`} preserveAspectRatio="none" aria-hidden>
            <path d={`M${known[0]!.move} 1L${line}L${known.at(-1)!.move} 1Z`} className="area" />
            <path d={`M${line}`} className="curve" vectorEffect="non-scaling-stroke" />
          </svg>
        )}
        {marks.map(({ move, quality }) => {
          const rate = rates.get(move)
          if (rate === undefined) return null
          const { color, dotRadius } = moveQualityDot(quality)
          return (
            <circle key={move} cx={across(move, last)} cy={down(rate)} r={dotRadius + 0.5} fill={color} stroke="#fff" />
          )
        })}
        {last > 0 && (
          <g className="stop">
            <line x1={across(current, last)} x2={across(current, last)} y2="100%" />
            <circle cx={across(current, last)} cy="3.5" r="3" />
          </g>
        )}
      </svg>
    </div>
  )
}

const across = (move: number, last: number) => `${last > 0 ? clamp(move / last) * 100 : 0}%`
const down = (rate: number) => `${(1 - clamp(rate)) * 100}%`
