import { Check, X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import type { Problem } from '#core/problems/problem.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { useAppLocale, useSay } from '#ui/texts.ts'
import { problemPrompt } from './prompt.ts'

export type MessageTone = 'plain' | 'right' | 'wrong'

const tones: Readonly<Record<MessageTone, string>> = {
  plain: 'bg-surface-mid text-ink',
  right: 'bg-green-soft text-on-green-soft',
  wrong: 'bg-red-soft text-on-red-soft',
}

/** What is asked, and what has come of the last move. */
export function ProblemDialogue({
  problem,
  message,
  tone,
  children,
}: {
  problem: Problem
  message: Sayable | undefined
  tone: MessageTone
  children?: ReactNode
}) {
  const say = useSay()
  const prompt = problemPrompt(problem, useAppLocale())
  return (
    <>
      {prompt && <p className="px-1 text-center text-balance">{prompt}</p>}
      <div className="grid min-h-11 place-items-center">
        {message && (
          <p
            role="status"
            data-key="problems.message"
            data-tone={tone}
            className={classNames('flex items-center gap-2 rounded-lg px-4 py-2 font-semibold', tones[tone])}
          >
            {tone === 'right' && <Check aria-hidden className="size-5 flex-none" />}
            {tone === 'wrong' && <X aria-hidden className="size-5 flex-none" />}
            {say(message)}
            {children}
          </p>
        )}
      </div>
    </>
  )
}
