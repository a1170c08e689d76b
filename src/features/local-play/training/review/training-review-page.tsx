import { GraduationCap, Pin, PinOff, RotateCcw, Share2, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { lastStoneMove } from '#core/go/stone.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { type ShapeRule, shapesProvider } from '#features/review/move-names/shapes.ts'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import { type BoardMark, BoardView } from '#ui/board/board-view.tsx'
import { useController } from '#ui/controller.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { WinRateChart } from '#ui/kit/charts/win-rate-chart.tsx'
import { SwitchRow } from '#ui/kit/fields/switch-row.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { ErrorState } from '#ui/kit/message.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import {
  effectiveGrade,
  isPass,
  isReviewMistake,
  type MoveAnalysis,
  type TrainingReviewGrade,
} from '../data/analysis.ts'
import { logFailure, trainingStoresProvider } from '../data/training-store.ts'
import { openTrainingSessionProvider, TrainingEngine } from '../engine/training-engine.ts'
import { useTrainee, useTrainingPath } from '../trainee.ts'
import { cloudReviewServiceProvider } from './cloud-recheck.ts'
import { buildTrainingPin, PinBoard } from './pin-board.ts'
import { PinDialogs } from './pin-dialogs.tsx'
import { moveRemarkLines } from './remarks.ts'
import { practiceFromReviewMove } from './retry.ts'
import {
  gradeColorOf,
  mistakeRingMarks,
  type ReviewLineKind,
  reviewLineOverlay,
  reviewLinePoints,
} from './review-board.ts'
import { ShareReview } from './share-review.tsx'
import { TrainingSummaryCard } from './summary-card.tsx'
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

interface ShownLine {
  readonly kind: ReviewLineKind
  readonly step: number
}

/** Names come once the file of shapes is there. */
function useShapes(): readonly ShapeRule[] | undefined {
  const loading = useService(shapesProvider)
  const [shapes, setShapes] = useState<readonly ShapeRule[]>()
  useEffect(() => {
    let isOpen = true
    loading.then((loaded) => isOpen && setShapes(loaded), logFailure('Training.shapes'))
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

const gradeTexts: Readonly<Record<TrainingReviewGrade, PlainTextId>> = {
  good: 'good',
  inaccuracy: 'inaccuracy',
  mistake: 'mistake',
  blunder: 'blunder',
}

/** What a move cost and what would have been better, in one line. */
function reviewMoveDetails(move: MoveAnalysis, boardSize: number, texts: AppLocalizations): string {
  const { played, best, playedIsBest, loss, scoreLoss = 0 } = move
  const labelOf = (point: typeof played) => point && formatPointLabel(boardSize, point.column, point.row)
  return [
    labelOf(played) ?? texts.pass,
    texts.winrateLossX((100 * loss).toFixed(1)),
    ...(scoreLoss >= 0.5 ? [texts.lostXPts(scoreLoss.toFixed(1))] : []),
    texts[gradeTexts[effectiveGrade(move)]],
    ...(best && !isPass(best) && !playedIsBest ? [texts.recommendedMoveX(labelOf(best)!)] : []),
  ].join(' · ')
}

const titleOf = ({ moveNumber, color }: MoveAnalysis, texts: AppLocalizations) => texts.moveXX(moveNumber, texts[color])

interface SelectedMoveProps {
  readonly review: TrainingReviewController
  readonly pins: PinBoard
  readonly shapes: readonly ShapeRule[] | undefined
  readonly line: ShownLine | undefined
  readonly onLine: (line: ShownLine | undefined) => void
}

/** The verdict on the move that the board shows, and what can be done about it. */
const SelectedMove = observer(function SelectedMove({ review, pins, shapes, line, onLine }: SelectedMoveProps) {
  const texts = useTexts()
  const { selectedMove: move, positions, details } = review
  if (!move) return null
  const detail = details.get(move.moveNumber)
  const before = positions[move.moveNumber - 1]!
  return (
    <AppCard data-key="training.selected_move" className="flex flex-col gap-2 p-4">
      <h2 className="flex items-center gap-2 font-semibold">
        <span aria-hidden className="size-3 flex-none rounded-full" style={{ background: gradeColorOf(move) }} />
        {titleOf(move, texts)}
        {move.rechecked && <span className="text-sm font-normal text-muted">({texts.checked})</span>}
      </h2>
      <p data-key="training.move_details">{reviewMoveDetails(move, before.size, texts)}</p>
      {moveRemarkLines({ move, before, detail, shapes }, texts).map((remark) => (
        <p key={remark} className="text-sm text-muted">
          {remark}
        </p>
      ))}
      {isReviewMistake(move) && <LineControls move={move} line={line} onLine={onLine} />}
      <MoveActions review={review} pins={pins} move={move} />
    </AppCard>
  )
})

/** Plays out on the board what would have been better, or what the mistake allows. */
function LineControls({ move, line, onLine }: { move: MoveAnalysis } & Pick<SelectedMoveProps, 'line' | 'onLine'>) {
  const texts = useTexts()
  if (!line) {
    return (
      <div className="flex flex-wrap gap-2 *:flex-1">
        {move.bestLine.length > 0 && (
          <Button kind="soft" data-key="training.line_ai" onClick={() => onLine({ kind: 'ai', step: 1 })}>
            {texts.aiLine}
          </Button>
        )}
        {move.punishLine.length > 0 && (
          <Button kind="soft" data-key="training.line_punish" onClick={() => onLine({ kind: 'punish', step: 1 })}>
            {texts.punishLine}
          </Button>
        )}
      </div>
    )
  }
  const { kind, step } = line
  const length = reviewLinePoints(move, kind).length
  return (
    <div className="flex items-center gap-2">
      <MoveSteps name="training.line" at={step} first={1} last={length} onGo={(step) => onLine({ kind, step })}>
        <span role="status" className="flex-1 text-center text-sm font-semibold">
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
}: Pick<SelectedMoveProps, 'review' | 'pins'> & { move: MoveAnalysis }) {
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

interface FindingsProps {
  readonly review: TrainingReviewController
  readonly hasRings: boolean
  readonly onRings: (isOn: boolean) => void
  readonly onSelect: (position: number) => void
  /** Shows what is said of the move, too. */
  readonly onJump: (position: number) => void
}

/** The whole game: its curve, its mistakes, and how well it was played. */
const Findings = observer(function Findings({ review, hasRings, onRings, onSelect, onJump }: FindingsProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const path = useTrainingPath()
  const { analysis, summary, ownMistakes, newMistakes, selected, moveCount, input } = review
  if (!analysis || !summary) return null
  const blunders = ownMistakes.filter((move) => effectiveGrade(move) === 'blunder')
  const numbersOf = (moves: readonly MoveAnalysis[]) => new Set(moves.map(({ moveNumber }) => moveNumber))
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
            title={titleOf(move, texts)}
            subtitle={reviewMoveDetails(move, input.config.boardSize, texts)}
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
