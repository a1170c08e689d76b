import '../question/question.css'
import { Check, ChevronDown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { MenuButton } from '#ui/kit/overlay/menu.tsx'
import { useTexts } from '#ui/texts.ts'
import type { VoiceChoice } from './lesson-voices.ts'

interface NarrationRowProps {
  readonly choice: VoiceChoice
  /** What is said has no recording, where all should be heard. */
  readonly isMissing?: boolean
}

/** Below the bar of a lesson that can be heard in several voices, or should be heard and can't. */
export const NarrationRow = observer(function NarrationRow({ choice, isMissing = false }: NarrationRowProps) {
  const texts = useTexts()
  const { voices, current } = choice
  if (!isMissing && voices.length < 2) return null
  return (
    <div className="flex min-h-11 items-center gap-2 px-1 text-sm">
      {voices.length > 1 && (
        <MenuButton
          label={texts.chooseTheTeacherVoiceForLesson}
          icon={
            <span className="question-picker">
              {current!.name}
              <ChevronDown aria-hidden className="size-4" />
            </span>
          }
          data-key="lesson.voices"
          items={voices.map(({ id, name }) => ({
            key: `lesson.voice.${id}`,
            label: name,
            icon: <Check aria-hidden className={id === current!.id ? 'size-4' : 'invisible size-4'} />,
            onSelect: () => choice.choose(id),
          }))}
        />
      )}
      {isMissing && (
        <p role="status" className="min-w-0 flex-1 text-xs text-muted">
          {texts.audioIsUnavailableChooseAnotherVoice}
        </p>
      )}
    </div>
  )
})
