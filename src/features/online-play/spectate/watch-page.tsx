import { observer } from 'mobx-react-lite'
import { numbersOf } from '#core/go/game-position.ts'
import { describeResult } from '#core/go/game-result.ts'
import { writeGameSgf } from '#core/go/sgf-writer.ts'
import { lastStoneMove, type StoneColor } from '#core/go/stone.ts'
import { robotAvatarAsset } from '#core/house-players.ts'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { outcomeOf } from '#features/online-room/results/outcome.ts'
import { moveEffects } from '#features/online-room/screen/move-effects.ts'
import { shownTime } from '#features/online-room/session/clock.ts'
import { type GameSession, isOver } from '#features/online-room/session/game-session.ts'
import { immersiveModeProvider } from '#features/settings/immersive-mode.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { useTick } from '#ui/tick.ts'
import { LiveGameView, type WatchedGame, type WatchedPlayer } from './live-game-view.tsx'
import { spectateServiceProvider } from './spectate-service.ts'
import { SpectateSession } from './spectate-session.ts'

interface WatchPageProps {
  roomId: string
  token: string
}

const phases: Readonly<Partial<Record<GameSession['status'], WatchedGame['phase']>>> = {
  waiting: 'starting',
  scoring: 'scoring',
  suspended: 'paused',
  finished: 'finished',
  aborted: 'finished',
}

/** A game of two others, while they play it. */
export default observer(function WatchPage({ roomId, token }: WatchPageProps) {
  const texts = useTexts()
  const say = useSay()
  const clipboard = useService(clipboardProvider)
  const snackBars = useService(snackBarsProvider)
  const immersive = useService(immersiveModeProvider)
  const { hasSystemBars } = useService(deviceScreenProvider)
  const watching = useController(
    (get) => new SpectateSession(get(spectateServiceProvider), { roomId, token }),
    `${roomId} ${token}`,
  )
  const { session, reviewIndex, shownMoves, showMoveNumbers, trouble } = watching
  useTick(session && !isOver(session) ? 500 : undefined)

  const player = (color: StoneColor): WatchedPlayer => {
    const seat = session!.seats.find((other) => other.color === color)
    const time = shownTime(session!, color)
    return {
      name: seat?.displayName ?? texts[color],
      avatarUrl: seat?.avatarUrl,
      asset: robotAvatarAsset(seat?.userId),
      goRank: seat?.goRank,
      region: seat?.region,
      isAway: seat && !isOver(session!) && seat.connection !== 'online',
      remainingMs: time?.ms,
      periods: time?.periods,
    }
  }
  const effects = session && reviewIndex === undefined ? moveEffects('watch', session.moves, () => true) : []
  const outcome = session && outcomeOf(session, '')
  const copySgf = async () => {
    const { boardSize: size, rules = 'chinese', komi, initialStones: firstStones, moves } = session!
    const firstPlayer = firstStones.length > 0 ? 'white' : 'black'
    const sgf = writeGameSgf({ size, rules, komi, firstStones, firstPlayer, moves })
    if (await clipboard.writeText(sgf)) snackBars.show('sgfCopied')
  }
  return (
    <LiveGameView
      connection={watching.connection}
      roomId={roomId}
      game={
        session && {
          boardSize: session.boardSize,
          players: { black: player('black'), white: player('white') },
          phase: phases[session.status] ?? 'playing',
          toPlay: session.toPlay ?? 'black',
          moveCount: session.moves.length,
          captured: session.captured,
          stones: watching.stones,
          lastMove: lastStoneMove(shownMoves)?.point,
          moveNumbers: showMoveNumbers ? numbersOf(shownMoves) : undefined,
          deadStones: watching.deadStones,
          territory: watching.territory,
          layers: effects,
          layersKey: effects[0]?.id ?? '',
        }
      }
      delaySeconds={Math.round(watching.delayMs / 1000)}
      refusal={trouble && say(trouble)}
      outcome={
        outcome && {
          result: outcome.result ? say(describeResult(outcome.result)) : texts.gameOver,
          reason: say(outcome.reason),
        }
      }
      reviewIndex={reviewIndex}
      onPrevious={watching.stepBack}
      onLive={watching.backToLive}
      onNext={watching.stepForward}
      showMoveNumbers={showMoveNumbers}
      onMoveNumbers={watching.toggleMoveNumbers}
      onCopySgf={copySgf}
      isImmersive={immersive.isOnForShape}
      onImmersive={hasSystemBars ? immersive.toggleForCurrentShape : undefined}
    />
  )
})
