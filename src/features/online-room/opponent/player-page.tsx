import { observer } from 'mobx-react-lite'
import { robotAvatarAsset } from '#core/house-players.ts'
import { PlayerFollow } from '#features/social/profile/player-follow.ts'
import { PlayerProfileView } from '#features/social/profile/player-profile-view.tsx'
import { userApiProvider } from '#features/social/user-api.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { OpponentFeedbackPanel } from './feedback-panel.tsx'

interface PlayerPageProps {
  userId: string
  /** Where the two have met. */
  roomId?: string | undefined
  recordId?: string | undefined
}

/** Another player. It knows boards, where the two may have met; that is why it lies here. */
export default observer(function PlayerPage({ userId, roomId, recordId }: PlayerPageProps) {
  const users = useService(userApiProvider)
  const profile = useAnswer(['people', 'profile', userId], () => users.publicPlayerProfile(userId))
  const follow = useController(
    (get) => new PlayerFollow(users, get(snackBarsProvider), { roomId, recordId }),
    `${userId} ${roomId} ${recordId}`,
  )
  return (
    <PlayerProfileView
      profile={{ ...profile, data: follow.changed ?? profile.data }}
      hasMet={Boolean(roomId || recordId)}
      busy={follow.changing.isRunning}
      onFollow={follow.toggle}
      feedback={roomId && !robotAvatarAsset(userId) && <OpponentFeedbackPanel roomId={roomId} />}
      back={
        recordId
          ? `/game-records/${encodeURIComponent(recordId)}`
          : roomId
            ? `/play/${encodeURIComponent(roomId)}`
            : '/home'
      }
    />
  )
})
