import { ChevronDown, ChevronUp, NotebookText } from 'lucide-react'
import { useId, useState } from 'react'
import { clamp } from '#core/clamp.ts'
import { type GamePhase, gamePhaseLimits } from '#core/engine/review-formulas.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { AppCard } from '#ui/kit/card.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { type MoveQuality, MoveQualityBadge } from '#ui/kit/game/move-quality.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { rankTexts } from '../rank-texts.ts'
import type { ColourReviewSummary, Find, GameReviewSummary } from '../summary.ts'

const findsOf =
  (wanted: Find['quality']) =>
  ({ finds }: ColourReviewSummary) =>
    finds.filter(({ quality }) => quality === wanted).length

/** What tells how somebody played, and where its number stands. */
const tellingGrades: readonly (readonly [MoveQuality, (side: ColourReviewSummary) => number])[] = [
  ['divine', findsOf('divine')],
  ['brilliant', findsOf('brilliant')],
  ['inaccuracy', ({ counts }) => counts.dubious],
  ['mistake', ({ counts }) => counts.mistake],
  ['blunder', ({ counts }) => counts.blunder],
]
const sides = ['black', 'white'] as const

interface ReportCardProps {
  readonly summary: GameReviewSummary
  readonly boardSize: number
  readonly names: Readonly<Partial<Record<StoneColor, string>>>
  readonly onFatalMove?: (moveNumber: number) => void
}

/** Both players' game in figures. */
export function ReportCard({ summary, boardSize, names, onFatalMove }: ReportCardProps) {
  const texts = useTexts()
  const details = useId()
  const [expanded, setExpanded] = useState(true)
  const { decidingMove: fatalMoveNumber } = summary
  // A look at some positions finds mistakes, but doesn't tell how well each move was played.
  const hasAccuracy = sides.some((color) => summary[color].accuracy !== undefined)
  const limits = gamePhaseLimits(boardSize)
  const phases: readonly (readonly [GamePhase, string])[] = [
    ['opening', texts.openingMoves1X(`${limits.opening}`)],
    ['middleGame', texts.middleGameXX(limits.opening + 1, `${limits.middleGame}`)],
    ['endgame', texts.endgameX(limits.middleGame + 1)],
  ]
  return (
    <AppCard data-key="review_overview" className="[--edge:rgb(from_var(--amber)_r_g_b/0.35)]">
      <button
        type="button"
        aria-expanded={expanded}
        aria-controls={details}
        data-key="review_overview.toggle"
        className="quiet flex min-h-12 w-full items-center gap-2 px-4 text-start"
        onClick={() => setExpanded(!expanded)}
      >
        <NotebookText aria-hidden className="size-5 flex-none text-amber" />
        <b className="line-clamp-2 flex-1 font-semibold">{texts.reviewOverviewPerformance}</b>
        {expanded ? <ChevronUp aria-hidden className="size-5" /> : <ChevronDown aria-hidden className="size-5" />}
      </button>
      <div className="flex flex-col gap-4 px-4 pb-4">
        <div className="grid grid-cols-2 divide-x divide-line">
          {sides.map((color) => (
            <Side key={color} color={color} stats={summary[color]} name={names[color]} />
          ))}
        </div>
        <p className="-mt-3 text-center text-xs text-muted">{texts.accuracy}</p>
        {fatalMoveNumber !== undefined && (
          <button
            type="button"
            data-key="review_overview.fatal_move"
            disabled={!onFatalMove}
            className="quiet min-h-11 rounded-md font-semibold text-red"
            onClick={() => onFatalMove?.(fatalMoveNumber)}
          >
            {texts.losingMove(fatalMoveNumber)}
          </button>
        )}
        {expanded && (
          <div id={details} className="flex flex-col gap-4">
            {hasAccuracy && (
              <section className="flex flex-col gap-3 border-line border-t pt-4">
                <h3 className="text-sm font-semibold">{texts.accuracyByPhase}</h3>
                {phases.map(([phase, label]) => (
                  <Phase
                    key={phase}
                    label={label}
                    black={summary.black.byPhase[phase]}
                    white={summary.white.byPhase[phase]}
                  />
                ))}
              </section>
            )}
            <section className="flex flex-col gap-2 border-line border-t pt-4">
              <h3 className="text-sm font-semibold">{texts.moveQualityDistribution}</h3>
              {tellingGrades.map(([grade, countOf]) => (
                <div key={grade} className="flex items-center text-sm">
                  <Count value={countOf(summary.black)} />
                  <span className="flex flex-1 items-center justify-center gap-1 text-xs">
                    <MoveQualityBadge compact quality={grade} />
                    <span aria-hidden>{texts[grade]}</span>
                  </span>
                  <Count value={countOf(summary.white)} end />
                </div>
              ))}
            </section>
          </div>
        )}
      </div>
    </AppCard>
  )
}

function Side({ color, stats, name }: { color: StoneColor; stats: ColourReviewSummary; name: string | undefined }) {
  const texts = useTexts()
  const { accuracy, rank } = stats
  return (
    <div className="flex min-w-0 flex-col items-center px-3 text-center">
      <span className="flex max-w-full items-center gap-1.5 text-sm font-semibold">
        <Stone black={color === 'black'} className="text-[12px]" />
        <span className="truncate">{name ?? texts[color]}</span>
      </span>
      {accuracy === undefined ? (
        <span className="font-display text-xl font-semibold text-muted">—</span>
      ) : (
        <>
          <b className="font-display text-xl font-semibold text-amber">{accuracy.toFixed(1)}%</b>
          {rank && (
            <span className="line-clamp-2 text-balance text-xs font-medium text-muted">
              {texts.strengthEstX(texts[rankTexts[rank]])}
            </span>
          )}
        </>
      )}
    </div>
  )
}

const shareText = (value: number | undefined) => (value === undefined ? '—' : `${value.toFixed(0)}%`)

function Phase({ label, black, white }: { label: string; black: number | undefined; white: number | undefined }) {
  const texts = useTexts()
  const missing = (value: number | undefined) => (value === undefined ? texts.noAnalysisAvailable : undefined)
  const value = 'w-[38px] flex-none whitespace-nowrap text-sm font-semibold tabular-nums'
  return (
    <div className="flex items-end gap-2">
      <span className={value} title={missing(black)}>
        {shareText(black)}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1 text-center">
        <span className="text-xs text-muted">{label}</span>
        <span aria-hidden className="mb-1.5 block h-[5px] overflow-hidden rounded-full bg-surface-high">
          <span
            className="block h-full rounded-full bg-amber"
            style={{ width: `${100 * (black === undefined ? 0.5 : clamp(black / 100))}%` }}
          />
        </span>
      </div>
      <span className={classNames(value, 'text-end')} title={missing(white)}>
        {shareText(white)}
      </span>
    </div>
  )
}

const Count = ({ value = 0, end = false }: { value?: number | undefined; end?: boolean }) => (
  <span className={classNames('w-8 flex-none tabular-nums', end && 'text-end', value ? 'font-semibold' : 'text-muted')}>
    {value}
  </span>
)
