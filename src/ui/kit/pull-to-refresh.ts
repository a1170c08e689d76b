import { type RefObject, useEffect, useRef, useState } from 'react'
import { clamp } from '#core/clamp.ts'
import { useService } from '../services.ts'
import { snackBarsProvider } from './overlay/snack-bars.ts'

const triggerPixels = 72

/** Tells the player when nothing new came: what is there stays, and would look like news. */
export function useToldRefresh(refresh?: () => Promise<unknown>): () => Promise<void> {
  const snackBars = useService(snackBarsProvider)
  return async () => {
    if ((await refresh?.()) === false) snackBars.show('failedToLoadPleaseTryAgain')
  }
}

/** Lets a scrolled list be pulled down at its top. Tells how far it is pulled, from 0 to 1, and whether it refreshes. */
export function usePullToRefresh(scroller: RefObject<HTMLElement | null>, onRefresh?: () => Promise<unknown>) {
  const [pull, setPull] = useState(0)
  const [refreshing, setRefreshing] = useState(false)
  const refresh = useRef(onRefresh)
  useEffect(() => {
    refresh.current = onRefresh
  })
  const enabled = onRefresh !== undefined && !refreshing

  useEffect(() => {
    const element = scroller.current
    if (!element || !enabled) return
    let startY: number | undefined
    let pulled = 0
    const listeners = new AbortController()
    const listen = (type: 'touchstart' | 'touchmove' | 'touchend' | 'touchcancel', run: (event: TouchEvent) => void) =>
      element.addEventListener(type, run, { passive: true, signal: listeners.signal })
    const become = (share: number) => {
      pulled = share
      setPull(share)
    }
    listen('touchstart', (event) => {
      startY = element.scrollTop <= 0 && event.touches.length === 1 ? event.touches[0]!.clientY : undefined
    })
    listen('touchmove', (event) => {
      if (startY === undefined) return
      if (element.scrollTop > 0) startY = undefined
      become(startY === undefined ? 0 : clamp((event.touches[0]!.clientY - startY) / 2 / triggerPixels))
    })
    listen('touchcancel', () => become(0))
    listen('touchend', () => {
      const full = pulled === 1
      become(0)
      if (!full) return
      setRefreshing(true)
      void Promise.resolve(refresh.current?.()).finally(() => setRefreshing(false))
    })
    return () => listeners.abort()
  }, [scroller, enabled])

  return { pull, refreshing }
}
