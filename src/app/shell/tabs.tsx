import { BookOpen, Ellipsis, House, Mountain, Swords } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { type HexColor, tintStyle } from '#ui/tint.ts'
import { routerProvider } from '../routes/router.ts'
import { tabPaths } from '../routes/table.ts'

const icons = [House, Swords, Mountain, BookOpen, Ellipsis]

/** The five places of the app: a bar at the bottom, or a rail at the side of a wide screen. */
export const Tabs = observer(function Tabs({
  as,
  current,
  tint,
}: {
  as: 'bar' | 'rail'
  current: string
  tint?: HexColor
}) {
  const texts = useTexts()
  const { pages } = useService(routerProvider)
  const haptics = useService(hapticsProvider)
  const labels = [texts.home, texts.play, texts.puzzles, texts.learn, texts.more]
  const isBar = as === 'bar'
  return (
    <nav
      className={classNames('main-tabs', isBar ? 'main-tabs-bar' : 'main-tabs-rail')}
      data-key={isBar ? 'main_shell.bottom_navigation' : 'tablet_navigation.rail'}
      data-tinted={tint && ''}
      style={tint && (tintStyle(tint) as CSSProperties)}
    >
      {!isBar && <img src="/assets/icon/app_icon.png" width={36} height={36} alt="" className="main-tabs-icon" />}
      {tabPaths.map((path, index) => {
        const Icon = icons[index]!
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
              pages.go(path)
            }}
          >
            <span className="main-tabs-pill">
              <Icon size={24} strokeWidth={isSelected ? 2.4 : 1.8} />
            </span>
            <span className="main-tabs-label">{labels[index]}</span>
          </button>
        )
      })}
    </nav>
  )
})
