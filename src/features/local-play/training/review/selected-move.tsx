import { Pin, PinOff, RotateCcw, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { isMistake, type JudgedMove } from '#core/engine/judged-move.ts'
import type { ShapeRule } from '#features/review/move-names/shapes.ts'
import { useReviewPhrases } from '#features/review/phrases.ts'
import { moveFigures, moveRemarkLines, titleOfMove } from '#features/review/remarks.ts'
import { gradeColorOf, type ReviewLineKind, reviewLinePoints } from '#features/review/review-board.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Facts } from '#ui/kit/facts.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useTexts } from '#ui/texts.ts'
import { useTrainingPath } from '../trainee.ts'
import { buildTrainingPin, type PinBoard } from './pin-board.ts'
import { practiceFromReviewMove } from './retry.ts'
import type { TrainingReviewController } from './training-review.ts'

/** A line that is played out on the board, and how far. */
export interface ShownLine {
  readonly kind: ReviewLineKind
  readonly step: number
}

interface SelectedMoveProps {
  readonly review: TrainingReviewController
  readonly pins: PinBoard
  readonly shapes: readonly ShapeRule[] | undefined
  readonly line: ShownLine | undefined
  readonly onLine: (line: ShownLine | undefined) => void
}

/** The verdict on the move that the board shows, and what can be done about it. */
export const SelectedMove = observer(function SelectedMove({ review, pins, shapes, line, onLine }: SelectedMoveProps) {
  const texts = useTexts()
  const phrases = useReviewPhrases()
  const { selectedMove: move, positions, details, analysis } = review
  if (!move) return null
  const detail = details.get(move.moveNumber)
  const before = positions[move.moveNumber - 1]!
  const remarks = moveRemarkLines({ move, before, detail, shapes, viewer: review.input.human }, texts, phrases)
  if (remarks.length && isMistake(move) && !analysis?.byServer) remarks.push(texts.onDeviceEstimateNotReviewedBy)
  return (
    <AppCard data-key="training.selected_move" className="flex flex-col gap-2 p-4">
      <h2 className="flex items-center gap-2 font-semibold">
        <span aria-hidden className="size-3 flex-none rounded-full" style={{ background: gradeColorOf(move) }} />
        {titleOfMove(move, texts)}
        {move.rechecked && <span className="text-sm font-normal text-muted">({texts.checked})</span>}
      </h2>
      <p data-key="training.move_details">
        <Facts>{moveFigures(move, before.size, texts)}</Facts>
      </p>
      {remarks.map((remark) => (
        <p key={remark} className="text-sm text-muted">
          {remark}
        </p>
      ))}
      {isMistake(move) && !line && <LineChoice move={move} onLine={onLine} />}
      <MoveActions review={review} pins={pins} move={move} />
    </AppCard>
  )
})

/** Plays out on the board what would have been better, or what the mistake allows. */
function LineChoice({ move, onLine }: { move: JudgedMove } & Pick<SelectedMoveProps, 'onLine'>) {
  const texts = useTexts()
  return (
    <div className="flex flex-wrap gap-2 *:flex-1">
      {move.candidates.length > 0 && (
        <Button kind="soft" data-key="training.line_ai" onClick={() => onLine({ kind: 'ai', step: 1 })}>
          {texts.aiLine}
        </Button>
      )}
      {move.punishment.length > 0 && (
        <Button kind="soft" data-key="training.line_punish" onClick={() => onLine({ kind: 'punish', step: 1 })}>
          {texts.punishLine}
        </Button>
      )}
    </div>
  )
}

interface LineStepsProps {
  readonly move: JudgedMove
  readonly line: ShownLine
  readonly onLine: (line: ShownLine | undefined) => void
}

/** Goes through the line on the board. */
export function LineSteps({ move, line: { kind, step }, onLine }: LineStepsProps) {
  const texts = useTexts()
  const length = reviewLinePoints(move, kind).length
  return (
    <div className="review-map flex items-center gap-2">
      <MoveSteps name="training.line" at={step} first={1} last={length} onGo={(step) => onLine({ kind, step })}>
        <span role="status" data-key="training.line" className="flex-1 text-center text-sm font-semibold">
          {texts.xMoveXX(kind === 'ai' ? texts.aiLine : texts.punishLine, step, length)}
        </span>
      </MoveSteps>
      <IconButton label={texts.closeLine} data-key="training.line_close" onClick={() => onLine(undefined)}>
        <X />
      </IconButton>
    </div>
  )
}

/** Again from here, or kept in mind for the next game. */
const MoveActions = observer(function MoveActions({
  review,
  pins,
  move,
}: Pick<SelectedMoveProps, 'review' | 'pins'> & { move: JudgedMove }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const { input, analysis, isBusy, positions, details } = review
  const launch =
    isBusy || !analysis ? undefined : practiceFromReviewMove(input, analysis, move, review.bestRetryResults)
  const pin = pins.canPin(move, input.human)
    ? buildTrainingPin(input, positions[move.moveNumber - 1]!, move, details.get(move.moveNumber))
    : undefined
  const pinned = pin && pins.find(pin.key)
  return (
    <div className="flex flex-wrap items-center gap-2">
      {launch && (
        <Button
          kind="secondary"
          className="flex-1"
          icon={<RotateCcw />}
          data-key={launch.checkpoint ? 'training.retry_here' : 'training.resume_here'}
          onClick={() => navigation.push(`${path}/play`, launch)}
        >
          {launch.checkpoint ? texts.yourTurnAgain : texts.playOnFromHere}
        </Button>
      )}
      {pin && (
        <Button
          kind="secondary"
          icon={pinned ? <PinOff /> : <Pin />}
          data-key="training.pin_toggle"
          onClick={() => pins.toggle(pin)}
        >
          {pinned ? texts.unpin : texts.pin}
        </Button>
      )}
      {pinned && (
        <Button kind="quiet" data-key="training.pin_note" onClick={() => pins.edit(pinned)}>
          {pinned.note ? `“${pinned.note}”` : texts.addAReminder}
        </Button>
      )}
    </div>
  )
})
