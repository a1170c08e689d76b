import { Flame, Sparkles, TrendingDown } from 'lucide-react'
import type { GamePhase } from '#core/engine/review-formulas.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { rankTexts } from '#features/review/rank-texts.ts'
import { gradeColors } from '#features/review/review-board.ts'
import { type GameReviewSummary, type TrainingTier, trainingTiers } from '#features/review/summary.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { useTexts } from '#ui/texts.ts'

const phaseTexts: Readonly<Record<GamePhase, PlainTextId>> = {
  opening: 'opening',
  middleGame: 'middleGame',
  endgame: 'endgame',
}

export const qualityTexts: Readonly<Record<TrainingTier, PlainTextId>> = {
  best: 'qualityBest',
  good: 'good',
  acceptable: 'acceptable',
  dubious: 'qualityInaccuracy',
  mistake: 'qualityMistake',
  blunder: 'qualityBlunder',
}

const qualityColors: Readonly<Record<TrainingTier, string>> = {
  best: gradeColors.best,
  good: gradeColors.good,
  acceptable: '#84cc16',
  dubious: gradeColors.inaccuracy,
  mistake: gradeColors.mistake,
  blunder: gradeColors.blunder,
}

export const percentText = (share: number | undefined) => (share === undefined ? '—' : `${share.toFixed(0)}%`)

interface SummaryCardProps {
  readonly summary: GameReviewSummary
  readonly human: StoneColor
  readonly onSelect: (position: number) => void
}

/** The player's game in figures, with the ways to where it was won and lost. */
export function TrainingSummaryCard({ summary, human, onSelect }: SummaryCardProps) {
  const texts = useTexts()
  const { accuracy, matchRate, byPhase, counts, longestRun, rank, finds } = summary[human]
  const { decidingMove } = summary
  return (
    <AppCard data-key="training.summary" className="flex flex-col gap-3 p-4">
      <h2 className="font-semibold">{texts.summary}</h2>
      <div className="grid grid-cols-2 gap-2 text-center">
        <Figure label={texts.accuracy} value={percentText(accuracy)} />
        <Figure label={texts.aiMatch} value={percentText(matchRate)} />
      </div>
      <p className="text-center text-sm">
        {(Object.keys(phaseTexts) as GamePhase[])
          .map((phase) => `${texts[phaseTexts[phase]]} ${percentText(byPhase[phase])}`)
          .join(' · ')}
      </p>
      <ul className="grid grid-cols-2 gap-x-6 gap-y-1 text-sm">
        {trainingTiers.map((quality) => (
          <li key={quality} className="flex items-center gap-1.5">
            <span aria-hidden className="size-2.5 rounded-full" style={{ background: qualityColors[quality] }} />
            <span className="min-w-0 flex-1">{texts[qualityTexts[quality]]}</span>
            <b className="tabular-nums">{counts[quality]}</b>
          </li>
        ))}
      </ul>
      {longestRun && (
        <p className="flex items-center gap-2 text-sm">
          <Flame aria-hidden className="size-5 flex-none text-primary" />
          {texts.longestRunMatchingTheAi}: {texts.xMovesXX(longestRun.length, longestRun.first, longestRun.last)}
        </p>
      )}
      {rank && <p className="text-sm">{texts.strengthEstX(texts[rankTexts[rank]])}</p>}
      {(finds.length > 0 || decidingMove) && (
        <div className="flex flex-wrap gap-2">
          {finds.map(({ moveNumber: number }) => (
            <Button
              key={number}
              kind="quiet"
              size="small"
              icon={<Sparkles className="size-4" />}
              data-key={`training.highlight.${number}`}
              onClick={() => onSelect(number)}
            >
              {texts.foundTheKeyPoint} #{number}
            </Button>
          ))}
          {decidingMove && (
            <Button
              kind="quiet"
              size="small"
              icon={<TrendingDown className="size-4" />}
              data-key="training.fatal"
              onClick={() => onSelect(decidingMove)}
            >
              {texts.losingMove(decidingMove)}
            </Button>
          )}
        </div>
      )}
    </AppCard>
  )
}

function Figure({ label, value }: { label: string; value: string }) {
  return (
    <div className="flex flex-col">
      <b className="font-display text-2xl font-semibold tabular-nums">{value}</b>
      <span className="text-sm text-muted">{label}</span>
    </div>
  )
}
