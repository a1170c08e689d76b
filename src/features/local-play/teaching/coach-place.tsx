import { observer } from 'mobx-react-lite'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { CoachAvatarHeight, CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { useScreenLayout } from '#ui/layout.ts'
import { useLastingRoom } from './lasting-room.ts'

interface CoachPlaceProps {
  speech: CoachSpeechController
  tappable?: boolean
}

/** Where the coach stands in a game. It is as high whatever they say, so that the board keeps its place. */
export const CoachPlace = observer(function CoachPlace({ speech, tappable = true }: CoachPlaceProps) {
  const { height, isTabletLandscape } = useScreenLayout()
  const place = useLastingRoom(speech.currentItem)
  if (isTabletLandscape) {
    return (
      <CoachAvatarHeight value={Math.min(360, height - 470)}>
        <CoachSpeechPanel speech={speech} tappable={tappable} className="min-h-[min(460px,100dvh-370px)] px-4" />
      </CoachAvatarHeight>
    )
  }
  const [avatarSize, room] =
    height < 720 ? [64, 'min-h-24 text-sm'] : height < 880 ? [88, 'min-h-28'] : [120, 'min-h-34']
  return (
    <div ref={place} className={`flex items-end px-3 ${room}`}>
      <CoachSpeechPanel speech={speech} avatarSize={avatarSize} tappable={tappable} className="w-full" />
    </div>
  )
})
