import { BookOpen, Ellipsis, House, type LucideIcon, Mountain } from 'lucide-react'
import { autorun } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { TwoStones } from '#ui/kit/game/go-icons.ts'
import { scrollByKey } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { shedTint, shellTintProvider, wearInk, wearTint } from '#ui/tint.ts'
import { routerProvider } from '../routes/router.ts'
import { type TabPath, tabPaths } from '../routes/table.ts'

const looks: Readonly<Record<TabPath, { readonly label: PlainTextId; readonly icon: LucideIcon }>> = {
  '/home': { label: 'home', icon: House },
  '/play': { label: 'play', icon: TwoStones },
  '/puzzle-path': { label: 'puzzles', icon: Mountain },
  '/learn': { label: 'learn', icon: BookOpen },
  '/more': { label: 'more', icon: Ellipsis },
}

const pageOf = (path: string) => document.querySelector(`[data-page="${path}"]`)

/** To the top, or where something that scrolls has its beginning elsewhere. */
function scrollToStart(path: string) {
  for (const element of pageOf(path)?.querySelectorAll<HTMLElement>('*') ?? []) {
    if (element.scrollTop > 0) element.scrollTop = Number(element.dataset.home ?? 0)
  }
}

/** The five places of the app: a bar at the bottom, or a rail at the side of a wide screen. */
export const MainTabs = observer(function MainTabs({ as, current }: { as: 'bar' | 'rail'; current: string }) {
  const texts = useTexts()
  const { pages } = useService(routerProvider)
  const haptics = useService(hapticsProvider)
  const shellTint = useService(shellTintProvider)
  const bar = useRef<HTMLElement>(null)
  // The path lends the frame its colours, many times while it scrolls.
  useLayoutEffect(() => {
    const { current: worn } = bar
    if (current !== '/puzzle-path' || !worn) return
    const stop = autorun(() => {
      const tint = shellTint.get()
      if (!tint) return
      wearTint(worn, tint)
      wearInk(worn, tint)
    })
    return () => {
      stop()
      shedTint(worn)
    }
  }, [current, shellTint])
  const isBar = as === 'bar'
  return (
    <nav
      ref={bar}
      className={classNames('main-tabs', isBar ? 'main-tabs-bar' : 'main-tabs-rail')}
      data-key={isBar ? 'main_shell.bottom_navigation' : 'tablet_navigation.rail'}
      // The Space bar presses the tab.
      onKeyDown={(event) => event.key !== ' ' && scrollByKey(pageOf(current), event)}
    >
      {!isBar && <AppIcon size={36} className="mb-2" />}
      {tabPaths.map((path) => {
        const { label, icon: Icon } = looks[path]
        const isSelected = path === current
        return (
          <button
            key={path}
            type="button"
            className="main-tabs-item"
            aria-current={isSelected ? 'page' : undefined}
            data-key={`tab${path.replace('/', '.')}`}
            onClick={() => {
              if (!isSelected || !isBar) haptics.play('selection')
              if (isSelected) scrollToStart(path)
              pages.go(path)
            }}
          >
            <span className="main-tabs-pill">
              <Icon size={24} strokeWidth={isSelected ? 2.4 : 1.8} />
            </span>
            <span className="main-tabs-label">{texts[label]}</span>
          </button>
        )
      })}
    </nav>
  )
})
