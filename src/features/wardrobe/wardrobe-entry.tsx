import { goldTexts } from '#features/gold/texts.ts'
import { Button } from '#ui/kit/button.tsx'
import { EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { wardrobeTexts } from './texts.ts'

export interface WardrobeEntryProps {
  readonly loading: boolean
  readonly failed: boolean
  /** A purchase of last time has had no answer yet. */
  readonly hasPendingPurchase: boolean
  readonly resuming: boolean
  readonly onRetry: () => void
  readonly onResume: () => void
}

/** Stands before the dressing room as long as it can't be entered. */
export function WardrobeEntry({
  loading,
  failed,
  hasPendingPurchase,
  resuming,
  onRetry,
  onResume,
}: WardrobeEntryProps) {
  const texts = useTexts()
  const own = useOwnTexts(wardrobeTexts)
  const gold = useOwnTexts(goldTexts)
  return (
    <Page title={texts.coachOutfits} back="/more" data-key="wardrobe.entry">
      {loading ? (
        <LoadingState />
      ) : failed ? (
        <ErrorState text={own.couldNotLoad} onRetry={onRetry} />
      ) : hasPendingPurchase ? (
        <EmptyState
          title={gold.purchaseWaits}
          action={
            <Button busy={resuming} data-key="wardrobe.retry_purchase" onClick={onResume}>
              {gold.retryPurchase}
            </Button>
          }
        />
      ) : (
        <EmptyState feeling="resting" title={texts.coachOutfitsAreUnavailable} />
      )}
    </Page>
  )
}
