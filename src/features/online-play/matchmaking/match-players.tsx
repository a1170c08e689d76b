import './matchmaking.css'
import type { CSSProperties } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { robotAvatarAsset } from '#core/house-players.ts'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { regionName } from '#features/account/region/region-name.ts'
import type { GameSeat, GameSession } from '#features/online-room/session/game-session.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { AppCard } from '#ui/kit/card.tsx'
import { PlayerAvatar } from '#ui/kit/picture/avatar.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'

/** Both players and what they are about to play. */
export function MatchPlayersHeader({ session }: { session: GameSession | undefined }) {
  const texts = useTexts()
  const seat = (color: StoneColor) => session?.seats.find((other) => other.color === color)
  return (
    <AppCard className="flex w-full flex-col items-center gap-3 p-4">
      <div className="flex w-full items-center gap-3">
        <MatchPlayer seat={seat('black')} color="black" />
        <span className="match-badge">VS</span>
        <MatchPlayer seat={seat('white')} color="white" />
      </div>
      {session && (
        <p className="rounded-full border border-line bg-surface-low px-3 py-1 text-sm font-medium text-muted">
          {[
            texts.boardSizeX(session.boardSize),
            ...(session.rules ? [texts[ruleNames[session.rules]]] : []),
            `${texts.komi} ${session.komi.toFixed(1)}`,
          ].join(' · ')}
        </p>
      )}
      {session?.ratingEligible && <p className="text-sm text-muted">{texts.thisGameIsRated}</p>}
    </AppCard>
  )
}

function MatchPlayer({ seat, color }: { seat: GameSeat | undefined; color: StoneColor }) {
  const texts = useTexts()
  const isBlack = color === 'black'
  const about = [texts[color], ...(seat?.goRank ? [rankLabel(texts, seat.goRank)] : [])]
  return (
    <div
      // Somebody who arrives comes in as well.
      key={seat?.userId}
      className="match-player"
      style={{ '--side': isBlack ? -1 : 1 } as CSSProperties}
    >
      <span className="relative">
        <PlayerAvatar
          name={seat?.displayName}
          imageUrl={seat?.avatarUrl}
          asset={robotAvatarAsset(seat?.userId)}
          size={58}
        />
        <Stone black={isBlack} className={`absolute -bottom-0.5 text-[18px] ${isBlack ? '-right-0.5' : '-left-0.5'}`} />
      </span>
      <b className="mt-2 line-clamp-2 font-semibold">{seat?.displayName ?? texts.waitingForOpponent}</b>
      <span className="mt-1 text-sm text-muted">{about.join(' · ')}</span>
      {seat?.region && <span className="text-sm text-muted">{regionName(seat.region, texts)}</span>}
    </div>
  )
}
