import {
  ChevronDown,
  CircleSlash,
  Eye,
  Map as MapIcon,
  Pause,
  Play,
  Pointer,
  RotateCcw,
  Route,
  Undo2,
} from 'lucide-react'
import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { Chip } from '#ui/kit/chip.tsx'
import { Facts } from '#ui/kit/facts.tsx'
import { SegmentedControl } from '#ui/kit/fields/choice.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { useMotionAllowed } from '#ui/kit/motion.ts'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'

/** The game itself, moves of one's own, or whose the points are. */
type ReviewMode = 'browse' | 'tryPlay' | 'estimate'

interface ReviewModeChipProps {
  readonly mode: ReviewMode
  readonly at: number
  readonly last: number
}

const chipIcons: Readonly<Record<ReviewMode, ReactNode>> = {
  browse: <Eye />,
  tryPlay: <Pointer />,
  estimate: <MapIcon />,
}

/** What the board shows just now: the game, moves of one's own, or whose the points are. */
export function ReviewModeChip({ mode, at, last }: ReviewModeChipProps) {
  const texts = useTexts()
  const text =
    mode === 'tryPlay'
      ? texts.tryPlaySandbox
      : mode === 'estimate'
        ? texts.estimateReference
        : at === last
          ? texts.browseFinal
          : texts.browseMoveX(at)
  return (
    <span data-key="review.mode_chip" data-mode={mode} className="review-mode-chip">
      <span aria-hidden>{chipIcons[mode]}</span>
      <span className="line-clamp-2">{text}</span>
    </span>
  )
}

interface TryPlayTools {
  readonly toPlay: StoneColor
  readonly moveCount: number
  /** The board takes no more moves. */
  readonly isFull: boolean
  /** Not while a move is asked for, nor while a line is played out. */
  readonly onSide?: ((color: StoneColor) => void) | undefined
  readonly onUndo: () => void
  readonly onReset: () => void
  readonly onPass?: (() => void) | undefined
  readonly onEstimate?: (() => void) | undefined
  readonly onLeave: () => void
}

interface ReviewToolbarProps {
  /** Moves of one's own are on the board. */
  readonly tryPlay?: TryPlayTools | undefined
  readonly onLeaveEstimate?: (() => void) | undefined
  readonly onBrowse: () => void
  /** Missing where it can't be had. */
  readonly onTryPlay?: (() => void) | undefined
  readonly onEstimate?: (() => void) | undefined
}

/** The three ways to look at a position, or the tools of the one that is chosen. */
export function ReviewToolbar({ tryPlay, onLeaveEstimate, onBrowse, onTryPlay, onEstimate }: ReviewToolbarProps) {
  const texts = useTexts()
  if (onLeaveEstimate) {
    return (
      <div className="review-tools" data-key="review.toolbar">
        <Tool isMain icon={<MapIcon />} label={texts.closeEstimate} name="leave_estimate" onTap={onLeaveEstimate} />
      </div>
    )
  }
  if (tryPlay) return <TryPlayToolbar {...tryPlay} />
  return (
    <div className="review-modes" data-key="review.toolbar">
      <Mode isChosen icon={<Eye />} label={texts.browse} name="browse" onTap={onBrowse} />
      <Mode icon={<Pointer />} label={texts.tryMoves} name="try_play" onTap={onTryPlay} />
      <Mode icon={<MapIcon />} label={texts.estimate} name="estimate" onTap={onEstimate} />
    </div>
  )
}

function Mode({ icon, label, name, isChosen = false, onTap }: Omit<ToolProps, 'isMain'> & { isChosen?: boolean }) {
  const texts = useTexts()
  return (
    <button
      type="button"
      title={label}
      aria-pressed={isChosen}
      disabled={!onTap}
      data-key={`review.mode.${name}`}
      className="review-mode"
      onClick={onTap}
    >
      {icon}
      <span className="line-clamp-2">{onTap ? label : `${label} · ${texts.unavailable}`}</span>
    </button>
  )
}

