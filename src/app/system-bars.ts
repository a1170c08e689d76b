import { observable, reaction, runInAction } from 'mobx'
import type { Get } from '#core/container.ts'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { isLightColor, shellTintProvider } from '#ui/tint.ts'
import { routerProvider } from './routes/router.ts'

/** Keeps the signs of the system's bars readable, also over the colours that the path lends to the tabs below it. */
export function followWithSystemBars(get: Get): () => void {
  const screen = get(deviceScreenProvider)
  if (!screen.hasSystemBars) return () => {}
  const root = document.documentElement
  const readScheme = () => root.dataset.scheme === 'dark'
  const isPageDark = observable.box(readScheme())
  const observer = new MutationObserver(() => runInAction(() => isPageDark.set(readScheme())))
  observer.observe(root, { attributeFilter: ['data-scheme'] })
  const darkness = () => {
    const tint = get(routerProvider).pages.top.path === '/puzzle-path' ? get(shellTintProvider).get() : undefined
    return [isPageDark.get(), tint ? !isLightColor(tint) : isPageDark.get()] as const
  }
  const dress = () => screen.contrastSystemBars(...darkness())
  // The path's colours change with every bit that it is scrolled.
  const stop = reaction(() => darkness().join(), dress, { fireImmediately: true })
  return () => {
    observer.disconnect()
    stop()
  }
}
