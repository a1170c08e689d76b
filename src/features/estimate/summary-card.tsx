import { ChartNoAxesCombined, Scale } from 'lucide-react'
import { clamp } from '#core/clamp.ts'
import type { PositionEstimate } from '#core/engine/estimate/position-estimate.ts'
import { AccentIconBadge } from '#ui/kit/accent.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Facts } from '#ui/kit/facts.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import { estimateLeadText } from './lead-text.ts'

/** Who stands better, and by how much. */
export function EstimateSummaryCard({ estimate }: { estimate: PositionEstimate }) {
  const texts = useTexts()
  const { blackWinRate, blackScore, whiteScore, deadStones } = estimate
  const blackPercent = blackWinRate === undefined ? undefined : clamp(blackWinRate * 100, 0, 100)
  return (
    <AppCard role="group" aria-label={texts.positionEstimate} data-key="ai.estimate_summary_card">
      <header className="flex items-center gap-2.5 border-b border-line px-4 py-2.5">
        <AccentIconBadge icon={<ChartNoAxesCombined />} accent="ai" size={30} />
        <h2 className="truncate font-semibold">{texts.positionEstimate}</h2>
      </header>
      <div className="flex flex-col gap-3 p-4">
        <p data-key="ai.estimate_lead" className="text-center font-display text-lg font-semibold text-balance">
          {estimateLeadText(estimate, texts)}
        </p>
        {blackPercent !== undefined && (
          <>
            <div className="flex items-center gap-3">
              <WinRateSideCard isBlack label={texts.black} percent={blackPercent} />
              <span className="text-xs font-bold tracking-widest text-muted">VS</span>
              <WinRateSideCard isBlack={false} label={texts.white} percent={100 - blackPercent} />
            </div>
            <WinRateBar blackPercent={blackPercent} />
          </>
        )}
        <ScoreComparisonCard blackScore={blackScore} whiteScore={whiteScore} />
        <div className="text-center text-sm text-muted">
          <p className="font-semibold">{texts.boardApproximation}</p>
          <p>
            <Facts>{texts.roughScoreBlackXWhiteX(blackScore.toFixed(1), whiteScore.toFixed(1))}</Facts>
          </p>
        </div>
        {deadStones.length > 0 && <DeadStoneChip text={texts.suspectedDeadStonesX(deadStones.length)} />}
        <p className="text-center text-xs text-balance text-muted">
          <Phrase>{texts.forReferenceOnlyThisIsNot}</Phrase>
        </p>
      </div>
    </AppCard>
  )
}

function WinRateSideCard({ isBlack, label, percent }: { isBlack: boolean; label: string; percent: number }) {
  return (
    <div
      data-key={`ai.estimate_winrate_${isBlack ? 'black' : 'white'}`}
      className={classNames(
        'flex min-w-0 flex-1 flex-col rounded-md border px-3 py-2',
        isBlack
          ? 'items-start border-transparent bg-[#1b1d22] text-[#f4f1ea]'
          : 'items-end border-[#d9d4c8] bg-white text-[#1b1d22]',
      )}
    >
      <span className={classNames('flex items-center gap-1.5 text-sm', !isBlack && 'flex-row-reverse')}>
        <Stone black={isBlack} className="text-[10px]" />
        {label}
      </span>
      <span className="text-xl font-bold tabular-nums">{percent.toFixed(1)}%</span>
    </div>
  )
}

function WinRateBar({ blackPercent }: { blackPercent: number }) {
  const texts = useTexts()
  return (
    <div
      role="img"
      aria-label={texts.blackWinRateX(blackPercent.toFixed(1))}
      data-key="ai.estimate_winrate_bar"
      className="relative h-[11px] overflow-hidden rounded-full border border-outline/40 bg-white"
    >
      <div
        className="h-full bg-linear-to-r from-[#1b1d22] to-[#4a4e57] transition-[width] duration-500"
        style={{ width: `${blackPercent}%` }}
      />
      <div className="absolute inset-y-0 left-1/2 w-px bg-amber" />
    </div>
  )
}

function ScoreComparisonCard({ blackScore, whiteScore }: { blackScore: number; whiteScore: number }) {
  const texts = useTexts()
  return (
    <div
      data-key="ai.estimate_score_comparison"
      className="flex items-center justify-between gap-3 rounded-md bg-surface-mid px-4 py-2"
    >
      <ScoreColumn label={texts.black} score={blackScore} className="items-start" />
      <Scale aria-hidden className="size-5 flex-none text-muted" />
      <ScoreColumn label={texts.white} score={whiteScore} className="items-end" />
    </div>
  )
}

function ScoreColumn({ label, score, className }: { label: string; score: number; className: string }) {
  return (
    <div className={classNames('flex flex-col', className)}>
      <span className="text-xs text-muted">{label}</span>
      <span className="text-lg font-bold tabular-nums">{score.toFixed(1)}</span>
    </div>
  )
}

function DeadStoneChip({ text }: { text: string }) {
  return (
    <span className="max-w-full self-center truncate rounded-full bg-amber-soft px-3 py-1 text-sm font-medium text-on-amber-soft">
      {text}
    </span>
  )
}
