import { Menu } from '@base-ui/react/menu'
import { classNames } from '../class-names.ts'
import type { MenuViewProps } from './menu.tsx'
import { usePageOverlay } from './overlay.ts'

export default function MenuView({ open, onClose, anchor, items }: MenuViewProps) {
  const { container, onOpenChange } = usePageOverlay({ open, onClose })
  return (
    <Menu.Root open={open} onOpenChange={onOpenChange}>
      <Menu.Portal container={container}>
        <Menu.Positioner anchor={anchor} align="end" sideOffset={4} collisionPadding={8} className="z-40">
          <Menu.Popup className="menu raised">
            {items.map((item, index) => (
              <Menu.Item
                // biome-ignore lint/suspicious/noArrayIndexKey: a menu keeps its order while it is open.
                key={index}
                data-key={item.key}
                disabled={item.disabled || !item.onSelect}
                onClick={item.onSelect}
                className={classNames('menu-item', !item.onSelect && 'menu-heading', item.danger && 'text-red')}
              >
                {item.icon}
                {item.label}
              </Menu.Item>
            ))}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  )
}
