import {
  Calculator,
  ChartSpline,
  ChevronRight,
  CircleSlash2,
  DoorClosed,
  Flag,
  Gavel,
  Handshake,
  Hash,
  History,
  Map as MapIcon,
  MessageCircle,
  ScanSearch,
  Trophy,
  Undo2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { Countdown } from '#core/countdown.ts'
import { describeResult } from '#core/go/game-result.ts'
import { passesEndGame } from '#core/go/rules.ts'
import { useBoardAppearance } from '#ui/board/appearance.ts'
import { Button } from '#ui/kit/button.tsx'
import { ToolRow, type Tools } from '#ui/kit/game/tool-row.tsx'
import type { Question } from '#ui/kit/overlay/confirm.tsx'
import { Dialog, Sheet } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import type { GameChatFeed } from '../chat/chat-feed.ts'
import { refereeMovesOn, type ScoreCount } from '../controller/counting.ts'
import { countableMoves } from '../controller/negotiation.ts'
import type { RoomController } from '../controller/room.ts'
import { mayEstimate } from '../session/estimate-state.ts'
import { roomTexts } from '../texts.ts'

/** What a player can do beside placing stones. */
export const RoomActions = observer(function RoomActions({
  room,
  chat,
  ask,
  onResign,
  onCount,
  onReview,
  onReport,
  onResult,
  onEstimate,
}: {
  room: RoomController
  chat: GameChatFeed
  ask: (question: Question) => Promise<boolean>
  onResign: () => void
  onCount: () => void
  onReview: () => void
  /** Only once the game lies among the records. */
  onReport: (() => void) | undefined
  onResult: () => void
  onEstimate: () => void
}) {
  const texts = useTexts()
  const own = useOwnTexts(roomTexts)
  const navigation = useNavigation()
  const { board3d } = useBoardAppearance()
  const snackBars = useService(snackBarsProvider)
  const { session, link, counting, commands, isFinished, negotiation } = room
  const hasMoves = (session?.moves.length ?? 0) > 0
  const isLive = session !== undefined && !isFinished && !link.isInStartHandshake && link.canAct

  const pass = async () => {
    const last = session?.moves.at(-1)
    const mayEnd = last && !last.point && session?.rules && passesEndGame(session.rules, 2)
    const message = mayEnd ? own.bothPass : texts.yourOpponentWillMoveNext
    if (await ask({ title: texts.passThisTurn, message, confirm: texts.ok, confirmKey: 'online.pass.confirm' }))
      room.pass()
  }
  const callReferee = async () => {
    if (!session) return
    if (!counting.mayCallReferee) {
      const moves = refereeMovesOn(session.boardSize)
      snackBars.show((texts) => texts.theAiRefereeIsAvailableAfter(moves))
      return
    }
    const version = session.gameVersion
    if (!(await ask({ title: texts.aiReferee, message: texts.ifThePositionIsSettledThe }))) return
    const verdict =
      link.session?.gameVersion === version ? await counting.requestReferee() : 'thePositionChangedPleaseChooseYour'
    if (verdict) snackBars.show(verdict)
  }
  const request = async (kind: 'draw' | 'undo') => {
    const words = {
      draw: { title: texts.offerADraw, message: texts.ifYourOpponentAgreesTheGame },
      undo: { title: texts.requestATakeback, message: texts.ifYourOpponentAgreesYourLast },
    }
    if (await ask({ ...words[kind], confirm: texts.ok, confirmKey: `online.${kind}.confirm` }))
      negotiation.request(kind)
  }

  const when = (isPossible: boolean, run: () => unknown) => (isPossible ? run : undefined)
  const mayCount = hasMoves && isLive && !counting.counting.isRunning && session.status !== 'scoring'
  const mayAskReferee =
    isLive && !commands.isRunning && !counting.refereeing.isRunning && room.reviewCursor === undefined
  // Also who waits in vain for a friend can give the room up, and play with somebody else.
  const isAlone = session?.status === 'waiting' && session.seats.length < 2
  const closeRoom = async () => {
    const isSure = await ask({ title: own.closeRoomAsk, message: own.theLinkLeadsNowhereThen, confirm: own.closeRoom })
    if (!isSure) return
    await room.resign()
    if (room.isFinished) navigation.go('/play')
  }
  const mayResign = session !== undefined && !isFinished && link.canAct && !room.resigning.isRunning
  const tools: Tools = [
    { key: 'online.count', label: texts.count, icon: <Calculator />, run: when(mayCount, onCount) },
    {
      key: 'online.chat',
      label: texts.chat,
      icon: <MessageCircle />,
      run: when(chat.isOpen, chat.openPanel),
      badge: chat.unreadCount > 9 ? '9+' : chat.unreadCount || undefined,
    },
    {
      key: 'online.referee',
      label: counting.refereeing.isRunning ? texts.checking : texts.aiReferee,
      icon: <Gavel />,
      run: when(mayAskReferee, callReferee),
    },
    {
      key: 'online.territory',
      label: texts.territory,
      icon: <MapIcon />,
      run: when(hasMoves, room.toggleTerritory),
      on: room.showTerritory,
    },
    {
      key: 'online.resign',
      label: isAlone ? own.closeRoom : texts.resign,
      icon: isAlone ? <DoorClosed /> : <Flag />,
      run: when(mayResign, isAlone ? closeRoom : onResign),
      danger: true,
    },
  ]
  const mayEstimateNow = link.session !== undefined && mayEstimate(link.session) && !commands.isRunning
  const mayRequest = (kind: 'draw' | 'undo') => !isFinished && negotiation.mayRequest(kind)
  const more: Tools = [
    {
      key: 'online.more.estimate',
      label: texts.boardEstimate,
      icon: <ScanSearch />,
      run: when(mayEstimateNow, onEstimate),
    },
    {
      key: 'online.more.pass',
      label: texts.passButton,
      icon: <CircleSlash2 />,
      run: when(room.canPlaceNow, pass),
    },
    {
      key: 'online.more.draw',
      label: texts.draw,
      icon: <Handshake />,
      run: when(mayRequest('draw'), () => request('draw')),
    },
    {
      key: 'online.more.undo',
      label: texts.undo,
      icon: <Undo2 />,
      run: when(mayRequest('undo'), () => request('undo')),
    },
    {
      key: 'online.more.numbers',
      label: texts.allMoveNumbers,
      icon: <Hash />,
      run: room.toggleMoveNumbers,
      on: room.moveNumberMode === 'all',
    },
    { key: 'online.more.review', label: texts.gameReview, icon: <History />, run: when(hasMoves, onReview) },
    isFinished && { key: 'online.more.result', label: texts.gameResult, icon: <Trophy />, run: onResult },
  ]
  const nowAndThen: Tools = [
    isFinished && { key: 'online.report', label: texts.gameReport, icon: <ChartSpline />, run: onReport },
    room.reviewCursor !== undefined && {
      key: 'online.next',
      label: texts.nextMove,
      icon: <ChevronRight />,
      run: room.stepForward,
    },
  ]
  return (
    <ToolRow
      labels={board3d}
      tools={tools}
      more={{ key: 'online.more', sheetKey: 'online.more_sheet', tools: more }}
      afterMore={nowAndThen}
    />
  )
})

const armingTime = 1500
/** Who has just thought better of it is not asked again by the same tap. */
const restAfterDoubt = 1200

/** Asks whoever wants to resign, with a dialog that stands wherever the page lays its tools. */
export function useResignQuestion(room: RoomController): [ask: () => void, dialog: ReactNode] {
  const [isOpen, setOpen] = useState(false)
  const [rests, setRests] = useState(0)
  const close = () => {
    setOpen(false)
    setRests(Date.now() + restAfterDoubt)
  }
  const resign = () => {
    setOpen(false)
    void room.resign()
  }
  const dialog = <ResignDialog room={room} open={isOpen} onClose={close} onResign={resign} />
  return [() => setOpen(Date.now() >= rests), dialog]
}

/** Nobody resigns by a tap that was meant for something else. */
const ResignDialog = observer(function ResignDialog({
  room,
  open: isAsked,
  onClose,
  onResign,
}: {
  room: RoomController
  open: boolean
  onClose: () => void
  onResign: () => void
}) {
  const texts = useTexts()
  const say = useSay()
  const { isFinished, counting } = room
  const open = isAsked && !isFinished
  const [clock] = useState(() => new Countdown(() => {}, 100))
  // Before anybody can tap.
  useLayoutEffect(() => {
    if (open) clock.start(armingTime)
    return clock.stop
  }, [open, clock])
  const { left } = clock
  return (
    <Dialog
      open={open}
      onClose={onClose}
      dismissible={false}
      title={
        <span className="flex items-center gap-2">
          <Flag aria-hidden className="size-6 text-red" />
          {texts.resignAsk}
        </span>
      }
      data-key="dialog.confirm_resign"
      actions={
        <>
          <Button kind="secondary" data-key="confirm.cancel" onClick={onClose}>
            {texts.cancel}
          </Button>
          <Button
            kind="danger"
            data-key="confirm.accept"
            disabled={left > 0}
            className="tabular-nums"
            onClick={onResign}
          >
            {left > 0 ? `${texts.resign} (${(left / 1000).toFixed(1)}s)` : texts.resign}
          </Button>
        </>
      }
    >
      <p>{texts.thisWillEndTheGame}</p>
      {counting.count && <p className="mt-2 whitespace-pre-line text-sm text-muted">{say(counting.count.text)}</p>}
    </Dialog>
  )
})

/** What a count has found, and the way to end the game with it. */
export const CountSheet = observer(function CountSheet({
  room,
  count,
  onClose,
}: {
  room: RoomController
  count: ScoreCount | undefined
  onClose: () => void
}) {
  const texts = useTexts()
  const say = useSay()
  const [shown, setShown] = useState(count)
  if (count && count !== shown) setShown(count)
  const { session, negotiation } = room
  const isEarly = (session?.moves.length ?? 0) < countableMoves
  return (
    <Sheet
      open={count !== undefined}
      onClose={onClose}
      title={shown?.wasScoring ? texts.boardEstimate : texts.count}
      data-key="online.count_sheet"
      actions={
        <Button kind="secondary" data-key="online.count.close" onClick={onClose}>
          {texts.close}
        </Button>
      }
    >
      {shown && (
        <div className="flex flex-col gap-3 px-4 pb-4">
          <p className="whitespace-pre-line text-lg">{say(shown.text)}</p>
          {!shown.wasScoring && negotiation.state.canScore && isEarly && (
            <p className="text-sm text-muted">{texts.after11MovesYouCanPropose}</p>
          )}
          {!shown.wasScoring && shown.result && negotiation.canProposeScore && (
            <Button
              wide
              data-key="online.count.propose"
              disabled={session?.gameVersion !== shown.gameVersion || negotiation.asking.isRunning}
              onClick={() => {
                onClose()
                void negotiation.proposeScore(shown.result!, shown.gameVersion)
              }}
            >
              {texts.proposeEndingTheGameWithX(say(describeResult(shown.result)))}
            </Button>
          )}
        </div>
      )}
    </Sheet>
  )
})
