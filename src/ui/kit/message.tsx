import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react'
import { useTexts } from '#ui/texts.ts'
import { Button } from './button.tsx'
import { classNames } from './class-names.ts'
import { reducedMotion } from './motion.ts'
import { StonesTurning } from './stones.tsx'

/** A line of text in the middle of the space it is given. */
export function CenteredMessage({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div className={classNames('state text-muted', className)}>
      <p className="max-w-80 text-balance">{children}</p>
    </div>
  )
}

export interface EmptyStateProps {
  title: ReactNode
  /** What to do about it. */
  text?: ReactNode
  action?: ReactNode
  /** Stands in the place of the corner of a board. */
  picture?: ReactNode
  className?: string
}

/** Nothing here yet, and what would change that. */
export function EmptyState({ title, text, action, picture, className }: EmptyStateProps) {
  return (
    <div className={classNames('state', className)}>
      {picture ?? <BoardCorner />}
      <h2 className="mt-4 font-display text-lg font-semibold text-balance">{title}</h2>
      {text && <p className="max-w-80 text-sm text-balance text-muted">{text}</p>}
      {action && <div className="mt-4">{action}</div>}
    </div>
  )
}

/** Something did not come; offers another try. */
export function ErrorState({
  text,
  onRetry,
  className,
}: {
  text?: ReactNode
  onRetry?: () => void
  className?: string
}) {
  const texts = useTexts()
  return (
    <EmptyState
      className={className}
      picture={<BoardCorner scattered />}
      title={text ?? texts.somethingWentWrongTryAgainLater}
      action={
        onRetry && (
          <Button kind="secondary" onClick={onRetry}>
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
    const behavior = reducedMotion().matches ? 'auto' : 'smooth'
    line.current?.scrollIntoView({ behavior, block: 'nearest' })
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
      <span className={text ? 'text-sm' : 'sr-only'}>{text ?? texts.loading}</span>
    </div>
  )
}

type PlacedStone = readonly [x: number, y: number, black: boolean]

const calm: readonly PlacedStone[] = [
  [3, 1, true],
  [2, 2, false],
]
const scattered: readonly PlacedStone[] = [
  [1.3, 2.2, true],
  [3.4, 3.5, false],
]

/** A corner of a board with two stones on it: in place, or slipped off their points. */
function BoardCorner({ scattered: slipped = false }: { scattered?: boolean }) {
  const lines = [0, 1, 2, 3]
  return (
    <svg aria-hidden viewBox="0 0 120 120" className="board-corner size-30">
      <rect x="14" y="18" width="92" height="92" rx="10" className="ledge" />
      <rect x="14" y="14" width="92" height="92" rx="10" className="wood" />
      <path d={lines.map((n) => `M30 ${30 + n * 21}H106M${30 + n * 21} 30V106`).join('')} className="lines" />
      <circle cx="93" cy="93" r="2.6" className="point" />
      {(slipped ? scattered : calm).map(([x, y, black]) => (
        <g key={`${x}`} transform={`translate(${30 + x * 21} ${30 + y * 21})`}>
          <ellipse cy="3" rx="10" ry="9.5" className="shadow" />
          <circle r="10" className={black ? 'black' : 'white'} />
          <ellipse cx="-3.4" cy="-4" rx="3.4" ry="2.2" transform="rotate(-35 -3.4 -4)" className="light" />
        </g>
      ))}
    </svg>
  )
}
