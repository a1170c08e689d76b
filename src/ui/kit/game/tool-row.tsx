import './tool-row.css'
import { Ellipsis } from 'lucide-react'
import { type ReactNode, useState } from 'react'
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
  const all = [...tools, openMore, ...afterMore].filter(Boolean)
  return (
    <div
      data-key={dataKey}
      data-wraps={(more && all.length > mostInRow) || undefined}
      className={classNames('tool-row', className)}
    >
      {all.map(
        (tool) =>
          tool && (
            <button
              key={tool.key}
              type="button"
              data-key={tool.key}
              className="tool"
              disabled={!tool.run}
              aria-pressed={tool.on}
              data-on={tool.on || undefined}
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
          ),
      )}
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
