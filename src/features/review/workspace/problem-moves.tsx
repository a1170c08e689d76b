import { useEffect, useRef } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { ChoiceChips, FilterChips } from '#ui/kit/fields/choice.tsx'
import { MoveQualityBadge } from '#ui/kit/game/move-quality.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { comeIntoSight } from '#ui/kit/motion.ts'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import { lossFacts } from '../remarks.ts'

type ReviewProblemMoveSort = 'chronological' | 'winrateLoss' | 'scoreLoss'

export interface ProblemMoveFilter {
  readonly side?: StoneColor | undefined
  readonly includesInaccuracies: boolean
  readonly sort: ReviewProblemMoveSort
}

interface ProblemInterval {
  readonly fromMove: number
  readonly toMove: number
}

interface ReviewProblemMoveListProps {
  /** Filtered and sorted. */
  readonly moves: readonly ReviewKeyMove[]
  readonly intervals?: readonly ProblemInterval[]
  readonly filter: ProblemMoveFilter
  readonly current?: number | undefined
  /** Every move was looked at. */
  readonly isComplete: boolean
  /** The analysis knows points. */
  readonly hasScores: boolean
  readonly onFilter: (filter: ProblemMoveFilter) => void
  readonly onOverview: () => void
  readonly onMove: (moveNumber: number) => void
}

/** All mistakes of the game. */
export function ReviewProblemMoveList(props: ReviewProblemMoveListProps) {
  const { moves, intervals = [], filter, current, isComplete, hasScores, onFilter, onOverview, onMove } = props
  const texts = useTexts()
  const sorts = (['chronological', 'winrateLoss', 'scoreLoss'] as const).filter(
    (sort) => hasScores || sort !== 'scoreLoss',
  )
  const head = useRef<HTMLDivElement>(null)
  // Beside the board of a phone it lies below what is told of the position. The first move is to be seen as well.
  useEffect(() => comeIntoSight(head.current, { block: 'nearest' }), [])
  return (
    <section data-key="review.problem_moves" className="flex flex-col gap-2 p-3 pt-1">
      <div ref={head} className="scroll-mb-56">
        <div className="flex items-center justify-between gap-2 in-[.review-column]:flex-wrap">
          <h2 className="font-display font-semibold">{texts.xIdentifiedProblemMoves(moves.length)}</h2>
          <Button
            kind="quiet"
            size="small"
            className="flex-none px-2!"
            data-key="review.problem_moves.overview"
            onClick={onOverview}
          >
            {texts.reviewChooser('overview')}
          </Button>
        </div>
        <p className="text-sm text-muted">{texts.reviewChooser(isComplete ? 'covered' : 'partial')}</p>
      </div>
      <div className="small-chips flex flex-wrap gap-2">
        <ChoiceChips
          label={texts.reviewChooser('both')}
          value={filter.side ?? 'both'}
          onValueChange={(side) => onFilter({ ...filter, side: side === 'both' ? undefined : side })}
          choices={[
            { value: 'both', label: texts.reviewChooser('both') },
            { value: 'black', label: texts.black, icon: <Stone black /> },
            { value: 'white', label: texts.white, icon: <Stone black={false} /> },
          ]}
        />
        <FilterChips
          label={texts.reviewChooser('light')}
          values={filter.includesInaccuracies ? ['light'] : []}
          onValuesChange={(values) => onFilter({ ...filter, includesInaccuracies: values.length > 0 })}
          choices={[{ value: 'light', label: texts.reviewChooser('light') }]}
        />
      </div>
      <ChoiceChips
        className="small-chips"
        label={texts.reviewChooser('chronological')}
        value={filter.sort}
        onValueChange={(sort) => onFilter({ ...filter, sort })}
        choices={sorts.map((value) => ({ value, label: texts.reviewChooser(value) }))}
      />
      {moves.length === 0 && <p className="text-muted">{texts.reviewChooser('empty')}</p>}
      {moves.length + intervals.length > 0 && (
        <AppCard className="divide-y divide-line">
          {moves.map((move) => (
            <ProblemMove
              key={move.moveNumber}
              move={move}
              isCurrent={move.moveNumber === current}
              onTap={() => onMove(move.moveNumber)}
            />
          ))}
          {intervals.map(({ fromMove, toMove }) => (
            <ListRow
              key={`${fromMove}-${toMove}`}
              title={texts.thePositionChangedBetweenMovesX(fromMove, toMove)}
              subtitle={texts.reviewChooser('interval')}
            />
          ))}
        </AppCard>
      )}
    </section>
  )
}

interface ProblemMoveProps {
  readonly move: ReviewKeyMove
  readonly isCurrent: boolean
  readonly onTap: () => void
}

function ProblemMove({ move, isCurrent, onTap }: ProblemMoveProps) {
  const texts = useTexts()
  const { moveNumber, color, grade, candidates } = move
  return (
    <ListRow
      data-key={`review.problem_move.${moveNumber}`}
      aria-current={isCurrent}
      className={isCurrent ? 'bg-primary-soft/50' : undefined}
      icon={<Stone black={color === 'black'} className="text-[22px]" />}
      title={<b className="font-semibold">{texts.moveXX(moveNumber, texts[color])}</b>}
      subtitle={
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1 tabular-nums">
          <MoveQualityBadge quality={grade} />
          {lossFacts(move, texts).map((fact) => (
            <span key={fact}>{fact}</span>
          ))}
          {candidates.length === 0 && <span>{texts.reviewChooser('noRecommendation')}</span>}
        </span>
      }
      onClick={onTap}
    />
  )
}
