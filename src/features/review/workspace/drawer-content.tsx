import { observer } from 'mobx-react-lite'
import { isMistake } from '#core/engine/judged-move.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { EstimateSummaryCard } from '#features/estimate/summary-card.tsx'
import { useSay, useTexts } from '#ui/texts.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import { AnalysisPanel, QuotaSummary } from './analysis-panel.tsx'
import { EstimateStatusCard, whyNoEstimate } from './estimate-status.tsx'
import { KeyMoveCard } from './key-move-card.tsx'
import { ReviewProblemMoveList } from './problem-moves.tsx'
import { ReportCard } from './report-card.tsx'
import type { ReviewController } from './review-controller.ts'
import { ReviewDrawer } from './review-drawer.tsx'

interface DrawerContentProps {
  readonly review: ReviewController
  readonly names: Readonly<Record<StoneColor, string>>
  /** The list of all mistakes stands in the place of everything else. */
  readonly isList: boolean
  readonly onList: (isList: boolean) => void
  /** The board is to be seen again. */
  readonly onBoard: () => void
  readonly onRequest: () => void
  /** The card of a key move can't be closed. */
  readonly keepsKeyMove?: boolean
}

/** Everything that is known of the game beside what its board shows. */
export const DrawerContent = observer(function DrawerContent(props: DrawerContentProps) {
  const { review, names, isList, onList, onBoard, onRequest, keepsKeyMove = false } = props
  const texts = useTexts()
  const say = useSay()
  const { game, analysis, found, keyMoves, challenge, keyMove, chosenNumber, filter, mode, estimate } = review
  if (!game) return null
  const { viewer, isAssessment, record } = game
  const goTo = (moveNumber: number) => {
    review.goToKeyMove(moveNumber)
    onBoard()
  }
  if (isList && found) {
    return (
      <ReviewProblemMoveList
        moves={keyMoves}
        intervals={found.swings}
        filter={filter}
        current={chosenNumber}
        isComplete={found.isComplete}
        hasScores={found.keyMoves.some(({ scoreLoss }) => scoreLoss !== undefined)}
        onFilter={review.setFilter}
        onOverview={() => onList(false)}
        onMove={goTo}
      />
    )
  }
  const neighbour = (step: 1 | -1) => {
    const number = review.neighbour(step)
    return number === undefined ? undefined : () => review.goToKeyMove(number)
  }
  const isBrowsing = mode === 'browse'
  const missing = estimate && whyNoEstimate(estimate)
  return (
    <ReviewDrawer
      swings={analysis?.isOutOfQuota && <QuotaSummary analysis={analysis} onKeyMove={goTo} />}
      onProblems={found?.keyMoves.length ? () => onList(true) : undefined}
      keyPoint={
        // It names the answer of an open question.
        keyMove &&
        (!challenge || challenge.found || challenge.mode === 'demo') && (
          <KeyMoveCard
            keyMove={keyMove}
            boardSize={record.size}
            viewer={viewer}
            {...(isBrowsing &&
              chosenNumber !== undefined && {
                onGo: () => {
                  review.go(chosenNumber)
                  onBoard()
                },
              })}
            onPrevious={neighbour(-1)}
            onNext={neighbour(1)}
            {...(isBrowsing && {
              onVariation: (line) => {
                review.showLine(line)
                onBoard()
              },
            })}
            {...(isBrowsing && chosenNumber !== undefined && !keepsKeyMove && { onClose: () => review.go(review.at) })}
            {...(isBrowsing &&
              isWorthAnotherTry(keyMove) && {
                onTryAgain: () => {
                  review.challengeAt(keyMove)
                  onBoard()
                },
              })}
          />
        )
      }
      estimate={
        estimate && (
          <EstimateStatusCard
            state={estimate.isStale ? 'stale' : estimate.load}
            progress={estimate.preparation.progress}
            notice={missing && say(missing)}
            onRetry={estimate.refresh}
          >
            {estimate.result && <EstimateSummaryCard estimate={estimate.result} />}
          </EstimateStatusCard>
        )
      }
      notice={isAssessment ? texts.aiRankReferenceTest : undefined}
      report={found && <ReportCard summary={found.summary} boardSize={record.size} names={names} onFatalMove={goTo} />}
      analysis={<AnalysisPanel review={review} names={names} onRequest={onRequest} onKeyMove={goTo} />}
    />
  )
})

const isWorthAnotherTry = (move: ReviewKeyMove) =>
  move.candidates.length > 0 && (isMistake(move) || move.winrateLoss >= 0.1)
