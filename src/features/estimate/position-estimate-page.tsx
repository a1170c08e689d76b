import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { PositionEstimateController, type PositionEstimateLoadState } from '#core/engine/estimate/controller.ts'
import { positionEstimatorProvider } from '#core/engine/estimate/estimator.ts'
import { type AuthoritativeGameState, positionReached } from '#core/engine/estimate/game-state.ts'
import type { PositionEstimate } from '#core/engine/estimate/position-estimate.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { BoardView } from '#ui/board/board-view.tsx'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { estimateNotice } from './notice.ts'
import { ownershipMarks } from './ownership-markers.ts'
import { EstimateSummaryCard } from './summary-card.tsx'

export interface PositionEstimatePageProps {
  /** The position to judge. */
  readonly state: AuthoritativeGameState
  /** For a game that goes on under the page: the position it has reached, observably; throws when there is none. */
  readonly currentState?: () => AuthoritativeGameState
  /** Also marks the points that are nobody's. */
  readonly showNeutral?: boolean
  /** Closes the page, for screens that lay it over themselves. */
  readonly onBack?: () => void
}

/** Each way to end has a button of its own. */
const retryKeys: Readonly<Partial<Record<PositionEstimateLoadState, string>>> = {
  unavailable: 'ai.estimate_retry',
  failed: 'ai.estimate_failed_retry',
  cancelled: 'ai.estimate_cancelled_retry',
  timedOut: 'ai.estimate_timeout_retry',
}

/** Whose each point is, as the engine of this device sees it. */
export const PositionEstimatePage = observer(function PositionEstimatePage(props: PositionEstimatePageProps) {
  const { state, currentState, showNeutral = true, onBack } = props
  const texts = useTexts()
  const estimator = useService(positionEstimatorProvider)
  const lifecycle = useService(lifecycleProvider)
  const [estimate] = useState(() => new PositionEstimateController(estimator, lifecycle, state, currentState))
  useEffect(() => estimate.start(), [estimate])

  const { load, preparation, request, result } = estimate
  const notice = estimateNotice(estimate)
  return (
    <Page title={texts.positionEstimate} back="/ai/local/setup" onBack={onBack} width="full">
      {result && !estimate.isStale ? (
        <Result state={request} estimate={result} showNeutral={showNeutral} />
      ) : (
        <div className="m-auto flex w-full max-w-120 flex-col gap-4">
          {estimate.isStale && (
            <Notice dataKey="ai.estimate_stale" text={texts.theGameHasMovedOnThis(request.moves.length)}>
              <Button kind="soft" size="small" onClick={estimate.refresh}>
                {texts.estimateLatestPosition}
              </Button>
            </Notice>
          )}
          {load === 'running' && <Preparing progress={preparation.progress} onCancel={estimate.cancel} />}
          {notice && (
            <Notice text={texts[notice]}>
              <Button kind="secondary" size="small" data-key={retryKeys[load]} onClick={estimate.retry}>
                {texts.retry}
              </Button>
            </Notice>
          )}
          {estimate.hasNoPosition && <Notice text={texts.boardEstimateFailed} />}
        </div>
      )}
    </Page>
  )
})

function Notice({ text, children, dataKey }: { text: string; children?: ReactNode; dataKey?: string }) {
  return (
    <AppCard data-key={dataKey} className="flex flex-col items-center gap-4 p-6 text-center">
      <p className="text-balance">{text}</p>
      {children}
    </AppCard>
  )
}

/** The download of what the engine needs, and then its thinking. */
function Preparing({ progress, onCancel }: { progress: number | undefined; onCancel: () => void }) {
  const texts = useTexts()
  const text =
    progress === undefined
      ? texts.estimatingThePosition
      : texts.automaticallyDownloadingPositionEstimateResourcesX(Math.round(progress * 100))
  return (
    <AppCard role="status" className="flex flex-col items-center gap-4 p-6 text-center">
      <StonesTurning className="text-[40px]" />
      <p>{text}</p>
      {progress !== undefined && <AccentProgressBar value={progress} label={text} accent="ai" />}
      <Button kind="secondary" size="small" onClick={onCancel}>
        {texts.cancel}
      </Button>
    </AppCard>
  )
}

function Result({
  state,
  estimate,
  showNeutral,
}: {
  state: AuthoritativeGameState
  estimate: PositionEstimate
  showNeutral: boolean
}) {
  const stones = useMemo(() => positionReached(state).stones, [state])
  const { size, moves } = state
  const marks = useMemo(
    () => ownershipMarks(size, showNeutral, estimate.ownership, stones),
    [size, showNeutral, estimate, stones],
  )
  return (
    <div className="flex flex-col items-center justify-center gap-4 md:landscape:flex-row-reverse md:landscape:items-start">
      <div className="w-full max-w-120 flex-none md:landscape:w-80">
        <EstimateSummaryCard estimate={estimate} />
      </div>
      {/* All of it is in sight at once, where the screen is not too small for that. */}
      <div className="w-full max-w-[max(22rem,100dvh-31.5rem)] min-w-0 md:landscape:max-w-[calc(100dvh-5.5rem)]">
        <BoardView
          dataKey="ai.estimate_board"
          boardSize={size}
          stones={stones}
          dimmedPoints={estimate.deadStones}
          lastMove={moves.at(-1)?.point}
          perspective={false}
          cornerRadius={10}
          marks={marks}
        />
      </div>
    </div>
  )
}
