import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { isLightColor, shellTintProvider } from '#ui/tint.ts'
import { routerProvider } from './routes/router.ts'

/** Keeps the signs of the system's bars readable, also over the colours that the path lends to the tabs below it. */
export function followWithSystemBars(get: Get, isPageDark: boolean) {
  const isFootDark = () => {
    const tint = get(routerProvider).pages.top.path === '/puzzle-path' ? get(shellTintProvider).get() : undefined
    return tint ? !isLightColor(tint) : isPageDark
  }
  return reaction(isFootDark, (isDark) => get(deviceScreenProvider).contrastSystemBars(isPageDark, isDark), {
    fireImmediately: true,
  })
}
