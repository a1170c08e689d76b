import { observer } from 'mobx-react-lite'
import { robotAvatarAsset } from '#core/house-players.ts'
import { explain } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { OpponentStyleCard } from '#features/ranks/style/opponent-style-card.tsx'
import { playStyleServiceProvider } from '#features/ranks/style/play-style-service.ts'
import { PlayerFollow } from '#features/social/profile/player-follow.ts'
import { userApiProvider } from '#features/social/user-api.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { gameChatServiceProvider } from '../chat/chat-service.ts'
import type { RoomController } from '../controller/room.ts'
import { opponentSeat } from '../session/game-session.ts'
import { OpponentFeedback } from './feedback.ts'
import { opponentServiceProvider } from './opponent-service.ts'
import { type OpponentSeat, OpponentSheet } from './opponent-sheet.tsx'
import { ReportDialog } from './report-dialog.tsx'

interface RoomOpponentProps {
  roomId: string
  room: RoomController
  open: boolean
  onClose: () => void
}

/** Whom the player sits opposite, with all that can be done about it. */
export const RoomOpponent = observer(function RoomOpponent({ roomId, room, open, onClose }: RoomOpponentProps) {
  const { session, link } = room
  const seat = session && opponentSeat(session, link.userId)
  if (!seat?.userId) return null
  const { userId, displayName, avatarUrl, goRank, color } = seat
  return (
    <Sheet
      key={userId}
      roomId={roomId}
      room={room}
      open={open}
      onClose={onClose}
      seat={{ userId, displayName, avatarUrl, goRank, color }}
    />
  )
})

const Sheet = observer(function Sheet(props: RoomOpponentProps & { seat: OpponentSeat }) {
  const { roomId, room, open, onClose, seat } = props
  const { userId } = room.link
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const service = useService(opponentServiceProvider)
  const chat = useService(gameChatServiceProvider)
  const styles = useService(playStyleServiceProvider)
  const ask = { enabled: open }
  const profile = useAnswer(['opponent', roomId, 'profile'], () => service.profile(userId, roomId, seat), ask)
  const capability = useAnswer(['opponent', roomId, 'chat'], () => chat.capability(roomId), ask)
  const given = useAnswer(['opponent', roomId, 'feedback'], () => service.feedback(roomId), ask)
  const intel = useAnswer(['opponent', roomId, 'style'], () => styles.opponentIntel(roomId), ask)
  const follow = useController((get) => new PlayerFollow(get(userApiProvider), snackBars, { roomId }))
  const feedback = useController(() => new OpponentFeedback(service, roomId, 'in-game-report'))
  const muting = useController(() => new Task())

  const isMuted = capability.data?.mutedByMe === true
  const toggleMute = async () => {
    const isDone = await muting.run(async () => {
      await chat.setMuted(roomId, !isMuted)
      await capability.refresh()
    })
    if (isDone) snackBars.show(isMuted ? 'opponentsMessagesUnmuted' : 'opponentsInGameMessagesMuted')
    else if (muting.error) snackBars.show(explain(muting.error))
  }
  const changed = follow.changed && {
    followState: follow.changed.followState,
    canFollow: follow.changed.canFollow,
  }
  const shown = profile.data && { ...profile.data, ...changed }
  return (
    <>
      <OpponentSheet
        open={open}
        onClose={onClose}
        seat={seat}
        profile={{ ...profile, data: shown }}
        followBusy={follow.changing.isRunning}
        onFollow={() => shown && follow.toggle(shown)}
        muted={isMuted}
        canMute={capability.data?.blocked === false}
        muteBusy={muting.isRunning}
        onMute={toggleMute}
        feedbackKind={given.data ?? undefined}
        // Nobody is behind one of the server's own players.
        feedbackLoading={given.state === 'loading' || robotAvatarAsset(seat.userId) !== undefined}
        feedbackBusy={feedback.submitting.isRunning}
        onReport={feedback.askForReport}
        style={
          <OpponentStyleCard
            intel={intel}
            myColor={room.myColor ?? 'black'}
            onMyStyle={() => {
              onClose()
              navigation.push('/settings/play-style')
            }}
          />
        }
      />
      <ReportDialog
        open={feedback.isReporting}
        onClose={feedback.closeReport}
        onSubmit={async (reason, detail) => {
          if (await feedback.report({ reason, detail }, given.refresh)) snackBars.show('reportSubmittedForReview')
          else if (feedback.submitting.error) snackBars.show(explain(feedback.submitting.error))
        }}
      />
    </>
  )
})
