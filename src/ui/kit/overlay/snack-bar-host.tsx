import { observer } from 'mobx-react-lite'
import { useService } from '#ui/services.ts'
import { snackBarsProvider } from './snack-bars.ts'

/** Shows the app's short messages; stands once, after everything else. */
export const SnackBarHost = observer(function SnackBarHost() {
  const snackBars = useService(snackBarsProvider)
  const bar = snackBars.current
  return (
    <div role="status" className="snack-bar-host">
      {bar && (
        <div key={bar.lines.join()} data-key="snack_bar" className="snack-bar">
          <div className="min-w-0 flex-1 py-3">
            {bar.lines.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </div>
          {bar.action && (
            <button
              type="button"
              onClick={() => {
                snackBars.dismiss()
                bar.action?.run()
              }}
            >
              {bar.action.label}
            </button>
          )}
        </div>
      )}
    </div>
  )
})
