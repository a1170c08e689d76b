import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import { explain } from '#core/net/explain.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { Button } from './button.tsx'
import { classNames } from './class-names.ts'
import { type DrawnStone, SmallBoard } from './game/small-board.tsx'
import { comeIntoSight } from './motion.ts'
import { Phrase } from './phrase.tsx'
import { StonesTurning } from './stones.tsx'

/** A line of text in the middle of the space it is given. */
export function CenteredMessage({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div className={classNames('state text-muted', className)}>
      <p className="max-w-80 text-balance">
        <Phrase>{children}</Phrase>
      </p>
    </div>
  )
}

type Feeling = 'waiting' | 'resting' | 'puzzled'

export interface EmptyStateProps {
  title: ReactNode
  /** What to do about it. */
  text?: ReactNode
  action?: ReactNode
  /** How the two stones take it: `waiting` for something to come, `resting` when all is done. */
  feeling?: Feeling
  /** Stands in the place of the two stones. */
  picture?: ReactNode
  className?: string
}

/** Nothing here yet, and what would change that. */
export function EmptyState({ title, text, action, feeling = 'waiting', picture, className }: EmptyStateProps) {
  return (
    <div className={classNames('state', className)}>
      {picture ?? <SmallBoard lines={4} corner {...scenes[feeling]} className="w-36" />}
      <h2 className="mt-4 font-display text-lg font-semibold text-balance">
        <Phrase>{title}</Phrase>
      </h2>
      {text && (
        <p className="max-w-80 text-sm text-balance text-muted">
          <Phrase>{text}</Phrase>
        </p>
      )}
      {action && <div className="mt-4">{action}</div>}
    </div>
  )
}

/** Something did not come; offers another try. Without a text of the page's own the error says why. */
export function ErrorState({
  text,
  error,
  onRetry,
  retryKey,
  className,
}: {
  text?: ReactNode
  error?: unknown
  onRetry?: () => void
  retryKey?: string
  className?: string
}) {
  const texts = useTexts()
  const say = useSay()
  return (
    <EmptyState
      className={className}
      feeling="puzzled"
      title={text ?? say(explain(error))}
      action={
        onRetry && (
          <Button kind="secondary" data-key={retryKey} onClick={onRetry}>
            {texts.retry}
          </Button>
        )
      }
    />
  )
}

/** Why a form did not go through. It comes into sight, with the button below it. */
export function FormError({ children, ...rest }: ComponentProps<'p'>) {
  const line = useRef<HTMLParagraphElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is another error.
  useEffect(() => {
    comeIntoSight(line.current, { block: 'nearest' })
  }, [children])
  return (
    <p ref={line} role="alert" className="scroll-my-24 text-sm font-semibold text-red" {...rest}>
      {children}
    </p>
  )
}

/** Fills its place while the first content loads. */
export function LoadingState({ text, className }: { text?: ReactNode; className?: string }) {
  const texts = useTexts()
  return (
    <div role="status" className={classNames('state text-muted', className)}>
      <StonesTurning className="text-[44px]" />
      <span className={text ? 'mt-2 text-sm' : 'sr-only'}>{text ?? texts.loading}</span>
    </div>
  )
}

/** What the two stones of the launch feel on their corner of a board. */
const scenes: Readonly<Record<Feeling, { stones: readonly DrawnStone[]; wanted?: readonly [number, number] }>> = {
  waiting: {
    stones: [
      { column: 2.2, row: 2.15, black: false, mood: 'calm', look: [-0.3, -0.9] },
      { column: 0.95, row: 1.9, black: true, mood: 'calm', look: [0.9, -0.6] },
    ],
    wanted: [2, 1],
  },
  resting: {
    stones: [
      { column: 2.2, row: 2.05, black: false, mood: 'asleep', look: [-0.4, 0.4] },
      { column: 1, row: 1.95, black: true, mood: 'asleep', look: [0.4, 0.4] },
    ],
  },
  puzzled: {
    stones: [
      { column: 2.45, row: 1.45, black: false, mood: 'puzzled', look: [-0.7, 0.5] },
      { column: 0.7, row: 2.35, black: true, mood: 'puzzled', look: [0.7, -0.4] },
    ],
  },
}
