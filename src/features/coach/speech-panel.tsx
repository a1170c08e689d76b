import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use, useState } from 'react'
import { classNames } from '#ui/kit/class-names.ts'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { nameOfCoach } from './catalogue/coach.ts'
import { CoachPicker } from './coach-picker.tsx'
import type { CoachSpeechController } from './speech/speech-controller.ts'
import { SpeechBubble } from './speech-bubble.tsx'

/** Put around a coach's panel, it has them stand above their words, so many pixels high. */
export const CoachAvatarHeight = createContext<number | undefined>(undefined)

export interface CoachSpeechPanelProps {
  speech: CoachSpeechController
  avatarSize?: number
  /** What the page says for the coach until they have something to say themselves. */
  introduction?: string | undefined
  /** The panel takes no more pixels than this. */
  maxHeight?: number
  /** Whether a tap on the coach leads to the others. */
  tappable?: boolean
  className?: string
}

/** The coach of a scene beside what they say. */
export const CoachSpeechPanel = observer(function CoachSpeechPanel({
  speech,
  avatarSize = 72,
  introduction,
  maxHeight,
  tappable = true,
  className,
}: CoachSpeechPanelProps) {
  const locale = useAppLocale()
  const item = speech.currentItem
  const greeting = introduction?.trim()
  const introduces = greeting && (!item || item.event === 'puzzleStarted')
  const id = introduces ? `coach-introduction-${greeting}` : item && `coach-${item.sequenceNo}`
  return (
    <CoachBeside
      speech={speech}
      avatarSize={avatarSize}
      tappable={tappable}
      className={classNames(maxHeight !== undefined && 'overflow-hidden', className)}
      maxHeight={maxHeight}
    >
      {(below) => (
        <SpeechBubble id={id} title={nameOfCoach(speech.profile, locale)} onTap={speech.stopSpeaking} below={below}>
          {introduces ? greeting : item?.text}
        </SpeechBubble>
      )}
    </CoachBeside>
  )
})

interface CoachBesideProps {
  speech: CoachSpeechController
  avatarSize: number
  tappable: boolean
  /** The voice is heard from elsewhere: a lesson's own narration. */
  talking?: boolean
  count?: number
  maxHeight?: number | undefined
  className?: string
  children: (below: boolean) => ReactNode
}

/** The figure with something at its side, or under it where there is room for a whole one. */
export const CoachBeside = observer(function CoachBeside({
  speech,
  avatarSize,
  tappable,
  talking = false,
  count,
  maxHeight,
  className,
  children,
}: CoachBesideProps) {
  const fullHeight = use(CoachAvatarHeight)
  const [picking, setPicking] = useState(false)
  const texts = useTexts()
  const isFull = fullHeight !== undefined
  const figure = (
    <CoachFigure
      coach={speech.profile}
      expression={speech.expression}
      talking={talking || speech.isTalking}
      count={count ?? speech.currentItem?.sequenceNo ?? 0}
      size={fullHeight ?? avatarSize}
      full={isFull}
      className={isFull ? undefined : 'rounded-full'}
    />
  )
  const pick = () => {
    speech.stopSpeaking()
    setPicking(true)
  }
  return (
    <div
      className={classNames('flex gap-2', isFull ? 'flex-col items-center' : 'items-end', className)}
      style={{ maxHeight }}
    >
      {tappable ? (
        <button type="button" data-key="coach.avatar_button" aria-label={texts.changeCoach} onClick={pick}>
          {figure}
        </button>
      ) : (
        figure
      )}
      {children(isFull)}
      <CoachPicker speech={speech} open={picking} onClose={() => setPicking(false)} />
    </div>
  )
})
