import './practice-stage.css'
import { Check, X } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { useTexts } from '#ui/texts.ts'
import { classNames } from '../class-names.ts'

/** What a board tells without words: a big tick or cross, for a moment. */
export interface Verdict {
  /** Another one shows it anew. */
  readonly key: string
  readonly isRight: boolean
  readonly title: PlainTextId
}

export interface PracticeStageProps {
  top?: ReactNode
  /** What is asked. */
  strip?: ReactNode
  /** Fills its place. */
  board: ReactNode
  verdict?: Verdict | undefined
  /** What the coach says, and everything that belongs to it. */
  children?: ReactNode
  bottom?: ReactNode
}

/** Arranges a board to practise on with all around it, upright and sideways. */
export function PracticeStage({ top, strip, board, verdict, children, bottom }: PracticeStageProps) {
  const texts = useTexts()
  return (
    <div data-key="rpg.practice.stage" className="practice-stage page-background">
      <div className="practice-parts">
        <div className="min-w-0 [grid-area:top]">{top}</div>
        <div className="practice-strip">{strip}</div>
        <div className="practice-board">{board}</div>
        {verdict && (
          <div key={verdict.key} role="status" className="verdict" data-right={verdict.isRight}>
            <span>{verdict.isRight ? <Check /> : <X />}</span>
            <b className="font-display text-xl font-semibold">{texts[verdict.title]}</b>
          </div>
        )}
        <div data-key="rpg.practice.dialogue" className="practice-dialogue">
          {children}
        </div>
        <div className="min-w-0 [grid-area:bottom]">{bottom}</div>
      </div>
    </div>
  )
}

export interface ToolButtonProps extends ComponentProps<'button'> {
  icon: ReactNode
  label: string
  /** It works now, and the next tap ends it. */
  on?: boolean
  /** What one most likely wants here. */
  main?: boolean
  /** How often it can still be used. */
  badge?: ReactNode
}

/** One of a row of tools under a board; without `onClick` it rests. */
export function ToolButton({ icon, label, on, main, badge, className, ...rest }: ToolButtonProps) {
  return (
    <button
      type="button"
      disabled={!rest.onClick}
      aria-pressed={on}
      data-on={on || undefined}
      data-main={main || undefined}
      className={classNames('tool', className)}
      {...rest}
    >
      {icon}
      <span>{label}</span>
      {badge !== undefined && <small>{badge}</small>}
    </button>
  )
}
