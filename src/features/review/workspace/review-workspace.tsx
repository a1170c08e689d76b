import { observer } from 'mobx-react-lite'
import { type ReactNode, useMemo } from 'react'
import type { Line } from '#core/engine/analysis.ts'
import { bestPointOf, betterLines } from '#core/engine/judged-move.ts'
import { numbersOf } from '#core/go/game-position.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { ownershipMarks } from '#features/estimate/ownership-markers.ts'
import { Button } from '#ui/kit/button.tsx'
import { GameCurve } from '#ui/kit/charts/game-curve.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'
import { curvePoints, type ReviewAnalysis } from '../analysis.ts'
import { useReviewPhrases } from '../phrases.ts'
import { AnalysisBoard } from './analysis-board.tsx'
import { ReplayControls, ReviewModeChip, ReviewToolbar, VariationPlayerBar } from './controls.tsx'
import { whyNoEstimate } from './estimate-status.tsx'
import { ReviewHeadline } from './headline.tsx'
import { useHeadline } from './headline-words.tsx'
import { lossFigure, lossWords, movesToLookAt } from './records.ts'
import type { ReviewController } from './review-controller.ts'
import { ReviewLayout } from './review-layout.tsx'
import type { SecondTry } from './second-try.ts'
import {
  isOpenTry,
  SaveButton,
  type TryChallengeActions,
  TryPlayChallengeCard,
  TryPromptActions,
} from './try-challenge.tsx'

interface ReviewWorkspaceProps {
  readonly review: ReviewController
  readonly bar: ReactNode
  readonly names: Readonly<Record<StoneColor, string>>
  /** Asks for the analysis; only while there is none. */
  readonly onAnalyse?: (() => void) | undefined
  /** How far the analysis is, what came of judging the game anew, or why it failed. */
  readonly status?: string | undefined
  /** Keeps the position of the second try as a problem. */
  readonly onSave?: (() => void) | undefined
  /** Opens the list of all moves. */
  readonly onPick: () => void
  readonly drawer: ReactNode
  readonly isDrawerOpen: boolean
  readonly onDrawer: (open: boolean) => void
  /** What the drawer tells of. */
  readonly subject: string | number | undefined
  /** Counts up whenever the board is to be seen again. */
  readonly boardCalls: number
}

/** A finished game: where it turned, which moves to look at, what was better, and why. */
export const ReviewWorkspace = observer(function ReviewWorkspace(props: ReviewWorkspaceProps) {
  const { review, drawer, isDrawerOpen, onDrawer } = props
  const { mode } = review
  const actions: TryChallengeActions = {
    isSaved: review.isKept,
    onSave: props.onSave,
    onAnswer: review.chooseAnswer,
    onRetry: review.reset,
    onContinue: review.continueTry,
    onLeave: review.leave,
  }
  // What changes with each move is read further down, so that a step draws nothing else anew.
  return (
    <PageBackground className="h-full" data-key="review.page">
      <ReviewLayout
        bar={props.bar}
        top={<Top {...props} actions={actions} />}
        board={<Board review={review} />}
        // A game that only measured somebody's strength is looked at, and no more.
        tools={review.game?.isAssessment && mode === 'browse' ? undefined : <Tools review={review} />}
        hasManyTools={mode === 'tryPlay'}
        map={<Below review={review} actions={actions} names={props.names} />}
        controls={<Controls review={review} onPick={props.onPick} />}
        drawer={drawer}
        isDrawerOpen={isDrawerOpen}
        onDrawer={onDrawer}
        subject={props.subject}
        boardCalls={props.boardCalls}
      />
    </PageBackground>
  )
})

interface TopProps extends Pick<ReviewWorkspaceProps, 'review' | 'names' | 'status' | 'onAnalyse'> {
  readonly actions: TryChallengeActions
}

const Top = observer(function Top({ review, names, status, onAnalyse, actions }: TopProps) {
  const texts = useTexts()
  const { mode, at, last, challenge, branch, estimate } = review
  return (
    <ReviewHeadline
      {...useHeadline(review, names)}
      status={status}
      chip={<ReviewModeChip mode={mode} at={at} last={last} />}
      end={
        estimate && whyNoEstimate(estimate) ? (
          <Button kind="soft" size="small" data-key="review.estimate_again" onClick={estimate.refresh}>
            {texts.retry}
          </Button>
        ) : challenge && !branch?.line && isOpenTry(challenge) ? (
          <TryPromptActions {...actions} />
        ) : (
          onAnalyse && (
            <Button size="small" data-key="review.request_analysis" onClick={onAnalyse}>
              {texts.coachReviewStep('analyze')}
            </Button>
          )
        )
      }
    />
  )
})

const Controls = observer(function Controls({ review, onPick }: Pick<ReviewWorkspaceProps, 'review' | 'onPick'>) {
  const { at, last, mode, position } = review
  const { move } = position ?? {}
  return (
    <ReplayControls
      at={at}
      last={last}
      isPass={move !== undefined && !move.point}
      onGo={mode === 'browse' ? review.go : undefined}
      onPick={onPick}
    />
  )
})

