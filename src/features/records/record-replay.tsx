import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import { BoardScreenLayout } from '#ui/board/board-screen-layout.tsx'
import { BoardSeat } from '#ui/board/board-seat.tsx'
import { BoardView } from '#ui/board/board-view.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Slider } from '#ui/kit/fields/slider.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { recordTexts } from './texts.ts'

interface RecordPlayer {
  readonly name?: string | undefined
  /** Leads to the player's own page; guests and people of other places have none. */
  readonly onOpen?: (() => void) | undefined
}

interface RecordReplayProps {
  /** Nothing while it loads, or when it did not come. */
  readonly record?:
    | {
        readonly boardSize: number
        readonly players: Readonly<Record<StoneColor, RecordPlayer>>
        readonly stones: readonly Move[]
        readonly lastMove?: BoardPoint | undefined
        readonly at: number
        readonly last: number
        /** How it ended, as a sentence. */
        readonly result?: string | undefined
        /** Said of a game that only measured the player's strength. */
        readonly notice?: string | undefined
      }
    | undefined
  /** Why there is none, in words. */
  readonly failure?: string | undefined
  readonly onRetry?: (() => void) | undefined
  readonly onGo: (move: number) => void
  readonly onReport?: (() => void) | undefined
  /** For those who have come from outside: there is more to do here than to look. */
  readonly onPlay?: (() => void) | undefined
  /** Where "back" leads when no page lies below; `false` for those who have come from outside. */
  readonly back?: string | false
}

/** A finished game, to be stepped through. */
export function RecordReplay({
  record,
  failure,
  onRetry,
  onGo,
  onReport,
  onPlay,
  back = '/game-records',
}: RecordReplayProps) {
  const texts = useTexts()
  const own = useOwnTexts(recordTexts)
  const nameOf = (color: StoneColor) => record?.players[color].name ?? texts[color]
  const bar = (
    <AppBar
      title={record ? `${nameOf('black')} vs ${nameOf('white')}` : texts.record}
      back={back}
      actions={
        <>
          {record && onReport && (
            <Button kind="quiet" size="small" data-key="game_record.report" onClick={onReport}>
              {texts.recordReview}
            </Button>
          )}
          {onPlay && (
            <Button size="small" className="mr-2" data-key="game_record.play" onClick={onPlay}>
              {own.playAGame}
            </Button>
          )}
        </>
      }
    />
  )
  if (!record) {
    return (
      <PageBackground className="flex h-full flex-col">
        {bar}
        {failure ? <ErrorState text={failure} {...(onRetry && { onRetry })} /> : <LoadingState />}
      </PageBackground>
    )
  }
  const { boardSize, players, stones, lastMove, at, last, result, notice } = record
  return (
    <PageBackground className="h-full" data-key="game_record.page">
      <BoardScreenLayout
        bar={bar}
        top={
          <div className="flex flex-col gap-2 px-4 pb-2">
            {notice && (
              <AppCard data-key="game_record.assessment_notice" className="p-3 text-center text-sm">
                {notice}
              </AppCard>
            )}
            {result && (
              <p data-key="game_record.result" className="text-center font-semibold text-muted">
                {result}
              </p>
            )}
            {(players.black.onOpen ?? players.white.onOpen) && (
              <div className="flex items-center justify-center gap-3">
                <PlayerLink color="black" player={players.black} />
                <span className="flex-none text-sm text-muted">vs</span>
                <PlayerLink color="white" player={players.white} />
              </div>
            )}
          </div>
        }
        board={
          <BoardSeat centered>
            <BoardView dataKey="game_record.board" boardSize={boardSize} stones={stones} lastMove={lastMove ?? null} />
          </BoardSeat>
        }
        bottom={
          <div className="flex flex-col gap-1 px-4 pt-2 pb-[max(16px,env(safe-area-inset-bottom))]">
            <p data-key="game_record.position" className="text-center font-semibold tabular-nums">
              {texts.moveX(at)}
            </p>
            <Slider
              label={texts.browseMoves}
              min={0}
              max={last}
              value={at}
              aria-valuetext={texts.moveXOfX(at, last)}
              data-key="game_record.slider"
              onValueChange={onGo}
            />
            <div className="flex">
              <MoveSteps isGame name="game_record" at={at} last={last} onGo={onGo}>
                <span className="w-4" />
              </MoveSteps>
            </div>
          </div>
        }
      />
    </PageBackground>
  )
}

/** Leads to the player's page, where there is one. */
function PlayerLink({ color, player }: { color: StoneColor; player: RecordPlayer }) {
  const texts = useTexts()
  const { name = texts[color], onOpen } = player
  const look = 'flex min-h-11 min-w-0 items-center gap-2 rounded-md px-2 font-semibold'
  const content = (
    <>
      <Stone black={color === 'black'} className="text-[18px]" />
      <span className="truncate">{name}</span>
    </>
  )
  if (!onOpen) return <span className={look}>{content}</span>
  return (
    <button
      type="button"
      data-key={`game_record.player.${color}`}
      className={`quiet text-primary ${look}`}
      onClick={onOpen}
    >
      {content}
    </button>
  )
}
