import { type ReactNode, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import './speech-bubble.css'

export interface SpeechBubbleProps {
  /** Another one brings a new bubble; undefined leaves the place empty. */
  id: string | undefined
  title: ReactNode
  children: ReactNode
  onTap?: () => void
  /** The coach stands above, not at the side. */
  below?: boolean
}

/** What the coach says. A new bubble springs up where the old one shrinks away. */
export function SpeechBubble(props: SpeechBubbleProps) {
  const [shown, setShown] = useState(props)
  const [leaving, setLeaving] = useState<SpeechBubbleProps>()
  if (props.id !== shown.id) {
    setLeaving(shown.id === undefined ? undefined : shown)
    setShown(props)
  }
  return (
    <div className="coach-bubbles" data-below={props.below || undefined} role="status">
      {leaving && (
        <Bubble key={leaving.id} {...leaving} className="coach-bubble-leaving" onGone={() => setLeaving(undefined)} />
      )}
      {props.id === undefined ? <div data-key="coach-empty" /> : <Bubble key={props.id} {...props} />}
    </div>
  )
}

function Bubble({
  id,
  title,
  children,
  onTap,
  className,
  onGone,
}: SpeechBubbleProps & { className?: string; onGone?: () => void }) {
  const content = (
    <>
      <span className="block text-xs font-semibold text-muted">{title}</span>
      <span className="block whitespace-pre-line">{children}</span>
    </>
  )
  const look = classNames('coach-bubble', className)
  if (onGone) {
    return (
      <div aria-hidden className={look} onAnimationEnd={onGone}>
        {content}
      </div>
    )
  }
  return onTap ? (
    <button type="button" data-key={id} className={look} onClick={onTap}>
      {content}
    </button>
  ) : (
    <div data-key={id} className={look}>
      {content}
    </div>
  )
}
