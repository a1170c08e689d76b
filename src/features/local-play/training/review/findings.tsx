import { GraduationCap } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { moveFigures, titleOfMove } from '#features/review/remarks.ts'
import { gradeColorOf } from '#features/review/review-board.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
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
  /** What there is to say of the move on the board. */
  readonly children: ReactNode
}

/** How well the game was played, and its mistakes. */
export const Findings = observer(function Findings(props: FindingsProps) {
  const { review, hasRings, onRings, onSelect, children } = props
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const { summary, ownMistakes, newMistakes, selected, input } = review
  if (!summary) return null
  return (
    <>
      <TrainingSummaryCard summary={summary} human={input.human} onSelect={onSelect} />
      <AppCard>
        <SwitchRow title={texts.rings} checked={hasRings} onCheckedChange={onRings} data-key="training.rings" />
      </AppCard>
      {children}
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
            onClick={() => onSelect(move.moveNumber)}
          />
        ))}
        {ownMistakes.length === 0 && <p className="p-4 text-muted">{texts.noClearMistakeInThisGame}</p>}
      </ListGroup>
    </>
  )
})
