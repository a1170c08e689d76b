import './tool-row.css'
import { Ellipsis } from 'lucide-react'
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { classNames } from '../class-names.ts'
import { ListRow } from '../list.tsx'
import { Sheet } from '../overlay/dialog.tsx'

/** One thing to do beside placing stones. */
export interface Tool {
  /** Names it for tests and tools; its badge has "-badge" behind it. */
  readonly key: string
  readonly icon: ReactNode
  readonly label: string
  /** What it is called at other times: there is room for both, so that the row stays as high as it is. */
  readonly otherLabel?: string | undefined
  /** Without this it rests. */
  readonly run?: (() => unknown) | undefined
  /** It works now, and the next tap ends it. */
  readonly on?: boolean | undefined
  /** It shines as what comes next. */
  readonly isNext?: boolean | undefined
  /** What one most likely wants here. */
  readonly main?: boolean | undefined
  readonly danger?: boolean | undefined
  /** How often it can still be used. */
  readonly badge?: ReactNode
}

/** What is not there may be left out in place: `isSignedIn && { key … }`. */
export type Tools = readonly (Tool | false | undefined)[]

interface ToolRowProps {
  readonly tools: Tools
  /** Rarer ones, behind a button at the end of the row. */
  readonly more?: { readonly key: string; readonly sheetKey?: string; readonly tools: Tools } | undefined
  /** What is there now and then, behind that button. */
  readonly afterMore?: Tools
  /** `false`: the icons alone, their names are for screen readers. */
  readonly labels?: boolean
  readonly className?: string
  readonly 'data-key'?: string
}

const mostInRow = 6

/** However many tools there are and however large the text is: the names get smaller until all are in sight and whole. */
function useNamesThatFit(row: RefObject<HTMLElement | null>, names: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name may be longer.
  useLayoutEffect(() => {
    const element = row.current!
    const fits = () => {
      const { right } = element.getBoundingClientRect()
      return [...element.querySelectorAll<HTMLElement>('.tool > span')].every((name) => {
        const tool = name.parentElement!
        return name.offsetWidth <= tool.offsetWidth && tool.getBoundingClientRect().right <= right + 1
      })
    }
    const observer = new ResizeObserver(() => {
      for (let percent = 100; percent >= 40; percent -= 5) {
        element.style.setProperty('--names', `${percent / 100}`)
        if (fits()) return
      }
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [row, names])
}

/** The tools under a board. */
export function ToolRow({ tools, more, afterMore = [], labels = true, className, 'data-key': dataKey }: ToolRowProps) {
  const texts = useTexts()
  const [isOpen, setOpen] = useState(false)
  const openMore: Tool | undefined = more && {
    key: more.key,
    icon: <Ellipsis />,
    label: texts.more,
    run: () => setOpen(true),
  }
  const all = [...tools, openMore, ...afterMore].filter((tool) => tool !== undefined && tool !== false)
  const row = useRef<HTMLDivElement>(null)
  useNamesThatFit(row, all.map(({ label }) => label).join())
  return (
    <div
      ref={row}
      data-key={dataKey}
      data-wraps={(more && all.length > mostInRow) || undefined}
      className={classNames('tool-row', className)}
    >
      {all.map((tool) => (
        <button
          key={tool.key}
          type="button"
          data-key={tool.key}
          className="tool"
          disabled={!tool.run}
          aria-pressed={tool.on}
          data-on={tool.on || tool.isNext || undefined}
          data-main={tool.main || undefined}
          data-danger={tool.danger || undefined}
          onClick={() => tool.run?.()}
        >
          {tool.icon}
          <span className={labels ? undefined : 'sr-only'}>
            <span>{tool.label}</span>
            {tool.otherLabel && <span aria-hidden>{tool.otherLabel}</span>}
          </span>
          {tool.badge !== undefined && <small data-key={`${tool.key}-badge`}>{tool.badge}</small>}
        </button>
      ))}
      {more && (
        <Sheet
          open={isOpen}
          onClose={() => setOpen(false)}
          title={texts.more}
          {...(more.sheetKey && { 'data-key': more.sheetKey })}
        >
          <div className="divide-y divide-line">
            {more.tools.map(
              (tool) =>
                tool && (
                  <ListRow
                    key={tool.key}
                    data-key={tool.key}
                    icon={tool.icon}
                    title={tool.label}
                    aria-pressed={tool.on}
                    end={<span />}
                    disabled={!tool.run}
                    onClick={() => {
                      setOpen(false)
                      tool.run?.()
                    }}
                  />
                ),
            )}
          </div>
        </Sheet>
      )}
    </div>
  )
}
