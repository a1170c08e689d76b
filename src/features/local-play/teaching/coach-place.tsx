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
  const [avatarSize, place] = height < 720 ? [64, 'h-24 text-sm'] : height < 880 ? [88, 'h-28'] : [120, 'h-34']
  return (
    <div className={`flex items-end px-3 ${place}`}>
      <CoachSpeechPanel speech={speech} avatarSize={avatarSize} tappable={tappable} className="w-full" />
    </div>
  )
}
