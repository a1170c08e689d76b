import { Tabs as Base } from '@base-ui/react/tabs'
import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface TabPage<T> {
  readonly value: T
  readonly label: ReactNode
  readonly view: ReactNode
  readonly key?: string
}

/** Views of one page that take turns under a row of names. */
export function Tabs<T extends string>({
  tabs,
  value,
  onValueChange,
  className,
}: {
  tabs: readonly TabPage<T>[]
  value: T
  onValueChange: (value: T) => void
  className?: string
}) {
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
        <Base.Panel key={tab.value} value={tab.value} className="flex min-h-0 flex-1 flex-col gap-4 outline-none">
          {tab.view}
        </Base.Panel>
      ))}
    </Base.Root>
  )
}
