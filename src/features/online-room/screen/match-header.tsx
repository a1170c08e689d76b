import './room.css'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { robotAvatarAsset } from '#core/house-players.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { regionName } from '#features/account/region/region-name.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { PlayerCard } from '#ui/kit/game/player-card.tsx'
import { useTexts } from '#ui/texts.ts'
import { useTick } from '#ui/tick.ts'
import type { RoomController } from '../controller/room.ts'
import { shownTime } from '../session/clock.ts'
import { type GameSeat, isOver } from '../session/game-session.ts'

interface FacingPlayersProps {
  /** So many stones of each colour are off the board. */
  readonly captured: Readonly<Record<StoneColor, number>>
  readonly children: readonly [ReactNode, ReactNode]
}

/** Both players with their clocks: who is to move, and how long there is. */
export const MatchHeader = observer(function MatchHeader(props: { room: RoomController; onOpponent: () => void }) {
  const { room } = props
  const { session } = room
  if (!session) return null
  return (
    <FacingPlayers captured={session.captured}>
      <MatchPlayer {...props} color="black" />
      <MatchPlayer {...props} color="white" />
    </FacingPlayers>
  )
})

/** Black's card and White's, and between them what each has taken. */
export function FacingPlayers({ captured: { black, white }, children }: FacingPlayersProps) {
  const [blackCard, whiteCard] = children
  return (
    <div className="match-header">
      {blackCard}
      <span className="match-between">
        <b>VS</b>
        {black + white > 0 && (
          <span data-key="match.captures_pill" className="match-captures">{`●${white} ○${black}`}</span>
        )}
      </span>
      {whiteCard}
    </div>
  )
}

const MatchPlayer = observer(function MatchPlayer({
  room,
  color,
  onOpponent,
}: {
  room: RoomController
  color: StoneColor
  onOpponent: () => void
}) {
  const texts = useTexts()
  const { session, link, myColor } = room
  const seat = session?.seats.find((other) => other.color === color)
  const time = session && shownTime(session, color)
  const isRunning = time && session.clock?.running === color
  const untilNextSecond = isRunning ? Math.max((time.ms % 1000) + 1, 100) : 1000
  useTick(room.isFinished ? undefined : untilNextSecond)
  const isMe = myColor === color
  const isAway = session && !isOver(session) && (isMe ? link.isCut : seat && seat.connection !== 'online')
  const grace = seat && graceSeconds(seat, link.serverNow())
  const absence =
    grace === undefined
      ? texts.offline
      : grace > 0
        ? texts.opponentOfflineXSRemaining(grace)
        : texts.offlineGracePeriodExpired
  const name = seat?.displayName ?? (isMe ? texts.you : texts.opponent)
  return (
    <PlayerCard
      data-key={`match.player.${seat?.userId ?? color}`}
      black={color === 'black'}
      alignEnd={color === 'white'}
      name={seat ? name : texts.waitingForOpponent}
      isEmpty={!seat}
      line={seat && describeSeat(seat, texts)}
      // That somebody is offline the badge says; here there is room for how long they may be.
      notice={isAway && !isMe && grace !== undefined ? absence.split(' · ').at(-1) : undefined}
      avatarUrl={seat?.avatarUrl}
      asset={robotAvatarAsset(seat?.userId)}
      isTurn={session?.status === 'playing' && session.toPlay === color}
      remainingMs={time?.ms}
      periods={time?.periods}
      {...(seat && !isMe && { onTap: onOpponent })}
      {...(isAway && {
        badge: texts.offline,
        badgeTitle: absence,
        badgeKey: `match.player_status.${seat?.userId}`,
      })}
    />
  )
})

/** The rank; in a game between two regions also where the player comes from. */
export const describeSeat = ({ goRank, region }: Pick<GameSeat, 'goRank' | 'region'>, texts: AppLocalizations) =>
  [goRank && rankLabel(texts, goRank), region && regionName(region, texts)].filter(Boolean).join(' · ')

/** Until an absent player loses the game. */
function graceSeconds({ connection, disconnectDeadline }: GameSeat, now: number): number | undefined {
  if (connection === 'online' || !disconnectDeadline) return undefined
  return Math.max(0, Math.ceil((disconnectDeadline.getTime() - now) / 1000))
}