function TryPlayToolbar(props: TryPlayTools) {
  const { toPlay, moveCount, isFull, onSide, onUndo, onReset, onPass, onEstimate, onLeave } = props
  const texts = useTexts()
  return (
    <div className="flex flex-col gap-1" data-key="review.toolbar">
      {isFull && (
        <p role="status" className="text-center text-xs text-muted">
          {texts.tryPlayReachedThe128Move}
        </p>
      )}
      <SegmentedControl
        label={toPlay === 'black' ? texts.blackToPlay : texts.whiteToPlay}
        value={toPlay}
        onValueChange={(color) => onSide?.(color)}
        choices={(['black', 'white'] as const).map((value) => ({
          value,
          label: texts[value],
          icon: <Stone black={value === 'black'} className="text-[16px]" />,
          disabled: !onSide && value !== toPlay,
        }))}
        className="p-0.5!"
        data-key="review.try_play_side"
      />
      <div className="review-tools review-tools-many">
        <Tool icon={<Undo2 />} label={texts.undoMove} name="try_play_undo" onTap={moveCount ? onUndo : undefined} />
        <Tool
          icon={<RotateCcw />}
          label={texts.resetVariation}
          name="try_play_reset"
          onTap={moveCount ? onReset : undefined}
        />
        <Tool icon={<CircleSlash />} label={texts.passMove} name="try_play_pass" onTap={onPass} />
        {onEstimate && <Tool icon={<MapIcon />} label={texts.estimate} name="try_play_estimate" onTap={onEstimate} />}
        <Tool isMain icon={<Eye />} label={texts.endTryPlay} name="try_play_leave" onTap={onLeave} />
      </div>
    </div>
  )
}

interface ToolProps {
  readonly icon: ReactNode
  readonly label: string
  readonly name: string
  /** The mode one is in, or the way out of it. */
  readonly isMain?: boolean
  readonly onTap: (() => void) | undefined
}

function Tool({ icon, label, name, isMain = false, onTap }: ToolProps) {
  return (
    <Button
      kind={isMain ? 'primary' : 'soft'}
      size="small"
      icon={icon}
      title={label}
      disabled={!onTap}
      data-key={`review.${name}`}
      onClick={onTap}
    >
      <span className="line-clamp-2">{label}</span>
    </Button>
  )
}

interface ReplayControlsProps {
  readonly at: number
  readonly last: number
  /** Missing while the board shows something else than the game. */
  readonly onGo?: ((to: number) => void) | undefined
  /** Opens the list of all moves. */
  readonly onPick?: (() => void) | undefined
  readonly isPass?: boolean
}

/** Goes through the game, move by move or to its ends. */
export function ReplayControls({ at, last, onGo, onPick, isPass = false }: ReplayControlsProps) {
  const texts = useTexts()
  return (
    <div className="flex" data-key="review.controls">
      <MoveSteps isGame isMain name="review.move" at={at} last={last} onGo={onGo}>
        <button
          type="button"
          disabled={!onPick || !onGo}
          data-key="review.move_counter"
          onClick={onPick}
          className="quiet flex min-h-11 min-w-[104px] items-center justify-center gap-1 rounded-md px-1 font-semibold tabular-nums disabled:opacity-45"
        >
          <span className="line-clamp-2 text-sm/5">
            <Facts>{[texts.moveX(at), isPass && texts.passMove].filter(Boolean).join(' · ')}</Facts>
          </span>
          <ChevronDown aria-hidden className="size-4 flex-none text-muted" />
        </button>
      </MoveSteps>
    </div>
  )
}

interface VariationPlayerBarProps {
  readonly step: number
  readonly length: number
  readonly winrateBlack?: number | undefined
  readonly isPlaying: boolean
  /** Stands beside the way out. */
  readonly end?: ReactNode
  readonly onStep: (step: number) => void
  readonly onPlay: () => void
  readonly onClose: () => void
}

/** Plays out a line, in the place of the game's own. */
export function VariationPlayerBar(props: VariationPlayerBarProps) {
  const { step, length, winrateBlack, isPlaying, end, onStep, onPlay, onClose } = props
  const texts = useTexts()
  const moves = useMotionAllowed()
  return (
    <div className="review-map flex flex-col justify-between" data-key="review.variation_bar">
      <p
        role="status"
        className="flex items-center gap-2 text-sm/5 font-semibold text-on-amber-soft max-[24rem]:text-xs/5"
      >
        <Route aria-hidden className="size-4 flex-none" />
        <span className="min-w-0 flex-1 truncate tabular-nums">{texts.recommendedLineXX(step, length)}</span>
        {winrateBlack !== undefined && (
          <Chip tone="amber" icon={<Stone black className="text-[10px]" />} className="tabular-nums">
            {texts.winRateX((100 * winrateBlack).toFixed(1))}
          </Chip>
        )}
      </p>
      <div className="flex items-center justify-center gap-2">
        <MoveSteps name="review.variation" at={step} last={length} onGo={onStep}>
          <IconButton
            label={isPlaying ? texts.linePause : texts.autoPlay}
            disabled={!moves}
            data-key="review.variation_play"
            onClick={onPlay}
          >
            {isPlaying ? <Pause /> : <Play />}
          </IconButton>
        </MoveSteps>
        <Button kind="soft" size="small" className="ms-2" data-key="review.variation_close" onClick={onClose}>
          {texts.exitLine}
        </Button>
        {end}
      </div>
    </div>
  )
}
