import { ChevronLeft, ChevronRight, LocateFixed, X } from 'lucide-react'
import type { Line } from '#core/engine/analysis.ts'
import { betterLines } from '#core/engine/judged-move.ts'
import { gamePhaseOf } from '#core/engine/review-formulas.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Facts } from '#ui/kit/facts.tsx'
import { MoveQualityBadge } from '#ui/kit/game/move-quality.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import { useReviewPhrases } from '../phrases.ts'
import { lossFacts } from '../remarks.ts'
import { betterColor } from './analysis-board.tsx'
import { candidateFigures, pointText } from './records.ts'

interface KeyMoveCardProps {
  readonly keyMove: ReviewKeyMove
  readonly boardSize: number
  readonly viewer?: StoneColor | undefined
  /** Shows it on the board, which stands before it. */
  readonly onGo?: (() => void) | undefined
  /** Missing at the first and at the last one. */
  readonly onPrevious?: (() => void) | undefined
  readonly onNext?: (() => void) | undefined
  /** Only while the game itself is on the board. */
  readonly onVariation?: ((candidate: Line) => void) | undefined
  readonly onTryAgain?: (() => void) | undefined
  readonly onClose?: (() => void) | undefined
}

/** A move that one should look at: how bad it was, why, and what to do about it. */
export function KeyMoveCard(props: KeyMoveCardProps) {
  const { keyMove, boardSize, viewer, onGo, onPrevious, onNext, onVariation, onTryAgain, onClose } = props
  const texts = useTexts()
  const { grade, moveNumber, color } = keyMove
  const better = betterLines(keyMove)
  const [best] = better
  const labelOf = (point: BoardPoint | undefined) => pointText(point, boardSize, texts)
  return (
    <AppCard data-key="review.key_point" className="flex flex-col gap-3 p-3 [@media(max-height:46rem)]:gap-1.5">
      <header className="flex items-start gap-2">
        <div className="flex min-h-9 min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 text-sm font-semibold">
          <MoveQualityBadge quality={grade} />
          <span>
            <Facts>{`${texts.moveXX(moveNumber, texts[color])} · ${texts[gamePhaseOf(boardSize, moveNumber)]}`}</Facts>
          </span>
          <span className="text-xs text-amber tabular-nums">
            <Facts>{lossFacts(keyMove, texts).join(' · ')}</Facts>
          </span>
        </div>
        {onClose && (
          <IconButton
            label={texts.close}
            data-key="review.key_point_close"
            className="-my-1 -me-1 [&>svg]:size-5"
            onClick={onClose}
          >
            <X />
          </IconButton>
        )}
      </header>
      <MistakeKindCard keyMove={keyMove} boardSize={boardSize} own={color === viewer} />
      <div className="flex flex-wrap gap-1">
        {onGo && (
          <Button
            kind="quiet"
            size="small"
            icon={<LocateFixed />}
            className="flex-1 justify-start! px-2!"
            data-key="review.key_move_go"
            onClick={onGo}
          >
            {texts.showGameMove}
          </Button>
        )}
        <IconButton
          label={texts.previousKeyMove}
          disabled={!onPrevious}
          data-key="review.previous_key_move"
          onClick={onPrevious}
        >
          <ChevronLeft />
        </IconButton>
        <IconButton label={texts.nextKeyMove} disabled={!onNext} data-key="review.next_key_move" onClick={onNext}>
          <ChevronRight />
        </IconButton>
        <span className="flex w-full gap-2 *:flex-1 *:px-2!">
          {best && best.points.length > 1 && onVariation && (
            <Button kind="secondary" size="small" data-key="review.play_variation" onClick={() => onVariation(best)}>
              {texts.showVariation}
            </Button>
          )}
          {onTryAgain && (
            <Button kind="soft" size="small" data-key="review.try_again" onClick={onTryAgain}>
              {texts.tryAgain}
            </Button>
          )}
        </span>
      </div>
      {better.length > 0 && (
        <ul className="flex flex-col border-line border-t pt-1" data-key="review.candidates">
          {better.slice(0, 5).map((candidate, index) => (
            <Candidate
              key={'ABCDE'[index]}
              letter={'ABCDE'[index]!}
              candidate={candidate}
              point={labelOf(candidate.points[0])}
              onTap={onVariation && (() => onVariation(candidate))}
            />
          ))}
        </ul>
      )}
    </AppCard>
  )
}

/** Why it was a mistake, in a bubble of its own. */
function MistakeKindCard({ keyMove, boardSize, own }: { keyMove: ReviewKeyMove; boardSize: number; own: boolean }) {
  const texts = useTexts()
  const phrases = useReviewPhrases()
  const { why, candidates } = keyMove
  const [best] = candidates
  return (
    <section
      aria-label={texts.gameMistake}
      className="rounded-[10px] rounded-ss-none bg-amber-soft/55 p-3 text-base/6 [@media(max-height:46rem)]:py-2 [@media(max-height:46rem)]:text-sm"
      data-key="review.mistake_kind"
    >
      {best
        ? phrases.why({
            reason: why.reason,
            count: why.count,
            better: pointText(best.points[0], boardSize, texts),
            own,
          })
        : texts.compareTheAIsChoicesWhatWas}
    </section>
  )
}

interface CandidateProps {
  readonly letter: string
  readonly candidate: Line
  readonly point: string
  readonly onTap: (() => void) | undefined
}

/** The figures that belong to a letter on the board. */
const Candidate = ({ letter, candidate, point, onTap }: CandidateProps) => (
  <li>
    <button
      type="button"
      disabled={!onTap}
      data-key={`review.candidate.${letter}`}
      className="quiet flex min-h-11 w-full items-center gap-3 rounded-md px-1 text-start text-sm"
      onClick={onTap}
    >
      <span
        aria-hidden
        className="grid size-6 flex-none place-items-center rounded-full text-xs font-semibold text-white"
        style={{ background: betterColor }}
      >
        {letter}
      </span>
      <b className="min-w-0 flex-1 font-semibold">{point}</b>
      <Stone black className="text-[11px]" />
      <span className="text-muted tabular-nums">{candidateFigures(candidate)}</span>
    </button>
  </li>
)
