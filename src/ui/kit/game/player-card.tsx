import './player-card.css'
import type { ComponentProps, CSSProperties } from 'react'
import { useTexts } from '#ui/texts.ts'
import { classNames } from '../class-names.ts'
import { longestWord, wholeWords } from '../letter-size.ts'
import { PlayerAvatar } from '../picture/avatar.tsx'
import { ClockText, clockPressure, formatClock } from './clock.tsx'

interface TurnCardProps extends Omit<ComponentProps<'div'>, 'onClick'> {
  readonly isTurn: boolean
  readonly remainingMs?: number | undefined
  readonly onTap?: (() => void) | undefined
}

/** Frames what belongs to a player: lit while it is their turn, glowing while little time is left. */
export function TurnCard({ isTurn, remainingMs, onTap, className, ...rest }: TurnCardProps) {
  const look = {
    'data-turn': isTurn || undefined,
    'data-pressure': isTurn ? clockPressure(remainingMs) : undefined,
    className: classNames('turn-card raised', className),
  }
  if (!onTap) return <div {...look} {...rest} />
  return <button type="button" onClick={onTap} {...look} {...(rest as ComponentProps<'button'>)} />
}

export interface PlayerCardProps {
  readonly black: boolean
  readonly name: string
  /** Nobody sits there yet: the name says so. */
  readonly isEmpty?: boolean
  /** Rank, region and the like. */
  readonly line?: string | undefined
  /** Stands in place of colour and line while it matters more. */
  readonly notice?: string | undefined
  readonly avatarUrl?: string | undefined
  /** A picture that comes with the app. */
  readonly asset?: string | undefined
  readonly isTurn: boolean
  /** Absent: a game without clocks. */
  readonly remainingMs?: number | undefined
  /** Periods of byo-yomi that are left, once they count. */
  readonly periods?: number | undefined
  /** What a finished game tells of the time, in place of a clock that runs. */
  readonly time?: string | undefined
  /** A word over the picture, as that somebody is offline, and what more there is to say. */
  readonly badge?: string | undefined
  readonly badgeTitle?: string | undefined
  readonly badgeKey?: string | undefined
  /** Mirrored, for the right side of a board's head. */
  readonly alignEnd?: boolean
  readonly onTap?: (() => void) | undefined
  readonly 'data-key'?: string
}

/** What fits beside the picture on a small phone: so many letters in small, so many in full size. */
const lettersInLine = 11
const shortName = 8

/** Who plays, with which stones, and how much time they have. */
export function PlayerCard(props: PlayerCardProps) {
  const { black, name, line, notice, isTurn, remainingMs, periods, time, badge, alignEnd, onTap } = props
  const texts = useTexts()
  const color = black ? texts.black : texts.white
  const clock =
    time ?? (remainingMs !== undefined && formatClock(remainingMs) + (periods === undefined ? '' : ` · ×${periods}`))
  return (
    <TurnCard
      isTurn={isTurn}
      remainingMs={remainingMs}
      onTap={onTap}
      data-key={props['data-key']}
      className={classNames('player-card', alignEnd && 'player-card-end')}
    >
      <span className="relative flex-none" title={props.badgeTitle}>
        <PlayerAvatar name={props.isEmpty ? null : name} imageUrl={props.avatarUrl} asset={props.asset} size={34} />
        {badge && (
          <span data-key={props.badgeKey} className="player-badge">
            {badge}
          </span>
        )}
      </span>
      <span className="@container min-w-0 flex-1">
        <strong
          // What is too long even in small letters is cut, not broken.
          className={classNames('player-name', longestWord(name) > lettersInLine && 'block truncate')}
          data-long={name.length > shortName || undefined}
          style={{ '--size': wholeWords(name) } as CSSProperties}
        >
          {name}
        </strong>
        <span className="line-clamp-2 text-xs text-muted">
          {/* No line begins with the dot, or ends between a number and its "kyu". */}
          {notice ??
            [name !== color && color, line]
              .filter(Boolean)
              .join(' · ')
              .replace(/ (?=·)|(?<=\d) /g, '\u00a0')}
        </span>
        {clock && (
          <ClockText
            text={clock}
            pressure={isTurn ? clockPressure(remainingMs) : undefined}
            className={isTurn ? 'font-semibold' : undefined}
          />
        )}
      </span>
    </TurnCard>
  )
}
