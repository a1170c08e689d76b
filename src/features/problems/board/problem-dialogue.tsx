import './problem-dialogue.css'
import { Check, X } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import type { Problem } from '#core/problems/problem.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { comeIntoSight } from '#ui/kit/motion.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useSay } from '#ui/texts.ts'
import { problemPrompt } from './prompt.ts'

export type MessageTone = 'plain' | 'right' | 'wrong'

const tones: Readonly<Record<MessageTone, string>> = {
  plain: 'bg-surface-mid text-ink',
  right: 'bg-green-soft text-on-green-soft',
  wrong: 'bg-red-soft text-on-red-soft',
}

/** The question, which is the last line; what led up to it stands smaller above. */
function Prompt({ text, className }: { text: string; className: string }) {
  const end = text.lastIndexOf('\n')
  return (
    <p className={classNames('px-1 text-center leading-snug text-balance', className)}>
      {/* The story before the task; a small phone has room for the coach alone. */}
      {end > 0 && (
        <span className="mb-1 block text-sm text-muted [@media(max-height:700px)]:hidden">{text.slice(0, end)}</span>
      )}
      {text.slice(end + 1)}
    </p>
  )
}

/** What has wrapped out of sight takes no keys either: they would push it in, and the question out. */
function useInSight(place: RefObject<HTMLElement | null>): boolean {
  const [isInSight, setInSight] = useState(true)
  useEffect(() => {
    const observer = new IntersectionObserver((changes) => setInSight(changes.at(-1)!.isIntersecting))
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [place])
  return isInSight
}

/** What is asked, what has come of the last move, and what the coach says to it. */
export function ProblemDialogue({
  problem,
  message,
  messageKey = 'problems.message',
  coachKey,
  isSaid = false,
  isShowing = false,
  tone,
  action,
}: {
  problem: Problem
  message: Sayable | undefined
  messageKey?: string | undefined
  coachKey?: string | undefined
  /** It can be read elsewhere, and is here only for who listens. */
  isSaid?: boolean
  /** The action is what counts: the question, and on small phones the words, stand there only if there is room. */
  isShowing?: boolean
  tone: MessageTone
  /** What there is to do about it. */
  action?: ReactNode
}) {
  const say = useSay()
  const prompt = problemPrompt(problem, useAppLocale())
  const speech = useService(coachSpeechControllerFor('puzzlePlay'))
  const words = message && say(message)
  const coach = useRef<HTMLDivElement>(null)
  const hasCoach = useInSight(coach)
  const place = useRef<HTMLDivElement>(null)
  const line = useRef<HTMLParagraphElement>(null)
  // In large text the question alone may fill the place.
  useEffect(() => {
    comeIntoSight(words && !isSaid ? line.current : place.current, { block: 'nearest' })
  }, [words, isSaid])
  return (
    <div ref={place} className="dialogue-with-coach">
      <div className="flex w-full flex-col items-center gap-1.5 [@container_practice-stage_(max-height:700px)]:gap-1">
        {prompt && (
          <Prompt text={prompt} className={isShowing ? '[@container_practice-stage_(max-height:880px)]:hidden' : ''} />
        )}
        {words && (
          <p
            ref={line}
            role="status"
            data-key={messageKey}
            data-tone={tone}
            className={classNames(
              isSaid
                ? 'sr-only'
                : 'flex items-center gap-2 rounded-lg px-4 py-1 font-semibold [@container_practice-stage_(max-height:700px)]:text-sm/tight',
              isShowing && '[@container_practice-stage_(max-height:700px)]:sr-only',
              tones[tone],
            )}
          >
            {tone === 'right' && <Check aria-hidden className="size-5 flex-none" />}
            {tone === 'wrong' && <X aria-hidden className="size-5 flex-none" />}
            <span key={words} className="dialogue-line">
              {words}
            </span>
          </p>
        )}
        {action}
      </div>
      <div ref={coach} data-key={coachKey} className="mt-auto w-full" inert={!hasCoach}>
        <CoachSpeechPanel speech={speech} avatarSize={64} />
      </div>
    </div>
  )
}
