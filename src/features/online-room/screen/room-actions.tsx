import {
  Calculator,
  CircleSlash2,
  Ellipsis,
  Flag,
  Gavel,
  Handshake,
  Hash,
  History,
  type LucideIcon,
  Map as MapIcon,
  ScanSearch,
  Trophy,
  Undo2,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { ListRow } from '#ui/kit/list.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Dialog, Sheet } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { refereeMovesOn, type ScoreCount } from '../controller/counting.ts'
import { countableMoves } from '../controller/negotiation.ts'
import type { RoomController } from '../controller/room.ts'
import { describeResult } from '../results/outcome.ts'
import { mayEstimate } from '../session/estimate-state.ts'

interface Action {
  readonly key: string
  readonly label: string
  readonly icon: LucideIcon
  readonly run: () => void
  readonly isOn: boolean
  readonly pressed?: boolean
  readonly danger?: boolean
}

/** What a player can do beside placing stones. */
export const RoomActions = observer(function RoomActions({
  room,
  onCount,
  onReview,
  onResult,
  onEstimate,
}: {
  room: RoomController
  onCount: () => void
  onReview: () => void
  onResult: () => void
  onEstimate: () => void
}) {
  const texts = useTexts()
  const say = useSay()
  const snackBars = useService(snackBarsProvider)
  const [ask, question] = useConfirm()
  const [isMoreOpen, setMoreOpen] = useState(false)
  const [isResigning, setResigning] = useState(false)
  const [resignRests, setResignRests] = useState(0)
  const { session, link, counting, commands, isFinished, negotiation } = room
  const hasMoves = (session?.moves.length ?? 0) > 0
  const isLive = session !== undefined && !isFinished && !link.isInStartHandshake && link.canAct

  const pass = async () => {
    const message = texts.yourOpponentWillMoveNext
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

  const territory: Action = {
    key: 'online.territory',
    label: texts.territory,
    icon: MapIcon,
    run: room.toggleTerritory,
    isOn: hasMoves,
    pressed: room.showTerritory,
  }
  const review = { label: texts.gameReview, icon: History, run: onReview, isOn: hasMoves }
  const openMore = { key: 'online.more', label: texts.more, icon: Ellipsis, run: () => setMoreOpen(true), isOn: true }
  const afterwards: readonly Action[] = [
    { key: 'online.review', ...review },
    territory,
    { key: 'online.result', label: texts.gameResult, icon: Trophy, run: onResult, isOn: true },
    openMore,
  ]
  const actions: readonly Action[] = [
    {
      key: 'online.count',
      label: texts.count,
      icon: Calculator,
      run: onCount,
      isOn: hasMoves && isLive && !counting.counting.isRunning && session.status !== 'scoring',
    },
    { key: 'online.pass', label: texts.passTurn, icon: CircleSlash2, run: pass, isOn: room.canPlaceNow },
    {
      key: 'online.referee',
      label: counting.refereeing.isRunning ? texts.checking : texts.aiReferee,
      icon: Gavel,
      run: callReferee,
      isOn: isLive && !commands.isRunning && !counting.refereeing.isRunning && room.reviewCursor === undefined,
    },
    territory,
    {
      key: 'online.resign',
      label: texts.resign,
      icon: Flag,
      run: () => setResigning(Date.now() >= resignRests),
      // Also who waits in vain for a friend can give the room up, and play with somebody else.
      isOn: session !== undefined && !isFinished && link.canAct && !room.resigning.isRunning,
      danger: true,
    },
    openMore,
  ]
  const more: readonly Action[] = [
    {
      key: 'online.more.estimate',
      label: texts.boardEstimate,
      icon: ScanSearch,
      run: onEstimate,
      isOn: link.session !== undefined && mayEstimate(link.session) && !commands.isRunning,
    },
    { key: 'online.more.pass', label: texts.passTurn, icon: CircleSlash2, run: pass, isOn: room.canPlaceNow },
    {
      key: 'online.more.draw',
      label: texts.draw,
      icon: Handshake,
      run: () => request('draw'),
      isOn: !isFinished && negotiation.mayRequest('draw'),
    },
    {
      key: 'online.more.undo',
      label: texts.undo,
      icon: Undo2,
      run: () => request('undo'),
      isOn: !isFinished && negotiation.mayRequest('undo'),
    },
    {
      key: 'online.more.numbers',
      label: texts.allMoveNumbers,
      icon: Hash,
      run: room.toggleMoveNumbers,
      isOn: true,
      pressed: room.moveNumberMode === 'all',
    },
    { key: 'online.more.review', ...review },
  ]
  return (
    <>
      <ActionBar docked className="gap-0.5 overflow-x-auto px-1.5 [scrollbar-width:none]">
        {(isFinished ? afterwards : actions).map(({ key, label, icon: Icon, run, isOn, pressed, danger }) => (
          <button
            key={key}
            type="button"
            data-key={key}
            className="room-action"
            data-tone={danger ? 'danger' : undefined}
            aria-pressed={pressed}
            disabled={!isOn}
            onClick={run}
          >
            <Icon aria-hidden />
            {label}
          </button>
        ))}
      </ActionBar>
      <Sheet open={isMoreOpen} onClose={() => setMoreOpen(false)} title={texts.more} data-key="online.more_sheet">
        <div className="divide-y divide-line">
          {more.map(({ key, label, icon: Icon, run, isOn, pressed }) => (
            <ListRow
              key={key}
              data-key={key}
              icon={<Icon />}
              title={label}
              aria-pressed={pressed}
              end={<span />}
              disabled={!isOn}
              onClick={() => {
                setMoreOpen(false)
                run()
              }}
            />
          ))}
        </div>
      </Sheet>
      <ResignDialog
        open={isResigning}
        note={counting.count && say(counting.count.text)}
        onClose={() => {
          setResigning(false)
          setResignRests(Date.now() + restAfterDoubt)
        }}
        onResign={() => {
          setResigning(false)
          void room.resign()
        }}
      />
      {question}
    </>
  )
})

const armingTime = 1500
/** Who has just thought better of it is not asked again by the same tap. */
const restAfterDoubt = 1200

/** Nobody resigns by a tap that was meant for something else. */
function ResignDialog({
  open,
  note,
  onClose,
  onResign,
}: {
  open: boolean
  note: string | undefined
  onClose: () => void
  onResign: () => void
}) {
  const texts = useTexts()
  const [left, setLeft] = useState(armingTime)
  useEffect(() => {
    if (!open) return
    setLeft(armingTime)
    const timer = setInterval(() => setLeft((before) => Math.max(0, before - 100)), 100)
    return () => clearInterval(timer)
  }, [open])
  return (
    <Dialog
      open={open}
      onClose={onClose}
      dismissible={false}
      title={texts.resignAsk}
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
      {note && <p className="mt-2 whitespace-pre-line text-sm text-muted">{note}</p>}
    </Dialog>
  )
}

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
