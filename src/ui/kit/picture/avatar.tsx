import { User } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'
import { Stone } from '../stones.tsx'
import { initialOf } from './initial.ts'
import { RemoteImage } from './remote-image.tsx'

export interface PlayerAvatarProps {
  name?: string | null
  /** A picture of the backend; an `asset` that comes with the app goes before it. */
  imageUrl?: string | null
  asset?: string | null
  size?: number
  className?: string
}

/** A player's round picture; without one the initial, without a name a person. */
export function PlayerAvatar({ name, imageUrl, asset, size = 40, className }: PlayerAvatarProps) {
  const displayName = name?.trim() ?? ''
  const initial = initialOf(displayName)
  const fallback = (
    <span
      data-key="player_avatar.fallback"
      className="grid size-full place-items-center bg-primary-soft text-on-primary-soft"
    >
      {initial ? <span style={{ fontSize: size * 0.42 }}>{initial}</span> : <User size={size * 0.55} />}
    </span>
  )
  const assetPath = asset?.trim()
  const picture = assetPath || imageUrl?.trim()
  return (
    <Disc size={size} label={displayName} className={classNames('font-semibold', className)}>
      {picture ? (
        <RemoteImage
          key={picture}
          src={picture}
          data-key={assetPath ? 'player_avatar.asset' : 'player_avatar.image'}
          fallback={fallback}
        />
      ) : (
        fallback
      )}
    </Disc>
  )
}

/** A climber of the ladder: the initial as the name writes it, "?" without a name. */
export function LadderAvatar({ displayName, avatarUrl }: { displayName: string; avatarUrl?: string | null }) {
  const fallback = (
    <span className="grid size-full place-items-center bg-primary-soft font-semibold text-on-primary-soft">
      {initialOf(displayName) || '?'}
    </span>
  )
  return (
    <Disc size={40}>{avatarUrl ? <RemoteImage key={avatarUrl} src={avatarUrl} fallback={fallback} /> : fallback}</Disc>
  )
}

/** A player in the head of a game record, in the light of the colour held. */
export function RecordPlayerAvatar({
  name,
  avatarUrl,
  asset,
  black,
}: {
  name?: string | null
  avatarUrl?: string | null
  asset?: string | null
  black: boolean
}) {
  const picture = asset || avatarUrl
  const fallback = (
    <span className={classNames('record-initial', black ? 'record-initial-black' : 'record-initial-white')}>
      {initialOf(name ?? '').toUpperCase()}
    </span>
  )
  return (
    <span className="relative inline-block flex-none">
      <Disc size={64} className="record-ring">
        {picture ? <RemoteImage key={picture} src={picture} fallback={fallback} /> : fallback}
      </Disc>
      <StoneMarker black={black} className="absolute -right-[3px] -bottom-px" />
    </span>
  )
}

/** Says which colour a player holds. */
export function StoneMarker({ black, className }: { black: boolean; className?: string }) {
  return <Stone black={black} className={classNames('border-2 border-white text-[22px]', className)} />
}

function Disc({
  size,
  label,
  className,
  children,
}: {
  size: number
  label?: string
  className?: string
  children: ReactNode
}) {
  return (
    <span
      {...(label && { role: 'img', 'aria-label': label })}
      className={classNames('disc', className)}
      style={{ width: size, height: size }}
    >
      {children}
    </span>
  )
}
