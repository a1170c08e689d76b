import { ChartSpline, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { describeResult } from '#core/go/game-result.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { Button, IconButton } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { Facts } from '#ui/kit/facts.tsx'
import { Slider } from '#ui/kit/fields/slider.tsx'
import { MoveSteps } from '#ui/kit/game/move-steps.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useRest } from '#ui/kit/taps.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { type GameNegotiationRequest, isNegotiationOpen } from '../controller/negotiation.ts'
import type { RoomController } from '../controller/room.ts'
import { CopyInviteButton } from '../invites/copy-invite-button.tsx'
import { type GameReadyState, isReady } from '../session/game-session.ts'
import { roomTexts } from '../texts.ts'

/** Until the first move: who is still missing, and when it begins. */
export const StartBanner = observer(function StartBanner({ room }: { room: RoomController }) {
  const texts = useTexts()
  const { session, link, commands } = room
  if (!session || !link.isInStartHandshake) return null
  const { phase, explicitReadyRequired, myReadyState, opponentReadyState } = session.start
  const isPreparing = phase === 'preparing'
  const readiness = (state: GameReadyState) => (isReady(state) ? texts.readyInline : texts.notReadyInline)
  const text =
    phase === 'countdown'
      ? texts.bothReadyStartingNow
      : isPreparing && explicitReadyRequired
        ? texts.youXOpponentX(readiness(myReadyState), readiness(opponentReadyState))
        : isPreparing
          ? texts.gettingReady
          : texts.waitingForOpponent
  const mayInvite = phase === 'waitingForPlayers' && session.mode === 'casual' && session.seats.length < 2
  const ready = isReady(myReadyState)
  return (
    <AppCard data-key="online.start_banner" className="mx-3 mt-2 flex items-center gap-3 p-3">
      <StonesTurning className="text-[24px]" />
      <span className="flex-1 font-semibold tabular-nums">
        <Facts>{text}</Facts>
      </span>
      {mayInvite && <CopyInviteButton size="small" roomId={session.roomId} data-key="online.copy_invite" />}
      {isPreparing && explicitReadyRequired && link.canAct && (
        <Button
          size="small"
          kind={ready ? 'secondary' : 'primary'}
          data-key={ready ? 'online.start_unready' : 'online.start_ready'}
          busy={commands.running === 'ready'}
          onClick={() => room.setReady(!ready)}
        >
          {ready ? texts.cancelReady : texts.ready}
        </Button>
      )}
    </AppCard>
  )
})

/** After both have passed: what is dead, and whether both agree. */
export const ScoringPanel = observer(function ScoringPanel({
  room,
  onCount,
}: {
  room: RoomController
  onCount: () => void
}) {
  const texts = useTexts()
  const say = useSay()
  const { session, commands, counting } = room
  if (session?.status !== 'scoring') return null
  const { score } = session
  const busy = commands.isRunning
  const proposal =
    score && texts.scoreProposalXBlackXWhite(score.result, score.area.black.toFixed(1), score.area.white.toFixed(1))
  return (
    <AppCard data-key="online.scoring_panel" className="scoring-panel mx-3 mt-2 flex flex-col gap-2 p-3">
      <p className="font-semibold">
        {/* Both sides stand on one line. */}
        {proposal?.replace(/[(（].+/, (sides) => sides.replaceAll(' ', '\u00a0')) ??
          texts.estimatedScoreDeadStonesArentConfirmed}
      </p>
      {session.rules !== 'trompTaylor' && (
        // It has its place from the start: the board must not move while stones are marked.
        <p className={classNames('grid text-sm text-muted *:[grid-area:1/1]', !score && 'invisible')}>
          <span className={room.haveMarksChanged ? 'invisible' : undefined}>
            <Phrase>{texts.tapAGroupToMarkOr(score?.deadStones.length ?? 0)}</Phrase>
          </span>
          {room.haveMarksChanged && (
            <strong role="alert" className="font-semibold text-red">
              {say(roomTexts.marksChanged)}
            </strong>
          )}
        </p>
      )}
      <div className="scoring-ways">
        <Button
          size="small"
          kind="secondary"
          data-key="online.scoring.count"
          busy={counting.counting.isRunning}
          disabled={busy}
          onClick={onCount}
        >
          {texts.boardEstimate}
        </Button>
        {room.hasConfirmedScore ? (
          <p className="flex items-center justify-center gap-2 text-muted">
            <StonesTurning className="text-[20px]" />
            {texts.confirmedWaitingForOpponent}
          </p>
        ) : (
          <>
            <Button
              size="small"
              kind="secondary"
              data-key="online.scoring.continue"
              busy={commands.running === 'continuePlay'}
              disabled={busy}
              onClick={room.continuePlay}
            >
              {texts.continuePlay}
            </Button>
            <AcceptScore room={room} />
          </>
        )}
      </div>
    </AppCard>
  )
})

const AcceptScore = observer(function AcceptScore({ room }: { room: RoomController }) {
  const texts = useTexts()
  const say = useSay()
  const [ask, question] = useConfirm()
  const { session, commands } = room
  const result = session?.score?.result
  const accept = async () => {
    // Who has read another result a moment ago hears what they would agree to now.
    const isSure =
      !room.haveMarksChanged ||
      (await ask({
        title: result && say(describeResult(result)),
        message: say(roomTexts.marksChanged),
        confirm: texts.acceptScore,
        confirmKey: 'online.scoring.agree',
      }))
    if (isSure) void room.confirmScore(session)
  }
  return (
    <>
      <Button
        size="small"
        data-key="online.scoring.accept"
        busy={commands.running === 'confirmScore'}
        disabled={commands.isRunning || result === undefined}
        onClick={accept}
      >
        {texts.acceptScore}
      </Button>
      {question}
    </>
  )
})

function requestLine(
  texts: AppLocalizations,
  { kind, scoreResult, status, requestedByMe }: GameNegotiationRequest,
  say: (what: Sayable) => string,
) {
  const names = {
    draw: texts.draw,
    undo: texts.undo,
    score: scoreResult ? texts.endGameWithX(say(describeResult(scoreResult))) : texts.count,
  }
  const name = names[kind]
  switch (status) {
    case 'PENDING':
      return requestedByMe ? texts.xRequestedWaitingForYourOpponent(name) : texts.yourOpponentRequestsXDoYou(name)
    case 'PROCESSING':
      return texts.checking
    case 'ACCEPTED':
      return texts.xRequestAccepted(name)
    case 'DECLINED':
      return texts.xRequestDeclined(name)
    default:
      return texts.xRequestExpired(name)
  }
}

/** In milliseconds: nobody agrees to what they can't have read. */
const readingTime = 1500

/** Whether this has only just come. */
function useIsNew(what: string | undefined): boolean {
  const [read, setRead] = useState<string>()
  useEffect(() => {
    const timer = setTimeout(() => setRead(what), readingTime)
    return () => clearTimeout(timer)
  }, [what])
  return what !== read
}

/** What one player has asked the other, until it is answered and read. */
export const NegotiationBar = observer(function NegotiationBar({ room }: { room: RoomController }) {
  const texts = useTexts()
  const say = useSay()
  const { negotiation } = room
  const request = negotiation.shownRequest
  const place = useRest(request?.canRespond)
  const isNew = useIsNew(request?.id)
  if (!request) return null
  const busy = negotiation.asking.isRunning
  return (
    <AppCard
      ref={place}
      data-key="online.negotiation_bar"
      className="mx-3 mb-2 flex flex-wrap items-center justify-end gap-2 px-3 py-2"
    >
      <p role="status" className="min-w-30 flex-1">
        <Phrase>{requestLine(texts, request, say)}</Phrase>
      </p>
      {request.canRespond && request.status === 'PENDING' ? (
        <div className="flex gap-2">
          <Button
            size="small"
            kind="secondary"
            className="px-3!"
            data-key="online.negotiation.decline"
            disabled={busy}
            onClick={() => negotiation.respond(request, false)}
          >
            {texts.decline}
          </Button>
          <Button
            size="small"
            className="px-3!"
            data-key="online.negotiation.accept"
            busy={busy}
            disabled={isNew || (request.kind === 'score' && !request.scoreResult)}
            onClick={() => negotiation.respond(request, true)}
          >
            {texts.accept}
          </Button>
        </div>
      ) : (
        !isNegotiationOpen(request) && (
          <div className="flex gap-2">
            <Button
              size="small"
              kind="secondary"
              className="px-3!"
              data-key="online.negotiation.close"
              onClick={negotiation.closeResult}
            >
              {texts.ok}
            </Button>
            {/* Where the next request will have this button, nothing else is ever tapped. */}
            <Button size="small" className="invisible px-3!" disabled aria-hidden>
              {texts.accept}
            </Button>
          </div>
        )
      )}
    </AppCard>
  )
})

interface ReviewBarProps {
  readonly room: RoomController
  /** Only once the game lies among the records. */
  readonly onReport: (() => void) | undefined
  readonly onExit: () => void
}

/** Steps through the game on its own board. */
export const ReviewBar = observer(function ReviewBar({ room, onReport, onExit }: ReviewBarProps) {
  const texts = useTexts()
  const count = room.session?.moves.length ?? 0
  const cursor = room.reviewCursor ?? count
  return (
    <div data-key="match.inplace_review_bar" className="review-bar">
      {count > 0 && (
        <Slider label={texts.moveX(cursor)} min={0} max={count} value={cursor} onValueChange={room.setReviewCursor} />
      )}
      <div className="flex items-center">
        <MoveSteps isGame name="match.review" at={cursor} last={count} onGo={room.setReviewCursor}>
          {/* The line above the board names the move. */}
          {false}
        </MoveSteps>
        <IconButton label={texts.gameReport} data-key="match.review.report" disabled={!onReport} onClick={onReport}>
          <ChartSpline />
        </IconButton>
        <IconButton label={texts.close} data-key="workspace.exit_review" onClick={onExit}>
          <X />
        </IconButton>
      </div>
    </div>
  )
})
