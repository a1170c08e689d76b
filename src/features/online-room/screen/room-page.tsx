import './room.css'
import { ChevronLeft, Info, SlidersHorizontal, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { AuthoritativeGameState } from '#core/engine/estimate/game-state.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { PositionEstimatePage } from '#features/estimate/position-estimate-page.tsx'
import { goldRewardsProvider } from '#features/gold/gold-rewards.ts'
import { ImmersiveToggleButton } from '#features/settings/immersive-toggle.tsx'
import { onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { userSettingsServiceProvider } from '#features/settings/user-settings.ts'
import { outdate } from '#ui/answer.ts'
import { BoardScreenLayout } from '#ui/board/board-screen-layout.tsx'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { useController } from '#ui/controller.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page, PageBackground } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { newGameChatFeed } from '../chat/chat-feed.ts'
import { RoomBubbles, RoomChat } from '../chat/room-chat.tsx'
import type { ScoreCount } from '../controller/counting.ts'
import { PlacingChoice } from '../controller/placing-choice.ts'
import { newRoomController, type RoomController } from '../controller/room.ts'
import { NoGame } from '../no-game.tsx'
import { RoomOpponent } from '../opponent/room-opponent.tsx'
import { outcomeOf, type RoomOutcome } from '../results/outcome.ts'
import { ResultDialog } from '../results/result-dialog.tsx'
import { buildAuthoritativeGameState } from '../session/estimate-state.ts'
import { turnState } from '../session/own-move.ts'
import { roomTexts } from '../texts.ts'
import { MatchHeader } from './match-header.tsx'
import { CountSheet, RoomActions, useResignQuestion } from './room-actions.tsx'
import { RoomBoard } from './room-board.tsx'
import { RoomCues } from './room-cues.ts'
import { NegotiationBar, ReviewBar, ScoringPanel, StartBanner } from './room-panels.tsx'
import { BoardSettingsSheet, GameInfoSheet } from './room-sheets.tsx'

interface RoomPageProps {
  roomId: string
  /** Until the room itself tells. */
  boardSize: number | undefined
  opensItself?: boolean | undefined
}

/** An online game, from the first greeting to the last look at the board. */
const RoomPage = observer(function RoomPage({ roomId, boardSize, opensItself }: RoomPageProps) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const room = useController((get) => newRoomController(get, roomId, opensItself))
  useController((get) => new RoomCues(room, get(soundEffectsProvider), get(hapticsProvider), get(lifecycleProvider)))
  const placing = useController(
    (get) => new PlacingChoice(room.placement, get(onlineGamePreferencesProvider), get(userSettingsServiceProvider)),
  )
  const chat = useController((get) => newGameChatFeed(get, roomId, room))
  useFailureNotice(room)
  const [ask, question] = useConfirm()
  const [askToResign, resignQuestion] = useResignQuestion(room)
  const [isReviewing, setReviewing] = useState(false)
  const [sheet, setSheet] = useState<'info' | 'board' | 'opponent'>()
  const [count, setCount] = useState<ScoreCount>()
  const [estimating, setEstimated] = useState<AuthoritativeGameState>()
  const snackBars = useService(snackBarsProvider)
  const [isResultClosed, setResultClosed] = useState(false)
  const { placement, isFinished, session } = room
  // The result does not wait for who looks at an estimate.
  const estimated = isFinished ? undefined : estimating

  const isTest = session?.presentationKind === 'aiRankAssessment'
  const toHub = () => navigation.go(isTest ? '/assessment/ai' : '/play')
  const review = (on: boolean) => {
    setReviewing(on)
    room.followGame()
  }
  const recordId = session && outcomeOf(session, room.link.userId)?.recordId
  const stay = () => {
    setResultClosed(true)
    review(true)
  }
  const leave = async () => {
    if (estimated) setEstimated(undefined)
    else if (placement.pending) placement.cancelPending()
    else if (isReviewing) review(false)
    // The result still lies over the board: of a game that had ended before, it came with the page.
    else if (recordId && !isResultClosed) stay()
    else if (!session || isFinished) toHub()
    else {
      const isSure = await ask({
        title: texts.leaveGame,
        message: texts.leavingDoesNotResignYouCan,
        confirm: texts.leave,
        confirmKey: 'online.leave.confirm',
        dismissible: false,
      })
      if (isSure) toHub()
    }
  }
  // A game that opened by itself may lie on any page: whoever has finished it goes back to where games begin.
  useHoldBack(session !== undefined && (isReviewing || !isFinished || !isTest), leave)
  const openEstimate = () => {
    try {
      setEstimated(buildAuthoritativeGameState(room.link.session!))
    } catch {
      snackBars.show('boardEstimateFailed')
    }
  }
  const report = recordId ? () => navigation.push(`/game-records/${encodeURIComponent(recordId)}/report`) : undefined
  const countNow = async () => setCount(await room.counting.requestScoreCount())

  const bar = (
    <header className="app-bar">
      <IconButton label={texts.back} data-key="online.back" onClick={leave}>
        <ChevronLeft />
      </IconButton>
      <h1 className="min-w-0 flex-1 truncate font-display text-lg font-semibold">
        {isTest ? texts.aiRankReferenceTest : texts.onlinePlay}
      </h1>
      <ImmersiveToggleButton />
      <IconButton
        label={texts.gameInformation}
        data-key="online.game_info"
        disabled={!session}
        onClick={() => setSheet('info')}
      >
        <Info />
      </IconButton>
      <IconButton label={texts.boardSettings} data-key="online.board_settings_button" onClick={() => setSheet('board')}>
        <SlidersHorizontal />
      </IconButton>
    </header>
  )
  const above = (
    <>
      <MatchHeader room={room} onOpponent={() => setSheet('opponent')} />
      <StartBanner room={room} />
      <ScoringPanel room={room} onCount={countNow} />
    </>
  )
  const board = (
    <RoomBoard
      room={room}
      boardSize={boardSize}
      status={<RoomStatus room={room} isReviewing={isReviewing} />}
      overlay={<RoomBubbles feed={chat} />}
    />
  )
  const below = (
    <div className="room-below">
      <NegotiationBar room={room} />
      <ActionBar docked className="px-1.5">
        <PlacementConfirmationBar placement={placement} boardSize={session?.boardSize ?? 19}>
          {isReviewing ? (
            <ReviewBar room={room} onReport={report} onExit={() => review(false)} />
          ) : (
            <RoomActions
              room={room}
              chat={chat}
              ask={ask}
              onResign={askToResign}
              onCount={countNow}
              onReview={() => review(true)}
              onReport={report}
              onResult={() => setResultClosed(false)}
              onEstimate={openEstimate}
            />
          )}
        </PlacementConfirmationBar>
      </ActionBar>
    </div>
  )
  if (room.link.isShut) {
    return (
      <Page title={texts.onlinePlay} back="/play">
        <NoGame why={say(room.link.trouble!)} />
      </Page>
    )
  }
  if (estimated) {
    return (
      <PositionEstimatePage
        state={estimated}
        currentState={() => buildAuthoritativeGameState(room.link.session!)}
        onBack={() => setEstimated(undefined)}
      />
    )
  }
  return (
    <PageBackground className="h-full" data-key="online.room">
      <BoardScreenLayout bar={bar} top={above} board={board} bottom={below} />
      <GameEnd
        room={room}
        open={!isResultClosed}
        onStay={stay}
        onLobby={toHub}
        onInvited={() => setResultClosed(false)}
      />
      <GameInfoSheet room={room} open={sheet === 'info'} onClose={() => setSheet(undefined)} />
      <BoardSettingsSheet room={room} placing={placing} open={sheet === 'board'} onClose={() => setSheet(undefined)} />
      <RoomOpponent roomId={roomId} room={room} open={sheet === 'opponent'} onClose={() => setSheet(undefined)} />
      <RoomChat feed={chat} roomId={roomId} />
      <CountSheet room={room} count={count} onClose={() => setCount(undefined)} />
      {resignQuestion}
      {!isFinished && question}
    </PageBackground>
  )
})

/** What happens now. Whatever else there is to say, whoever has the turn reads that first. */
const RoomStatus = observer(function RoomStatus({ room, isReviewing }: { room: RoomController; isReviewing: boolean }) {
  const texts = useTexts()
  const say = useSay()
  const { link, session, isMyTurn, isFinished, reviewCursor } = room
  if (link.trouble && !link.canAct) {
    return (
      <p role="alert" data-key="match.status_bar" data-tone="error" className="room-status">
        {say(link.trouble)}
        {link.isReplaced && (
          <Button size="small" data-key="online.return_here" onClick={link.returnHere}>
            {texts.continuePlay}
          </Button>
        )}
      </p>
    )
  }
  if (room.isUnsent) {
    return (
      <p role="alert" data-key="match.status_bar" data-tone="error" className="room-status">
        {say(roomTexts.stillSending)}
        {/* No taller than the line: the board must not move. */}
        <button
          type="button"
          data-key="online.take_back_unsent"
          className="relative font-semibold text-primary after:absolute after:-inset-3"
          onClick={room.takeBackUnsent}
        >
          {say(roomTexts.takeBackUnsent)}
        </button>
      </p>
    )
  }
  if (!session) {
    return (
      <p role="status" className="room-status">
        <StonesTurning className="text-[18px]" />
        {texts.connecting}
      </p>
    )
  }
  if (reviewCursor !== undefined || (isReviewing && isFinished)) {
    const move = reviewCursor ?? session.moves.length
    return (
      <p role="status" className="room-status">
        {isFinished ? texts.postGameReviewMoveX(move) : [texts.moveX(move), texts.gameReview].join(' · ')}
      </p>
    )
  }
  const note = <RoomNote room={room} />
  if (!isMyTurn && hasNote(room)) {
    return (
      <p role="status" data-key="match.status_bar" className="room-status flex-nowrap">
        {note}
      </p>
    )
  }
  const last = session.moves.at(-1)
  const hasPassed = isMyTurn && last && !last.point
  const turn = isFinished
    ? session.finishReason === 'TOO_FEW_MOVES'
      ? texts.tooFewMovesNoRatingChange
      : texts.gameEnded
    : texts[turnState(session, room.myColor)]
  // As the room itself has it: a move that is still on its way allows no estimate.
  const policy = room.link.session?.positionEstimate.policy
  const isAssisted = !hasPassed && !isFinished && !hasNote(room) && policy === 'assistedCasual'
  return (
    <p role="status" data-key="online.turn" data-turn={isMyTurn || undefined} className="room-status">
      {/* In large text the board needs the room more than the end of it. */}
      <span className="line-clamp-2">
        {[hasPassed ? say(roomTexts.opponentPassed) : !isAssisted && last && texts.moveX(last.number), turn]
          .filter(Boolean)
          .join(' · ')}
        {isAssisted && (
          <span className="text-xs font-normal text-muted"> · {texts.bothPlayersMayUsePositionEstimate}</span>
        )}
      </span>
      {hasNote(room) && <small data-key="match.status_bar">{note}</small>}
    </p>
  )
})

const hasNote = ({ link, counting, isFinished }: RoomController) =>
  Boolean(
    link.trouble ||
      (link.isCut && !isFinished) ||
      link.justReconnected ||
      counting.counting.isRunning ||
      counting.failure ||
      counting.count,
  )

/** What a count has found, or how the line is. */
const RoomNote = observer(function RoomNote({ room }: { room: RoomController }) {
  const texts = useTexts()
  const say = useSay()
  const { link, counting } = room
  if (counting.counting.isRunning) {
    return (
      <>
        <StonesTurning className="text-[18px]" />
        {texts.checking}
      </>
    )
  }
  const counted = counting.failure ?? counting.count?.text
  if (!counted && link.trouble) return say(link.trouble)
  if (!counted && link.isCut) return texts.reconnectingDots
  const text = say(counted ?? 'reconnectedBoardAndClockSynced')
  const clear = () => {
    counting.clear()
    link.dismissNotice()
  }
  return (
    <>
      {/* More lines would move the board; the sheet of the count has told the rest. */}
      {text.split('\n').at(-1)}
      <button
        type="button"
        data-key="match.status_clear"
        aria-label={texts.close}
        className="relative after:absolute after:-inset-3"
        onClick={clear}
      >
        <X className="size-4" />
      </button>
    </>
  )
})

/** Tells how the game ended, once for each end. */
const GameEnd = observer(function GameEnd({
  room,
  open,
  onStay,
  onLobby,
  onInvited,
}: {
  room: RoomController
  open: boolean
  onStay: () => void
  onLobby: () => void
  onInvited: () => void
}) {
  const navigation = useNavigation()
  const queryClient = useService(queryClientProvider)
  const rewards = useService(goldRewardsProvider)
  const account = useService(sessionControllerProvider)
  const { session, link } = room
  const outcome: RoomOutcome | undefined = session && outcomeOf(session, link.userId)
  const hasEnded = outcome !== undefined
  // Nobody came: there is neither an opponent nor a result to speak of.
  const isClosed = hasEnded && session !== undefined && session.seats.length < 2
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is closed once.
  useEffect(() => {
    if (isClosed) onLobby()
  }, [isClosed])
  const isSettled = outcome?.settlement !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end and the new rating each change the player's numbers.
  useEffect(() => {
    if (hasEnded) void outdate(queryClient, 'rating', 'assessment')
  }, [hasEnded, isSettled, queryClient])
  useEffect(() => {
    if (isSettled) void account.refreshViewer()
  }, [isSettled, account])
  useEffect(() => {
    if (hasEnded) void rewards.settle()
  }, [hasEnded, rewards])
  if (!session || !outcome || isClosed) return null
  return (
    <ResultDialog
      session={session}
      outcome={outcome}
      open={open}
      onStay={onStay}
      onLobby={onLobby}
      onInvited={onInvited}
      // Whatever the player looks at just now, the new game does not wait for it.
      onOpenRoom={(roomId, opensItself) => navigation.go(`/play/${encodeURIComponent(roomId)}`, { opensItself })}
    />
  )
})

/** Every new refusal or failure is told once. */
function useFailureNotice(room: RoomController) {
  const snackBars = useService(snackBarsProvider)
  const { failure } = room
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language is no new failure.
  useEffect(() => {
    if (failure) snackBars.show(failure)
  }, [failure])
}

export default RoomPage
