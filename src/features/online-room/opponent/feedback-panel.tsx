import { Check, Flag, ThumbsUp } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { PlainTextId } from '#core/l10n/table.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { OpponentFeedback } from './feedback.ts'
import type { OpponentFeedbackKind } from './opponent-profile.ts'
import { opponentServiceProvider } from './opponent-service.ts'
import { ReportDialog } from './report-dialog.tsx'

const given: Readonly<Record<OpponentFeedbackKind, PlainTextId>> = {
  praise: 'opponentPraised',
  report: 'reportReceivedWellReviewItAs',
  unknown: 'feedbackRecorded',
}

/** After a game: a kind word for the opponent, or a report. One of the two, once. */
export const OpponentFeedbackPanel = observer(function OpponentFeedbackPanel({ roomId }: { roomId: string }) {
  const texts = useTexts()
  const service = useService(opponentServiceProvider)
  const known = useAnswer(['opponent', roomId, 'feedback'], () => service.feedback(roomId))
  const feedback = useController(() => new OpponentFeedback(service, roomId), roomId)
  const { submitting } = feedback
  if (known.data) {
    return (
      <p data-key="game_result.feedback_given" className="flex items-center justify-center gap-1.5 text-sm text-muted">
        <Check aria-hidden className="size-4 flex-none" />
        {texts[given[known.data]]}
      </p>
    )
  }
  return (
    <div>
      <div className="abreast gap-2">
        <Button
          kind="quiet"
          size="small"
          icon={<ThumbsUp />}
          className="px-3! text-muted"
          disabled={submitting.isRunning}
          busy={submitting.running === 'praise'}
          data-key="game_result.praise"
          onClick={() => feedback.praise(known.refresh)}
        >
          {texts.praiseOpponent}
        </Button>
        <Button
          kind="quiet"
          size="small"
          icon={<Flag />}
          className="px-3! text-muted"
          disabled={submitting.isRunning}
          busy={submitting.running === 'report'}
          data-key="game_result.report"
          onClick={feedback.askForReport}
        >
          {texts.reportOpponent}
        </Button>
      </div>
      {submitting.error !== undefined && (
        <p role="alert" className="mt-1 text-sm text-red">
          {texts.theActionFailedTryAgainLater}
        </p>
      )}
      <ReportDialog
        open={feedback.isReporting}
        onClose={feedback.closeReport}
        onSubmit={(reason, detail) => feedback.report({ reason, detail }, known.refresh)}
      />
    </div>
  )
})
