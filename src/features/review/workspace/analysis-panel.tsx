import { Search, TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { worstMistakes } from '#core/engine/judged-move.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { GameCurve, type WinRatePoint } from '#ui/kit/charts/game-curve.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { LoadingBar } from '#ui/kit/loading-bar.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { curvePoints, type ReviewAnalysis, type ReviewKeyMove } from '../analysis.ts'
import { lossFacts } from '../remarks.ts'
import type { AnalysisFailure, GameAnalysis } from './game-analysis.ts'
import { biggestMistakeOf, titleOfPlay } from './records.ts'
import type { ReviewController } from './review-controller.ts'
import { workspaceTexts } from './texts.ts'

const failureTexts: Readonly<Record<AnalysisFailure, PlainTextId>> = {
  quotaExhausted: 'todaysCloudQuickAnalysisQuotaIs',
  concurrencyLimit: 'anotherCloudAnalysisIsAlreadyRunning',
  retryExhausted: 'thisAnalysisHasReachedItsRetry',
  timeout: 'thisPageStoppedWaitingTheServer',
  serviceUnavailable: 'theAnalysisServiceIsTemporarilyUnavailable',
  unknown: 'analysisIsTemporarilyUnavailableTryAgain',
}

interface AnalysisPanelProps {
  readonly review: ReviewController
  readonly names: Readonly<Record<StoneColor, string>>
  readonly onRequest: () => void
  readonly onKeyMove: (moveNumber: number) => void
}

/** What is known of the game as a whole, or how far it is from being known. */
export const AnalysisPanel = observer(function AnalysisPanel(props: AnalysisPanelProps) {
  const texts = useTexts()
  const { analysis } = props.review
  // What this device found in place of the server has a card of its own.
  const isElsewhere = analysis?.isOutOfQuota === true
  if (!analysis || (isElsewhere && !analysis.found)) return null
  return (
    <AppCard data-key="review.analysis_panel" className="flex flex-col gap-2 p-4">
      <h2 className="font-display text-lg font-semibold">{texts.gameAnalysis}</h2>
      {analysis.state !== 'ready' && !isElsewhere && (
        <div role="status" className="flex flex-col gap-3">
          <Waiting analysis={analysis} onRequest={props.onRequest} />
        </div>
      )}
      {analysis.found && <ReadyAnalysisView {...props} found={analysis.found} />}
    </AppCard>
  )
})

const Waiting = observer(function Waiting({ analysis, onRequest }: { analysis: GameAnalysis; onRequest: () => void }) {
  const texts = useTexts()
  const own = useOwnTexts(workspaceTexts)
  const { state } = analysis
  switch (state) {
    case 'idle':
      if (analysis.isEmpty) return <p>{own.nothingPlayed}</p>
      if (analysis.isUnchecked) return <p>{texts.cloudAnalysisForUploadedRecordsWill}</p>
      return (
        <p>{analysis.canRequest ? texts.generateAnalysisWhenYouNeedIt : texts.cloudGameAnalysisIsUnavailableFor}</p>
      )
    case 'lookingUp':
    case 'requesting':
      return (
        <p className="flex items-center gap-3">
          <StonesTurning className="flex-none text-[20px]" />
          {state === 'lookingUp' ? texts.lookingForAnExistingAnalysis : texts.submittingTheAnalysisRequest}
        </p>
      )
    case 'queued':
    case 'running':
      return <AnalysisProgressView analysis={analysis} />
    default:
      return <Failure analysis={analysis} onRequest={onRequest} />
  }
})

/** Why there is no analysis. Where the server gives none, this device may have a look. */
const Failure = observer(function Failure({ analysis, onRequest }: { analysis: GameAnalysis; onRequest: () => void }) {
  const texts = useTexts()
  const { failure = 'unknown', hasDeviceFailed, isKept, found } = analysis
  return (
    <>
      <p>{hasDeviceFailed ? texts.theQuickCheckCouldntRunOn : texts[failureTexts[failure]]}</p>
      <div className="flex flex-wrap gap-2">
        <Button size="small" data-key="review.retry_analysis" onClick={onRequest}>
          {texts.retry}
        </Button>
        {isKept && !found && <QuickCheckButton analysis={analysis} />}
      </div>
    </>
  )
})

const QuickCheckButton = observer(function QuickCheckButton({ analysis }: { analysis: GameAnalysis }) {
  const texts = useTexts()
  const isRunning = analysis.state === 'running'
  return (
    <Button
      kind="secondary"
      size="small"
      icon={<Search />}
      busy={isRunning}
      data-key="review.quotaSummary.run"
      onClick={analysis.reviewHere}
    >
      {isRunning ? texts.checkingOnThisDevice : texts.quickCheckOnThisDevice}
    </Button>
  )
})

const mostSwings = 6

interface QuotaSummaryProps extends Pick<AnalysisPanelProps, 'onKeyMove'> {
  readonly analysis: GameAnalysis
}

/** When the server gives no more today, this device finds what cost the player most. */
export const QuotaSummary = observer(function QuotaSummary({ analysis, onKeyMove }: QuotaSummaryProps) {
  const texts = useTexts()
  const { game, own, hasDeviceFailed } = analysis
  const { size } = game.record
  const swings = own?.by === 'device' ? worstMistakes(own.keyMoves, game.viewer).slice(0, mostSwings) : undefined
  return (
    <AppCard data-key="review.quotaSummary" className="flex flex-col gap-3 p-4">
      <p>{texts[failureTexts.quotaExhausted]}</p>
      {swings ? (
        <div>
          <h3 className="pb-1 text-sm font-semibold">
            {swings.length ? texts.yourBiggestSwings(swings.length) : texts.noBigSwingsFoundNicelyPlayed}
          </h3>
          {swings.map((move) => (
            <ListRow
              key={move.moveNumber}
              data-key={`review.quotaSummary.move.${move.moveNumber}`}
              title={titleOfPlay(move.moveNumber, move, size, texts)}
              subtitle={lossFacts(move, texts).join(' · ')}
              onClick={() => onKeyMove(move.moveNumber)}
            />
          ))}
        </div>
      ) : (
        <div role="status" className="flex flex-col items-start gap-1">
          <QuickCheckButton analysis={analysis} />
          {hasDeviceFailed && <p className="text-sm text-muted">{texts.theQuickCheckCouldntRunOn}</p>}
        </div>
      )}
    </AppCard>
  )
})

const isKnown = (percent: number) => percent >= 1 && percent <= 99

/** How far an analysis is that is on its way. */
function progressText({ state, progress }: GameAnalysis, texts: AppLocalizations): string {
  if (isKnown(progress)) return texts.analysisProgressX(progress)
  return state === 'queued' ? texts.analysisIsQueuedYouCanKeep : texts.analysisIsRunningYouCanKeep
}

const AnalysisProgressView = observer(function AnalysisProgressView({ analysis }: { analysis: GameAnalysis }) {
  const texts = useTexts()
  const { progress } = analysis
  return (
    <div className="flex flex-col gap-2">
      <p>{progressText(analysis, texts)}</p>
      {isKnown(progress) ? (
        <AccentProgressBar label={texts.gameAnalysis} height={8} value={progress / 100} accent="ai" />
      ) : (
        <LoadingBar />
      )}
    </div>
  )
})

const ReadyAnalysisView = observer(function ReadyAnalysisView({
  review,
  found,
  names,
  onRequest,
  onKeyMove,
}: AnalysisPanelProps & { found: ReviewAnalysis }) {
  const texts = useTexts()
  const { analysis, keyMoves, keyMove, filter } = review
  const { curve, isComplete, by, isUnguided } = found
  const mayHaveMissed = by === 'quick' || (by === 'review' && !isComplete)
  const { winrateBlack, scoreLeadBlack } = curve.at(-1) ?? {}
  const points = useMemo(() => curvePoints(curve), [curve])
  const byPoints = filter.sort === 'scoreLoss'
  const worst = keyMove ? undefined : biggestMistakeOf(keyMoves, byPoints)
  return (
    <>
      <h3 className="text-sm font-semibold">{texts.finalPositionSummary}</h3>
      <div className="text-sm text-muted tabular-nums">
        {winrateBlack !== undefined && <p>{texts.finalBlackWinrateX((100 * winrateBlack).toFixed(1))}</p>}
        {scoreLeadBlack !== undefined && <p>{texts.finalScoreLeadX(scoreLeadBlack.toFixed(1))}</p>}
      </div>
      {points.filter(({ winRate }) => winRate !== undefined).length < 2 ? (
        <p className="pt-1">{texts.onlyFinalPositionDataIsAvailable}</p>
      ) : (
        <>
          <h3 className="pt-1 text-sm font-semibold">{texts.winrateCurve}</h3>
          <Curve review={review} names={names} points={points} />
        </>
      )}
      {worst && <BiggestMistakeCard keyMove={worst} byPoints={byPoints} onTap={() => onKeyMove(worst.moveNumber)} />}
      <h3 className="pt-1 text-sm font-semibold">{texts.reviewChooser('other')}</h3>
      <p className="text-sm text-muted">{texts.reviewChooser(isComplete ? 'covered' : 'partial')}</p>
      {!keyMoves.length && <p className="text-sm text-muted">{texts.reviewChooser('empty')}</p>}
      {isUnguided && <p className="text-sm text-muted">{texts.coachReviewPhase('unsupported')}</p>}
      {mayHaveMissed && analysis?.state === 'ready' && (
        <Button
          kind="secondary"
          size="small"
          className="mt-1 self-start"
          data-key="review.request_analysis"
          onClick={onRequest}
        >
          {texts.generateDetailedAnalysis}
        </Button>
      )}
    </>
  )
})

interface CurveProps extends Pick<AnalysisPanelProps, 'review' | 'names'> {
  readonly points: readonly WinRatePoint[]
}

const Curve = observer(function Curve({ review, names, points }: CurveProps) {
  const texts = useTexts()
  const { game, last, at, keyMoves, mode } = review
  const marks = useMemo(
    () => keyMoves.map(({ moveNumber, grade }) => ({ move: moveNumber, quality: grade })),
    [keyMoves],
  )
  return (
    <GameCurve
      label={texts.winrateCurve}
      className="h-40"
      points={points}
      last={last}
      current={at}
      side={game?.viewer ?? 'black'}
      names={names}
      marks={marks}
      {...(mode === 'browse' && { onSeek: review.go })}
    />
  )
})

interface BiggestMistakeCardProps {
  readonly keyMove: ReviewKeyMove
  readonly byPoints: boolean
  readonly onTap: () => void
}

/** Where to look first, while nothing else is looked at. */
function BiggestMistakeCard({ keyMove, byPoints, onTap }: BiggestMistakeCardProps) {
  const texts = useTexts()
  const { moveNumber, color, scoreLoss, winrateLoss } = keyMove
  const loss =
    byPoints && scoreLoss !== undefined
      ? texts.lostXPts(scoreLoss.toFixed(1))
      : texts.winrateLossX((100 * winrateLoss).toFixed(1))
  return (
    <div
      data-key="review.biggest_mistake"
      className="mt-1 flex flex-wrap items-center gap-x-3 gap-y-2 rounded-[10px] border border-amber/30 bg-amber-soft/35 p-3"
    >
      <TriangleAlert aria-hidden className="size-5 flex-none text-amber" />
      <p className="min-w-0 flex-[1_1_9rem] text-sm font-semibold">
        {texts.gameMistake} ({texts.moveXX(moveNumber, texts[color])})
        <span className="block text-xs font-medium text-amber">{loss}</span>
      </p>
      <Button kind="soft" size="small" data-key="review.biggest_mistake_go" onClick={onTap}>
        {texts.viewWorstBlunder}
      </Button>
    </div>
  )
}
