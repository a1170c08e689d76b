import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { useTexts } from '#ui/texts.ts'
import type { TrainingPassReason } from './pass-check.ts'
import type { TrainingGameController } from './training-play.ts'

interface PanelProps {
  readonly play: TrainingGameController
}

function Panel({
  dataKey,
  title,
  children,
  actions,
}: {
  dataKey: string
  title: string
  children?: ReactNode
  actions: ReactNode
}) {
  return (
    <AppCard role="alert" data-key={dataKey} className="flex flex-col gap-3 p-4">
      <div className="flex flex-col gap-1">
        <h2 className="font-semibold">{title}</h2>
        {children}
      </div>
      <div className="flex flex-wrap gap-2 *:flex-auto *:px-3">{actions}</div>
    </AppCard>
  )
}

/** The player has just lost much, and may take it back. */
export const MistakeAlertPanel = observer(function MistakeAlertPanel({ play }: PanelProps) {
  const texts = useTexts()
  const { mistake, game } = play
  if (!mistake) return null
  const { pointsLost = 0, winRateLoss = 0, better } = mistake
  const point = better && formatPointLabel(game.board.size, better.column, better.row)
  return (
    <Panel
      dataKey="training.guide_offer"
      title={texts.thisMoveLostAboutXPoints(pointsLost.toFixed(1), (100 * winRateLoss).toFixed(0))}
      actions={
        <>
          <Button data-key="training.guide_retry" onClick={play.takeBackMistake}>
            {texts.retryThisMove}
          </Button>
          <Button kind="secondary" data-key="training.guide_continue" onClick={play.continueAfterMistake}>
            {texts.playOn}
          </Button>
        </>
      }
    >
      {point && <p className="text-muted">{texts.aiSuggestsXMarkedOnThe(point)}</p>}
    </Panel>
  )
})

const passReasonTexts: Readonly<Record<TrainingPassReason, PlainTextId>> = {
  ownAtari: 'yourStonesAreInAtariAnd',
  canCapture: 'youCanStillCaptureStones',
  ko: 'theKoIsNotFinished',
  movesLeft: 'thereAreStillPointsWorthPlaying',
}

/** What speaks against passing, before the pass is played. */
export const PassPanel = observer(function PassPanel({ play }: PanelProps) {
  const texts = useTexts()
  const { passWarning } = play
  if (!passWarning) return null
  return (
    <Panel
      dataKey="training.pass_offer"
      title={texts.beforeYouPass}
      actions={
        <>
          <Button data-key="training.pass_play_on" onClick={play.dismissPassWarning}>
            {texts.playOn}
          </Button>
          <Button kind="secondary" data-key="training.pass_anyway" onClick={play.commitTrainingPass}>
            {texts.passAnyway}
          </Button>
          {passWarning.suggestion && (
            <Button kind="quiet" data-key="training.pass_show" onClick={play.showSuggestion}>
              {texts.showMe}
            </Button>
          )}
        </>
      }
    >
      {passWarning.reasons.map((reason) => (
        <p key={reason}>· {texts[passReasonTexts[reason]]}</p>
      ))}
    </Panel>
  )
})

/** How the second try went, against the game as it was. */
export const RetryPanel = observer(function RetryPanel({ play, onBack }: PanelProps & { onBack: () => void }) {
  const texts = useTexts()
  const { retryResult = 0, isRetryShown, checkpoint, bestRetryResults } = play
  if (!isRetryShown) return null
  const points = Math.abs(retryResult).toFixed(1)
  const best = checkpoint && bestRetryResults.get(checkpoint.moveNumber)
  const title =
    Math.abs(retryResult) < 0.5
      ? texts.aboutTheSameAsTheGame
      : retryResult > 0
        ? texts.xPointsBetterThanTheGame(points)
        : texts.xPointsWorseThanTheGame(points)
  return (
    <Panel
      dataKey="training.retry_result"
      title={title}
      actions={
        <>
          <Button data-key="training.retry_again" onClick={play.retryFromCheckpoint}>
            {texts.onceMore}
          </Button>
          <Button kind="secondary" data-key="training.retry_play_on" onClick={play.playOnAfterRetry}>
            {texts.finishTheGame}
          </Button>
          <Button kind="quiet" data-key="training.retry_back" onClick={onBack}>
            {texts.backToTheReview}
          </Button>
        </>
      }
    >
      {best !== undefined && (
        <p className="text-muted">{texts.bestXPoints(`${best >= 0 ? '+' : '−'}${Math.abs(best).toFixed(1)}`)}</p>
      )}
    </Panel>
  )
})
