import { Lightbulb, RefreshCw, Scale, Share2 } from 'lucide-react'
import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { PlayersPair } from '#ui/kit/game/players-line.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'

export interface ReviewBarProps {
  readonly names: Readonly<Partial<Record<StoneColor, string>>>
  readonly profiles?: Readonly<Record<StoneColor, string | undefined>> | undefined
  /** Leads to a review with the coach. */
  readonly coach?: ReactNode
  /** The analysis is there. */
  readonly isReady: boolean
  /** Says why most of this rests until then. */
  readonly onTooEarly: () => void
  readonly isScoring?: boolean
  readonly onShare?: (() => void) | undefined
  /** Judges the game once more, by its own rules. */
  readonly onRejudge?: (() => void) | undefined
  readonly onRules: () => void
  readonly onSuggestions: () => void
  /** They are shown at every position. */
  readonly hasSuggestions?: boolean
  readonly isSuggesting?: boolean
  /** Where the way back leads to when nothing lies below. */
  readonly back?: string | undefined
  readonly onBack?: (() => void) | undefined
}

/** Who played, and what can be done with the whole game. */
export function ReviewBar(props: ReviewBarProps) {
  const { names, coach, isReady, isScoring = false, onShare, onRejudge, onRules, onSuggestions, onBack } = props
  const texts = useTexts()
  const whenReady = (run: () => void) => ({ 'aria-disabled': !isReady, onClick: isReady ? run : props.onTooEarly })
  return (
    <AppBar
      className="gap-0!"
      title={<PlayersPair names={names} profiles={props.profiles} className="font-sans" />}
      back={props.back ?? '/game-records'}
      {...(onBack && { onBack })}
      actions={
        <>
          {coach}
          {onRejudge && (
            <IconButton
              label={texts.recalculate}
              disabled={isScoring}
              data-key="review.rejudge"
              {...whenReady(onRejudge)}
            >
              <RefreshCw />
            </IconButton>
          )}
          {onShare && (
            <IconButton label={texts.share} data-key="review.share" {...whenReady(onShare)}>
              <Share2 />
            </IconButton>
          )}
          <IconButton
            label={texts.rulesAndKomiSimulation}
            aria-busy={isScoring}
            data-key="review.rules"
            {...whenReady(onRules)}
          >
            {isScoring ? <StonesTurning className="text-[18px]" /> : <Scale />}
          </IconButton>
          <IconButton
            label={texts.showSuggestedMoves}
            aria-pressed={props.hasSuggestions ?? false}
            data-key="review.suggestions"
            className="aria-pressed:bg-amber-soft aria-pressed:text-on-amber-soft"
            {...whenReady(onSuggestions)}
          >
            {props.isSuggesting ? <StonesTurning className="text-[18px]" /> : <Lightbulb />}
          </IconButton>
        </>
      }
    />
  )
}
