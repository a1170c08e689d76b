import { ListRow } from '#ui/kit/list.tsx'
import { ConfirmDialog } from '#ui/kit/overlay/confirm.tsx'
import { Sheet } from '#ui/kit/overlay/dialog.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ReviewMode } from '../analysis-service.ts'

interface AnalysisRequestProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly modes: readonly ReviewMode[]
  /** Without a mode for a quick look. */
  readonly onChoose: (mode?: ReviewMode) => void
}

/** Asks before one of the player's analyses is used, and how thorough it shall be. */
export function AnalysisRequest({ open, onClose, modes, onChoose }: AnalysisRequestProps) {
  const texts = useTexts()
  if (!modes.length) {
    return (
      <ConfirmDialog
        open={open}
        onClose={onClose}
        title={texts.generateDetailedAnalysisAsk}
        message={texts.detailedAnalysisUsesOneCloudAnalysis}
        confirm={texts.use1Quota}
        confirmKey="review.request_confirm"
        onConfirm={() => onChoose()}
      />
    )
  }
  return (
    <Sheet open={open} onClose={onClose} title={texts.reviewChooser('chooseMode')} data-key="review.choose_mode">
      <p className="px-4 pb-2 text-sm text-muted">{texts.reviewChooser('modeCost')}</p>
      {modes.map((mode) => (
        <ListRow
          key={mode}
          title={texts.reviewChooser(`${mode}Mode`)}
          data-key={`review.choose_mode.${mode}`}
          onClick={() => onChoose(mode)}
        />
      ))}
    </Sheet>
  )
}
