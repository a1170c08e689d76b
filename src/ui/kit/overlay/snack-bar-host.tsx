import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { snackBarsProvider } from './snack-bars.ts'

/** Shows the app's short messages; stands once, after everything else. */
export const SnackBarHost = observer(function SnackBarHost() {
  const texts = useTexts()
  const say = useSay()
  const snackBars = useService(snackBarsProvider)
  const { current } = snackBars
  const text = current && say(current.what)
  return (
    // A status is polite anyway, but only what says so stays within reach of a screen reader while a dialog is open.
    <div role="status" aria-live="polite" className="snack-bar-host">
      {current && (
        <div key={text} data-key="snack_bar" className="snack-bar">
          <p className="min-w-0 flex-1 py-3 whitespace-pre-line">{text}</p>
          {current.run && (
            <button
              type="button"
              onClick={() => {
                snackBars.dismiss()
                current.run?.()
              }}
            >
              {say(current.label)}
            </button>
          )}
          {current.decline && (
            <button type="button" aria-label={texts.decline} onClick={current.decline}>
              <X className="size-5" />
            </button>
          )}
        </div>
      )}
    </div>
  )
})
