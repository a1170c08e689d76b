import { type ComponentType, useEffect, useEffectEvent, useReducer } from 'react'
import { pause } from '#core/alarm.ts'
import { fetchCode } from '#core/fetch-code.ts'
import { useService } from '#ui/services.ts'
import { snackBarsProvider } from './snack-bars.ts'

const all: { fetch(): Promise<void> }[] = []

/** A view whose code is kept out of the first load. */
export class LateCode<Props> {
  View: ComponentType<Props> | undefined

  constructor(private readonly load: () => Promise<{ readonly default: ComponentType<Props> }>) {
    all.push(this)
  }

  async fetch(): Promise<void> {
    this.View = (await fetchCode(this.load)).default
  }
}

/** To be called before the first one opens: that may be the dialog that tells of a lost connection. */
export function loadOverlays() {
  return Promise.allSettled(all.map((code) => code.fetch()))
}

interface Closable {
  readonly open?: boolean
  readonly onClose: (done: false) => void
}

/** In milliseconds. */
const retryPause = 5000

const noConnection = 'cantConnectCheckYourConnectionAnd'

/** Shows such a view. Should its code not come, the player is told and it counts as closed: the next tap asks again. */
export function LateView<Props extends Closable>({ code, props }: { code: LateCode<Props>; props: Props }) {
  const { open = true, onClose } = props
  const snackBars = useService(snackBarsProvider)
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const giveUp = useEffectEvent((error: unknown) => {
    console.warn(`A view did not come: ${error}`)
    // After an update of the app its old files may be gone for good.
    snackBars.show(noConnection, () => location.reload())
    onClose(false)
  })
  useEffect(() => {
    if (!open || code.View) return
    let isOver = false
    const fetchView = async () => {
      await code.fetch().catch((error) => isOver || giveUp(error))
      // Some questions cannot be closed.
      while (!code.View && !isOver) {
        await pause(retryPause)
        if (!isOver) await code.fetch().catch(() => {})
      }
      if (isOver) return
      if (snackBars.current?.what === noConnection) snackBars.dismiss()
      redraw()
    }
    void fetchView()
    return () => {
      isOver = true
    }
  }, [open, code, snackBars])
  return code.View && <code.View {...props} />
}
