import { Share2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { lastStoneMove } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { type ShapeRule, shapesProvider } from '#features/review/move-names/shapes.ts'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import { type BoardMark, BoardView } from '#ui/board/board-view.tsx'
import { useController } from '#ui/controller.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { ErrorState } from '#ui/kit/message.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { isPass, isReviewMistake } from '../data/analysis.ts'
import { trainingStoresProvider } from '../data/training-store.ts'
import { openTrainingSessionProvider, TrainingEngine } from '../engine/training-engine.ts'
import { useTrainee, useTrainingPath } from '../trainee.ts'
import { cloudReviewServiceProvider } from './cloud-recheck.ts'
import { Findings } from './findings.tsx'
import { PinBoard } from './pin-board.ts'
import { PinDialogs } from './pin-dialogs.tsx'
import { mistakeRingMarks, reviewLineOverlay } from './review-board.ts'
import { SelectedMove, type ShownLine } from './selected-move.tsx'
import { ShareReview } from './share-review.tsx'
import { type ReviewLaunch, type TrainingCloudStep, TrainingReviewController } from './training-review.ts'

/** The review of a game that was played on this device. */
const TrainingReviewPage = observer(function TrainingReviewPage({ launch }: { launch: ReviewLaunch }) {
  const trainee = useTrainee()
  const texts = useTexts()
  if (!trainee) return null
  return <Review key={trainee.id} userId={trainee.id} playerName={trainee.name ?? texts.player} launch={launch} />
})

export default TrainingReviewPage

interface ReviewProps {
  readonly userId: string
  readonly playerName: string
  readonly launch: ReviewLaunch
}

const Review = observer(function Review({ userId, playerName, launch }: ReviewProps) {
  const texts = useTexts()
  const home = useTrainingPath()
  const review = useController(
    (get) =>
      new TrainingReviewController(launch, {
        engine: new TrainingEngine(get(openTrainingSessionProvider)),
        store: get(trainingStoresProvider).of(userId),
        cloud: get(cloudReviewServiceProvider),
        playerName,
      }),
  )
  const pins = useController((get) => new PinBoard(get(trainingStoresProvider).of(userId)))
  const shapes = useShapes()
  const [line, setLine] = useState<ShownLine>()
  const [hasRings, setRings] = useState(true)
  const [isSharing, setSharing] = useState(false)
  const select = (position: number) => {
    setLine(undefined)
    review.select(position)
  }
  const top = useRef<HTMLDivElement>(null)
  /** From far below: what is said of the move stands at the top. */
  const jump = (position: number) => {
    select(position)
    top.current?.scrollIntoView({ block: 'start' })
  }
  const { phase, isBusy } = review
  const canShare = phase === 'ready' && !isBusy
  return (
    <PageBackground className="h-full" data-key="training.review_page">
      <BoardScreenLayout
        bar={
          <AppBar
            title={texts.gameReview}
            back={home}
            actions={
              canShare && (
                <IconButton label={texts.share} data-key="training.share" onClick={() => setSharing(true)}>
                  <Share2 />
                </IconButton>
              )
            }
          />
        }
        board={<Board review={review} line={line} hasRings={hasRings} />}
        bottom={<Steps review={review} onSelect={select} />}
        drawer={
          <div ref={top} className="flex flex-col gap-3 px-4 pt-2 pb-4">
            {phase === 'analyzing' && <Progress done={review.progress} total={review.moveCount} />}
            {phase === 'failed' && <ErrorState text={texts.couldNotGenerateTheAnalysisReport} onRetry={review.run} />}
            {phase === 'ready' && (
              <>
                <RecheckState review={review} />
                <SelectedMove review={review} pins={pins} shapes={shapes} line={line} onLine={setLine} />
                <Findings review={review} hasRings={hasRings} onRings={setRings} onSelect={select} onJump={jump} />
              </>
            )}
          </div>
        }
      />
      <PinDialogs pins={pins} />
      {canShare && <ShareReview review={review} shapes={shapes} open={isSharing} onClose={() => setSharing(false)} />}
    </PageBackground>
  )
})

/** Names come once the file of shapes is there. */
function useShapes(): readonly ShapeRule[] | undefined {
  const loading = useService(shapesProvider)
  const [shapes, setShapes] = useState<readonly ShapeRule[]>()
  useEffect(() => {
    let isOpen = true
    void loading.then((loaded) => isOpen && setShapes(loaded))
    return () => {
      isOpen = false
    }
  }, [loading])
  return shapes
}

const Board = observer(function Board({
  review,
  line,
  hasRings,
}: {
  review: TrainingReviewController
  line: ShownLine | undefined
  hasRings: boolean
}) {
  const { positions, selected, selectedMove: move, analysis, input, details } = review
  const board = positions[selected]!
  const shown =
    line && move && isReviewMistake(move) ? reviewLineOverlay(move, line.kind, line.step, positions) : undefined
  const marks: BoardMark[] = []
  if (analysis && !shown) {
    const best = move?.best
    const isFree = best && !isPass(best) && !board.stoneAt(best.column, best.row)
    if (move && isFree && !move.playedIsBest && !positions[selected - 1]!.stoneAt(best.column, best.row)) {
      marks.push({ ...best, type: 'label', label: 'AI' })
    }
    if (hasRings) marks.push(...mistakeRingMarks(selected, board, input.moves, analysis.moves))
    for (const point of details.get(selected)?.endangered ?? []) marks.push({ ...point, type: 'triangle' })
  }
  const lastMove = lastStoneMove(input.moves.slice(0, selected))?.point ?? null
  return (
    <SquarePlace>
      <BoardView
        dataKey="training.review_board"
        boardSize={board.size}
        stones={shown?.stones ?? board.listPlacedStones()}
        lastMove={shown ? null : lastMove}
        marks={marks}
        {...(shown && { moveNumbers: shown.numbers })}
      />
    </SquarePlace>
  )
})

const Steps = observer(function Steps({
  review,
  onSelect,
}: {
  review: TrainingReviewController
  onSelect: (position: number) => void
}) {
  const { selected, moveCount } = review
  return (
    <div className="flex py-1">
      <MoveSteps isGame name="training.review" at={selected} last={moveCount} onGo={onSelect} />
    </div>
  )
})

function Progress({ done, total }: { done: number; total: number }) {
  const texts = useTexts()
  return (
    <div role="status" className="flex flex-col gap-2 py-4 text-center" data-key="training.analyzing">
      <p>{texts.analyzingXXPositions(done, total)}</p>
      <AccentProgressBar value={total ? done / total : 0} accent="ai" />
    </div>
  )
}

const cloudTexts: Readonly<Record<Exclude<TrainingCloudStep, 'running'>, PlainTextId>> = {
  uploading: 'cloudDeepReviewUploadingThisGame',
  checking: 'cloudDeepReviewGettingReady',
  done: 'cloudReview',
  fellBack: 'cloudReviewUnavailableReviewedOnThis',
}

/** The closer look that goes on while the player reads. */
const RecheckState = observer(function RecheckState({ review }: { review: TrainingReviewController }) {
  const texts = useTexts()
  const { cloudStep, cloudProgress, rechecking } = review
  return (
    <>
      {cloudStep && (
        <p role="status" data-key="training.cloud_line" className="text-sm text-muted">
          {cloudStep === 'running' ? texts.cloudDeepReviewXTheDevice(cloudProgress) : texts[cloudTexts[cloudStep]]}
        </p>
      )}
      {rechecking && (
        <div role="status" data-key="training.recheck" className="flex flex-col gap-1 text-sm text-muted">
          <p>{texts.checkingKeyMovesAgainXX(rechecking.done, rechecking.total)}</p>
          <AccentProgressBar height={6} value={rechecking.done / rechecking.total} accent="ai" />
        </div>
      )}
    </>
  )
})
