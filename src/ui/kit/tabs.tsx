import { Tabs as Base } from '@base-ui/react/tabs'
import { type ReactNode, type TouchEvent, useRef } from 'react'
import { classNames } from './class-names.ts'

export interface TabPage<T> {
  readonly value: T
  readonly label: ReactNode
  readonly view: ReactNode
  readonly key?: string
}

/** So far a finger moves sideways before it turns to the next view. */
const turnDistance = 56

/** The view follows a finger that moves sideways; let go, it makes way for its neighbour. */
function useSideways(turn: (by: 1 | -1) => void) {
  const from = useRef<{ readonly x: number; readonly y: number }>(null)
  const movement = ({ changedTouches }: TouchEvent) => {
    const { clientX, clientY } = changedTouches[0]!
    if (!from.current) return 0
    const x = clientX - from.current.x
    return Math.abs(x) > 2 * Math.abs(clientY - from.current.y) ? x : 0
  }
  const follow = ({ currentTarget }: TouchEvent<HTMLElement>, x: number) =>
    currentTarget.style.setProperty('--turned', `${x}px`)
  return {
    onTouchStart({ touches }: TouchEvent) {
      const { clientX: x, clientY: y } = touches[0]!
      from.current = touches.length > 1 ? null : { x, y }
    },
    onTouchMove: (event: TouchEvent<HTMLElement>) => follow(event, movement(event)),
    onTouchEnd(event: TouchEvent<HTMLElement>) {
      const x = movement(event)
      follow(event, 0)
      if (Math.abs(x) >= turnDistance) turn(x < 0 ? 1 : -1)
    },
    onTouchCancel: (event: TouchEvent<HTMLElement>) => follow(event, 0),
  }
}

/** Views of one page that take turns under a row of names. */
export function Tabs<T extends string>({
  tabs,
  value,
  onValueChange,
  swipes = false,
  className,
}: {
  tabs: readonly TabPage<T>[]
  value: T
  onValueChange: (value: T) => void
  /** A finger turns them as well. */
  swipes?: boolean
  className?: string
}) {
  const sideways = useSideways((by) => {
    const next = tabs[tabs.findIndex((tab) => tab.value === value) + by]
    if (next) onValueChange(next.value)
  })
  return (
    <Base.Root
      value={value}
      onValueChange={(next: T) => onValueChange(next)}
      className={classNames('flex min-h-0 flex-col gap-4', className)}
    >
      <Base.List className="tabs">
        {tabs.map((tab) => (
          <Base.Tab key={tab.value} value={tab.value} data-key={tab.key} className="tab">
            {tab.label}
          </Base.Tab>
        ))}
      </Base.List>
      {tabs.map((tab) => (
        <Base.Panel
          key={tab.value}
          value={tab.value}
          className={classNames('flex min-h-0 flex-1 flex-col gap-4 outline-none', swipes && 'tab-swipes')}
          {...(swipes && sideways)}
        >
          {tab.view}
        </Base.Panel>
      ))}
    </Base.Root>
  )
}
