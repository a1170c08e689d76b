import { Check, ChevronDown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { LateView } from '#ui/kit/overlay/late-view.tsx'
import { menuView } from '#ui/kit/overlay/overlay-views.ts'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import type { PathStepSession } from './path-step-session.ts'
import { practiceGroupOrder } from './step-problems.ts'
import { pathTexts } from './texts.ts'

interface PathStepMenuProps {
  readonly session: PathStepSession
  /** Keeps what is being played; it stays where it cannot be kept. */
  readonly release: () => Promise<boolean>
}

/** What a step is called, and what else there is to play on it. */
export const PathStepMenu = observer(function PathStepMenu({ session, release }: PathStepMenuProps) {
  const texts = useTexts()
  const own = useOwnTexts(pathTexts)
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<boolean>()
  const { group, groupCount, begunGroups, completedGroups, isDone, step } = session
  const hasChoice = groupCount > 0 || session.isUnkept
  const nameOf = (shown: number | undefined) =>
    shown === undefined ? own.lesson : texts.joinedByDot(texts.practice, texts.groupX(shown + 1))
  const entryOf = (shown: number | undefined) => ({
    key: `puzzle-session-${shown ?? 'lesson'}`,
    label: (
      <span className={shown === group ? 'font-semibold' : undefined}>
        {nameOf(shown)}
        {shown !== undefined && completedGroups.has(shown) && ' ✓'}
      </span>
    ),
    icon: <Check aria-hidden className={shown === group ? undefined : 'invisible'} />,
    disabled: shown === group || (shown !== undefined && !isDone),
    onSelect: () => void session.change(shown, release),
  })
  return (
    <>
      <button
        ref={anchor}
        type="button"
        disabled={!hasChoice}
        aria-haspopup="menu"
        aria-expanded={open ?? false}
        data-key="puzzle-session-menu"
        className="quiet flex min-h-11 min-w-0 items-center gap-1 rounded-md px-2"
        onClick={() => setOpen(true)}
      >
        <span className="min-w-0 text-center">
          <h1 className="truncate font-display text-lg/6 font-semibold">{step.node.title ?? ''}</h1>
          {hasChoice && <span className="block truncate text-xs text-muted">{nameOf(group)}</span>}
        </span>
        {hasChoice && <ChevronDown aria-hidden className="size-4.5 flex-none text-muted" />}
      </button>
      {open !== undefined && (
        <LateView
          code={menuView}
          props={{
            open,
            onClose: () => setOpen(false),
            anchor,
            items: [
              entryOf(undefined),
              ...(groupCount > 0
                ? [{ label: isDone ? texts.freePractice : <Phrase>{texts.finishOneCompleteTeachingSetTo}</Phrase> }]
                : []),
              ...practiceGroupOrder(groupCount, begunGroups).map(entryOf),
              ...(session.isUnkept
                ? [{ key: 'puzzle-session-retry', label: texts.retry, onSelect: session.retry }]
                : []),
            ],
          }}
        />
      )}
    </>
  )
})
