import { ApiRequestError } from '#core/net/failure.ts'
import { ErrorState } from '#ui/kit/message.tsx'
import { useSay, useTexts } from '#ui/texts.ts'
import { dailyFailureMessage } from './daily-problems.ts'

/** Why there is nothing to solve today, and what to name when asking for help. */
export function DailyFailure({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const texts = useTexts()
  const say = useSay()
  const requestId = error instanceof ApiRequestError ? error.requestId : undefined
  return (
    <>
      <ErrorState text={say(dailyFailureMessage(error))} onRetry={onRetry} />
      {requestId && <p className="p-4 text-center text-xs text-muted select-text">{texts.requestIdX(requestId)}</p>}
    </>
  )
}
