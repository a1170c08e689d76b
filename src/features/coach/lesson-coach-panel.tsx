import { CircleCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { useAppLocale } from '#ui/texts.ts'
import { nameOfCoach } from './catalogue/coach.ts'
import type { CoachSpeechController } from './speech/speech-controller.ts'
import { SpeechBubble } from './speech-bubble.tsx'
import { CoachBeside } from './speech-panel.tsx'

export interface LessonCoachPanelProps {
  speech: CoachSpeechController
  /** The lesson's own voice is heard. */
  narrating?: boolean
  /** What the lesson says at this step. */
  line: string
  /** Goes before everything else: the comment on an answer. */
  overridingLine?: string | undefined
  followUps?: readonly string[]
  solvedText?: string | undefined
  /** Rows below, of which `quietRow` gives way while the coach nudges. */
  children?: ReactNode
  quietRow?: ReactNode
  layout?: 'bubble' | 'plain'
  tappable?: boolean
  className?: string
}

/** The same number for the same words. */
const numberOf = (text: string) => [...text].reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) | 0, 7)

/** The coach beside what a lesson says. */
export const LessonCoachPanel = observer(function LessonCoachPanel({
  speech,
  narrating = false,
  line,
  overridingLine,
  followUps = [],
  solvedText,
  children,
  quietRow,
  layout = 'bubble',
  tappable = true,
  className,
}: LessonCoachPanelProps) {
  const locale = useAppLocale()
  const [first, second] = followUps
  const item = speech.currentItem
  const nudge = item?.event === 'interactionIdle' ? item.text.trim() : ''
  const main = overridingLine ?? (nudge || line)
  const words = (
    <>
      <span className="block text-[15px]/[1.45] font-medium">{main}</span>
      {overridingLine === undefined && first && (
        <span className="mt-1 block text-[15px]/[1.4] font-semibold">{first}</span>
      )}
      {overridingLine === undefined && second && (
        <span className="mt-1 block font-semibold leading-[1.4]">{second}</span>
      )}
      {solvedText && (
        <span className="mt-1 flex items-center gap-1 text-xs/[1.2] font-semibold">
          <CircleCheck data-key="lesson-coach-solved" size={14} className="flex-none text-green" />
          <span className="truncate">{solvedText}</span>
        </span>
      )}
      {!nudge && quietRow}
      {children}
    </>
  )
  return (
    <CoachBeside
      speech={speech}
      avatarSize={64}
      tappable={tappable}
      talking={narrating}
      count={item?.sequenceNo ?? numberOf(main)}
      className={className}
    >
      {(below) =>
        layout === 'plain' ? (
          <div className="min-w-0 flex-1">{words}</div>
        ) : (
          <SpeechBubble id={`coach-lesson-${main}`} title={nameOfCoach(speech.profile, locale)} below={below}>
            {words}
          </SpeechBubble>
        )
      }
    </CoachBeside>
  )
})
