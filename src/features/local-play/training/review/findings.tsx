import { GraduationCap } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { JudgedMove } from '#core/engine/judged-move.ts'
import { moveFigures, titleOfMove } from '#features/review/remarks.ts'
import { gradeColorOf } from '#features/review/review-board.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { WinRateChart } from '#ui/kit/charts/win-rate-chart.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { useTrainingPath } from '../trainee.ts'
import { TrainingSummaryCard } from './summary-card.tsx'
import type { TrainingReviewController } from './training-review.ts'

interface FindingsProps {
  readonly review: TrainingReviewController
  readonly hasRings: boolean
  readonly onRings: (isOn: boolean) => void
  readonly onSelect: (position: number) => void
  /** Shows what is said of the move, too. */
  readonly onJump: (position: number) => void
}

/** The whole game: its curve, its mistakes, and how well it was played. */
export const Findings = observer(function Findings({ review, hasRings, onRings, onSelect, onJump }: FindingsProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const { analysis, summary, ownMistakes, newMistakes, selected, moveCount, input } = review
  if (!analysis || !summary) return null
  const blunders = ownMistakes.filter((move) => move.grade === 'blunder')
  const numbersOf = (moves: readonly JudgedMove[]) => new Set(moves.map(({ moveNumber }) => moveNumber))
  return (
    <>
      <AppCard className="p-3">
        <h2 className="pb-2 text-sm font-semibold text-muted">{texts.winrateCurve}</h2>
        <WinRateChart
          className="h-40"
          label={texts.winrateCurve}
          points={analysis.winRates.map((winRate, move) => ({ move, winRate }))}
          last={moveCount}
          current={selected}
          marked={numbersOf(ownMistakes)}
          blunders={numbersOf(blunders)}
          onMove={onSelect}
        />
      </AppCard>
      {newMistakes.length > 0 && (
        <Button
          icon={<GraduationCap />}
          data-key="training.review_challenge"
          onClick={() => navigation.push(`${path}/mistakes`, { items: newMistakes })}
        >
          {texts.practiceMistakes(newMistakes.length)}
        </Button>
      )}
      <ListGroup title={texts.mistakes} data-key="training.mistake_list">
        {ownMistakes.map((move) => (
          <ListRow
            key={move.moveNumber}
            icon={<span className="size-3 rounded-full" style={{ background: gradeColorOf(move) }} />}
            title={titleOfMove(move, texts)}
            subtitle={moveFigures(move, input.config.boardSize, texts)}
            aria-current={move.moveNumber === selected}
            data-key={`training.mistake.${move.moveNumber}`}
            onClick={() => onJump(move.moveNumber)}
          />
        ))}
        {ownMistakes.length === 0 && <p className="p-4 text-muted">{texts.noClearMistakeInThisGame}</p>}
      </ListGroup>
      <TrainingSummaryCard summary={summary} human={input.human} onSelect={onJump} />
      <AppCard>
        <SwitchRow title={texts.rings} checked={hasRings} onCheckedChange={onRings} data-key="training.rings" />
      </AppCard>
    </>
  )
})