const Board = observer(function Board({ review }: { review: ReviewController }) {
  const { game, position, at, mode, branch, keyMove, challenge, suggested, found, estimate } = review
  if (!game || !position) return null
  const isBrowsing = mode === 'browse'
  const result = estimate?.isStale ? undefined : estimate?.result
  const shown = suggested ?? (keyMove ? betterLines(keyMove) : [])
  return (
    <AnalysisBoard
      boardSize={game.record.size}
      moveNumber={at}
      stones={position.stones}
      lastMove={position.move?.point}
      side={game.viewer ?? 'black'}
      winrateBlack={found?.curve[at]?.winrateBlack}
      keyMove={isBrowsing ? keyMove : undefined}
      candidates={challenge?.mode === 'choice' ? choicesOf(challenge) : isBrowsing ? shown : []}
      moveNumbers={branch?.line && numbersOf(branch.positions.slice(1).map(({ move }) => move!))}
      marks={result && ownershipMarks(game.record.size, false, result.ownership, position.stones)}
      deadStones={result?.deadStones}
      toPlay={review.canTry ? review.toPlay : null}
      refusalAt={review.refusalAt}
      onPlay={review.play}
      {...(isBrowsing && { onCandidate: review.showLine })}
    />
  )
})

/** The better move and the one of the game, as A and B, without the figures that would tell the answer. */
function choicesOf({ keyMove, recommendedFirst }: SecondTry): Line[] {
  const [better, played] = [bestPointOf(keyMove), keyMove.point].map((point) => ({ points: [point], visits: 0 }))
  return recommendedFirst ? [better!, played!] : [played!, better!]
}

const Tools = observer(function Tools({ review }: { review: ReviewController }) {
  const { mode, branch, challenge } = review
  const isLine = branch?.line !== undefined
  return (
    <ReviewToolbar
      tryPlay={
        branch && {
          toPlay: review.toPlay,
          moveCount: isLine ? 0 : review.triedMoves,
          isFull: review.isBranchFull,
          onSide: challenge || isLine ? undefined : review.chooseSide,
          onUndo: review.undo,
          onReset: review.reset,
          onPass: review.canTry ? review.pass : undefined,
          onEstimate: review.showEstimate,
          onLeave: review.leave,
        }
      }
      onLeaveEstimate={mode === 'estimate' ? review.closeEstimate : undefined}
      onBrowse={review.leave}
      onTryPlay={review.tryPlay}
      onEstimate={review.showEstimate}
    />
  )
})

/** The curve with every move that stood out, for better or worse. */
function drawingOf(found: ReviewAnalysis | undefined) {
  if (!found) return { points: [] }
  const { curve, keyMoves, summary } = found
  const marks = [
    ...keyMoves.map(({ moveNumber, grade }) => ({ move: moveNumber, quality: grade })),
    ...[summary.black, summary.white].flatMap(({ finds }) =>
      finds.map(({ moveNumber, quality }) => ({ move: moveNumber, quality })),
    ),
  ]
  return { points: curvePoints(curve), marks }
}

interface BelowProps extends Pick<ReviewWorkspaceProps, 'review' | 'names'> {
  readonly actions: TryChallengeActions
}

/** The game as a line, or in its place what is tried. */
const Below = observer(function Below({ review, actions, names }: BelowProps) {
  const texts = useTexts()
  const phrases = useReviewPhrases()
  const { game, branch, challenge, mode, at, last, found, keyMove, turningPoint } = review
  const viewer = game?.viewer
  const drawn = useMemo(() => drawingOf(found), [found])
  if (branch?.line) {
    return (
      <div data-key={challenge?.mode === 'demo' ? 'review.challenge.demo' : undefined}>
        <VariationPlayerBar
          step={review.triedMoves}
          length={branch.line.points.length}
          winrateBlack={branch.line.winrateBlack}
          isPlaying={review.isPlaying}
          end={challenge && <SaveButton {...actions} />}
          onStep={review.stepTo}
          onPlay={review.togglePlaying}
          onClose={review.leave}
        />
      </div>
    )
  }
  if (challenge && game && !isOpenTry(challenge)) {
    return <TryPlayChallengeCard challenge={challenge} boardSize={game.record.size} {...actions} />
  }
  const flags = movesToLookAt(found?.keyMoves ?? [], { viewer, turningPoint })
  return (
    <div className="review-map flex flex-col justify-end">
      <GameCurve
        label={texts.browseMoves}
        className="h-[36px]"
        isStrip
        {...drawn}
        last={last}
        current={at}
        side={viewer ?? 'black'}
        names={names}
        chosen={keyMove?.moveNumber}
        flags={flags.map((move) => ({
          move: move.moveNumber,
          label: `−${lossFigure(move)}`,
          name: `${texts.moveX(move.moveNumber)}: ${lossWords(move, texts, phrases)}`,
          isGrave: move.grade === 'blunder',
          'data-key': `review.key_move.${move.moveNumber}`,
        }))}
        {...(mode === 'browse' && { onFlag: review.goToKeyMove, onMove: review.go })}
      />
    </div>
  )
})
