import { observable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { provider } from '#core/container.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { useService } from '#ui/services.ts'
import { StoneDuel } from './stone-duel-view.tsx'

const shortestMs = 2150
const fadeMs = 280

const launchProvider = provider(() => ({
  begun: undefined as number | undefined,
  over: false,
  /** Pages whose code is still on its way. */
  awaited: observable.box(0),
}))

const longestHoldMs = 4000

/** Keeps the launch picture up while the calling view stands; on a slow connection only for a while. */
export function useHoldLaunch() {
  const { awaited } = useService(launchProvider)
  const [holds, setHolds] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setHolds(false), longestHoldMs)
    return () => clearTimeout(timer)
  }, [])
  useEffect(() => {
    if (!holds) return
    const count = (change: number) => runInAction(() => awaited.set(awaited.get() + change))
    count(1)
    return () => count(-1)
  }, [awaited, holds])
}

/**
 * Covers the app with its picture while it starts, once a run. It stays until `ready`, which its owner must also
 * say when starting has failed, and at least for a good two seconds; whoever leaves the app has seen enough.
 */
export const LaunchOverlay = observer(function LaunchOverlay(props: { ready: boolean; children: ReactNode }) {
  const launch = useService(launchProvider)
  const ready = props.ready && launch.awaited.get() === 0
  const lifecycle = useService(lifecycleProvider)
  const [phase, setPhase] = useState<'shown' | 'fading' | 'gone'>(launch.over ? 'gone' : 'shown')
  const [left, setLeft] = useState(false)

  useEffect(() => {
    if (phase === 'gone') return
    return lifecycle.listen((state) => state !== 'resumed' && setLeft(true))
  }, [phase, lifecycle])

  useEffect(() => {
    launch.begun ??= performance.now()
    if (phase === 'gone') launch.over = true
    if (phase === 'gone' || !ready) return
    if (left) return setPhase('gone')
    const next = phase === 'shown' ? 'fading' : 'gone'
    const wait = phase === 'shown' ? launch.begun + shortestMs - performance.now() : fadeMs
    const timer = setTimeout(() => setPhase(next), wait)
    return () => clearTimeout(timer)
  }, [phase, ready, left, launch])

  return (
    <>
      {props.children}
      {phase !== 'gone' && (
        <div aria-hidden data-key="launch" data-fading={phase === 'fading' || undefined} className="launch">
          <StoneDuel bare />
          <p>Kaloran</p>
        </div>
      )}
    </>
  )
})
