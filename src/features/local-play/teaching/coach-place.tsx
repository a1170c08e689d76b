import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { CoachAvatarHeight, CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { useScreenLayout } from '#ui/layout.ts'

interface CoachPlaceProps {
  speech: CoachSpeechController
  tappable?: boolean
}

/** Where the coach stands in a game. It is as high whatever they say, so that the board keeps its place. */
export function CoachPlace({ speech, tappable = true }: CoachPlaceProps) {
  const { height, isTabletLandscape } = useScreenLayout()
  if (isTabletLandscape) {
    return (
      <CoachAvatarHeight value={Math.min(360, height - 470)}>
        <CoachSpeechPanel speech={speech} tappable={tappable} className="min-h-[min(460px,100dvh-370px)] px-4" />
      </CoachAvatarHeight>
    )
  }
  const isLow = height < 720
  return (
    <div className={`flex items-end px-3 ${isLow ? 'h-24 text-sm' : 'h-28'}`}>
      <CoachSpeechPanel speech={speech} avatarSize={isLow ? 64 : 88} tappable={tappable} className="w-full" />
    </div>
  )
}
