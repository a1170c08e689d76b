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
  /** Stands in the place of the initial. */
  fallbackAsset?: string | null
  /** Until the picture has come, there stands what would be there without it. */
  showLoading?: boolean
  size?: number
  className?: string
}

/** A player's round picture; without one the initial, without a name a person. */
export function PlayerAvatar(props: PlayerAvatarProps) {
  const { name, imageUrl, asset, fallbackAsset, showLoading = false, size = 40, className } = props
  const displayName = name?.trim() ?? ''
  const initial = initialOf(displayName)
  const letter = (
    <span
      data-key="player_avatar.fallback"
      className="grid size-full place-items-center bg-primary-soft text-on-primary-soft"
    >
      {initial ? <span style={{ fontSize: size * 0.42 }}>{initial}</span> : <User className="size-[55%]" />}
    </span>
  )
  const fallbackPath = fallbackAsset?.trim()
  const fallback = fallbackPath ? (
    <RemoteImage key={fallbackPath} src={fallbackPath} data-key="player_avatar.fallback_asset" fallback={letter} />
  ) : (
    letter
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
          {...(showLoading && { loading: fallback })}
        />
      ) : (
        fallback
      )}
    </Disc>
  )
}

interface GroupAvatarProps {
  name: string
  avatarUrl?: string | null
  asset?: string | null
  size?: number
}

/** A member of a club: the initial is a capital, and without any name there is none. */
export function GroupAvatar({ name, avatarUrl, asset, size }: GroupAvatarProps) {
  return <LetterAvatar picture={asset || avatarUrl} letter={initialOf(name).toUpperCase()} size={size} />
}

/** A climber of the ladder: the initial as the name writes it, "?" without a name. */
export function LadderAvatar({ displayName, avatarUrl }: { displayName: string; avatarUrl?: string | null }) {
  return <LetterAvatar picture={avatarUrl} letter={initialOf(displayName) || '?'} />
}

/** Whose app this is: the first two characters in capitals. */
export function ProfileAvatar({ name, avatarUrl }: { name: string; avatarUrl?: string | null }) {
  return <LetterAvatar size={60} picture={avatarUrl?.trim()} letter={initialOf(name, 2).toUpperCase() || 'U'} />
}

interface LetterAvatarProps {
  picture: string | null | undefined
  letter: string
  size?: number | undefined
}

function LetterAvatar({ picture, letter, size = 40 }: LetterAvatarProps) {
  const fallback = (
    <span
      className="grid size-full place-items-center bg-primary-soft font-semibold text-on-primary-soft"
      style={{ fontSize: size * (letter.length > 1 ? 0.36 : 0.42) }}
    >
      {letter}
    </span>
  )
  return <Disc size={size}>{picture ? <RemoteImage key={picture} src={picture} fallback={fallback} /> : fallback}</Disc>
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
