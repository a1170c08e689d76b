import { BookmarkCheck, BookmarkPlus, Undo2, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { bestPointOf } from '#core/engine/judged-move.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { useTexts } from '#ui/texts.ts'
import type { SecondTry } from './second-try.ts'

/** The player still looks for the better move alone. */
export const isOpenTry = ({ mode, isMissed, found }: SecondTry) => mode === 'free' && !isMissed && !found

export interface TryChallengeActions {
  readonly isSaved: boolean
  /** Missing where nothing can be saved. */
  readonly onSave?: (() => void) | undefined
  readonly onAnswer: (isA: boolean) => void
  readonly onRetry: () => void
  readonly onContinue: () => void
  readonly onLeave: () => void
}

interface TryPlayChallengeCardProps extends TryChallengeActions {
  readonly challenge: SecondTry
  readonly boardSize: number
}

/** What a second try needs below the board; its words stand above it. */
export const TryPlayChallengeCard = observer(function TryPlayChallengeCard(props: TryPlayChallengeCardProps) {
  const { challenge, boardSize, onAnswer, onRetry, onContinue, onLeave } = props
  const texts = useTexts()
  const { mode, keyMove, recommendedFirst, isMissed, line } = challenge
  const leave = (
    <Button kind="soft" size="small" data-key="review.challenge.leave" onClick={onLeave}>
      {texts.endTryPlay}
    </Button>
  )
  if (mode === 'choice') {
    const [a, b] = recommendedFirst ? [bestPointOf(keyMove), keyMove.point] : [keyMove.point, bestPointOf(keyMove)]
    const labelOf = (point: BoardPoint | undefined) =>
      point ? formatPointLabel(boardSize, point.column, point.row) : ''
    return (
      <Place dataKey="review.challenge.choice">
        <Button kind="soft" className="flex-1" data-key="review.challenge.choice.a" onClick={() => onAnswer(true)}>
          A · {labelOf(a)}
        </Button>
        <Button kind="soft" className="flex-1" data-key="review.challenge.choice.b" onClick={() => onAnswer(false)}>
          B · {labelOf(b)}
        </Button>
        <LeaveButton onLeave={onLeave} />
      </Place>
    )
  }
  if (isMissed) {
    return (
      <Place dataKey="review.challenge.missed">
        <Button size="small" icon={<Undo2 />} data-key="review.challenge.retry" onClick={onRetry}>
          {texts.retryHere}
        </Button>
        {leave}
      </Place>
    )
  }
  return (
    <Place dataKey="review.challenge.revealed">
      <SaveButton {...props} />
      {line.length > 1 && (
        <Button size="small" data-key="review.challenge.continue" onClick={onContinue}>
          {texts.practiceContinuation}
        </Button>
      )}
      {leave}
    </Place>
  )
})

/** Beside the question, while it is open. */
export const TryPromptActions = (props: TryChallengeActions) => (
  <span className="flex flex-none" data-key="review.challenge.prompt">
    <SaveButton {...props} />
    <LeaveButton onLeave={props.onLeave} />
  </span>
)

function LeaveButton({ onLeave }: { onLeave: () => void }) {
  const texts = useTexts()
  return (
    <IconButton label={texts.endTryPlay} data-key="review.challenge.leave" onClick={onLeave}>
      <X />
    </IconButton>
  )
}

/** Keeps the position, to be met again. */
export function SaveButton({ isSaved, onSave }: Pick<TryChallengeActions, 'isSaved' | 'onSave'>) {
  const texts = useTexts()
  if (!onSave) return null
  return (
    <IconButton
      label={isSaved ? texts.savedToReview : texts.saveToReview}
      disabled={isSaved}
      data-key="review.challenge.save"
      onClick={onSave}
    >
      {isSaved ? <BookmarkCheck /> : <BookmarkPlus />}
    </IconButton>
  )
}

const Place = ({ dataKey, children }: { dataKey: string; children: ReactNode }) => (
  <div data-key={dataKey} className="review-map flex items-center justify-end gap-2">
    {children}
  </div>
)
