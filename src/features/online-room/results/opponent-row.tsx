import { Check, UserPlus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { robotAvatarAsset } from '#core/house-players.ts'
import { Task } from '#core/task.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { userApiProvider } from '#features/social/user-api.ts'
import { isFollowed } from '#features/social/user-summary.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { PlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { OpponentFeedbackPanel } from '../opponent/feedback-panel.tsx'
import { type GameSeat, type GameSession, opponentSeat } from '../session/game-session.ts'

/** Whom the game was against, and the way to see more of them. */
export const OpponentRow = observer(function OpponentRow({ session }: { session: GameSession }) {
  const { viewer } = useService(sessionControllerProvider)
  const seat = opponentSeat(session, viewer?.id ?? '')
  return seat && <Row session={session} seat={seat} />
})

const Row = observer(function Row({ session, seat }: { session: GameSession; seat: GameSeat }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const users = useService(userApiProvider)
  const profile = useAnswer(['people', 'profile', seat.userId], () => users.publicPlayerProfile(seat.userId))
  const isFollowing = profile.data !== undefined && isFollowed(profile.data.followState)
  const asking = useController(() => new Task())
  const follow = () =>
    asking.run(async () => {
      await users.followRoomOpponent(session.roomId)
      await profile.refresh()
    })
  const onProfile = () =>
    navigation.push(`/users/${encodeURIComponent(seat.userId)}?roomId=${encodeURIComponent(session.roomId)}`)
  return (
    <div data-key="game_result.opponent">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <button
          type="button"
          data-key="game_result.profile"
          className="sinks -m-1 flex min-w-min flex-1 items-center gap-3 rounded-lg p-1 text-start"
          onClick={onProfile}
        >
          <PlayerAvatar
            name={seat.displayName}
            imageUrl={seat.avatarUrl}
            asset={robotAvatarAsset(seat.userId)}
            size={42}
          />
          {/* A long name has the line for itself, unless the screen is so short that the dialog would scroll. */}
          <span className="max-w-[calc(100%-54px)] min-w-min flex-1">
            <b className="line-clamp-2 font-semibold text-ink [@media(max-height:44rem)]:block [@media(max-height:44rem)]:w-0 [@media(max-height:44rem)]:min-w-full [@media(max-height:44rem)]:truncate">
              {seat.displayName ?? texts.opponent}
            </b>
            {seat.goRank && (
              <span className="text-sm whitespace-nowrap text-muted">{rankLabel(texts, seat.goRank)}</span>
            )}
          </span>
        </button>
        {/* People follow each other inside a region. */}
        {(profile.data?.canFollow ?? !seat.region) && (
          <Button
            kind="secondary"
            size="small"
            className="ms-auto"
            data-key="game_result.follow"
            icon={isFollowing ? <Check /> : <UserPlus />}
            busy={asking.isRunning}
            disabled={isFollowing}
            onClick={follow}
          >
            {isFollowing ? texts.following : texts.follow}
          </Button>
        )}
      </div>
      {!robotAvatarAsset(seat.userId) && (
        <div className="pt-3">
          <OpponentFeedbackPanel roomId={session.roomId} />
        </div>
      )}
      {asking.error !== undefined && (
        <p role="alert" className="mt-1 text-sm text-red">
          {texts.couldNotFollowTryAgain}
        </p>
      )}
    </div>
  )
})
