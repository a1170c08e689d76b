import './practice-stage.css'
import { Check, X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { useTexts } from '#ui/texts.ts'
import { PracticeBackdrop } from './practice-backdrop.tsx'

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
    <div data-key="rpg.practice.stage" className="practice-stage">
      <PracticeBackdrop />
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
        <div data-tools className="min-w-0 [grid-area:bottom]">
          {bottom}
        </div>
      </div>
    </div>
  )
}
