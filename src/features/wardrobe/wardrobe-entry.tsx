import { goldTexts } from '#features/gold/texts.ts'
import type { Answer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { Button } from '#ui/kit/button.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { wardrobeTexts } from './texts.ts'

export interface WardrobeEntryProps {
  readonly isOpen: Answer<boolean>
  /** A purchase of last time has had no answer yet. */
  readonly hasPendingPurchase: boolean
  readonly resuming: boolean
  readonly onResume: () => void
}

/** Stands before the dressing room as long as it can't be entered. */
export function WardrobeEntry({ isOpen, hasPendingPurchase, resuming, onResume }: WardrobeEntryProps) {
  const texts = useTexts()
  const own = useOwnTexts(wardrobeTexts)
  const gold = useOwnTexts(goldTexts)
  return (
    <Page title={texts.coachOutfits} back="/more" data-key="wardrobe.entry">
      <Answered answer={isOpen} failure={own.couldNotLoad}>
        {(sells) =>
          sells && hasPendingPurchase ? (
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
          )
        }
      </Answered>
    </Page>
  )
}
