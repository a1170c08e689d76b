import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { Verdict } from '#ui/kit/game/verdict.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useSay, useTexts } from '#ui/texts.ts'
import type { GameSession } from '../session/game-session.ts'
import { OpponentRow } from './opponent-row.tsx'
import { describeResult, outcomeTitles, parseResultWinner, type RoomOutcome } from './outcome.ts'
import { RatingChangePanel } from './rating-change.tsx'
import { Rematch } from './rematch.ts'

interface ResultDialogProps {
  session: GameSession
  outcome: RoomOutcome
  open: boolean
  onStay: () => void
  onLobby: () => void
  /** The opponent asks for another game; the player may be looking at the board. */
  onInvited: () => void
  onOpenRoom: (roomId: string) => void
}

/** How the game ended, what it was worth, and whether there is to be another one. */
export const ResultDialog = observer(function ResultDialog(props: ResultDialogProps) {
  const { session, outcome, open, onStay, onLobby, onInvited, onOpenRoom } = props
  const texts = useTexts()
  const say = useSay()
  const rematch = useController(
    (get) => new Rematch(get(apiClientProvider), session.roomId, get(lifecycleProvider), onOpenRoom),
  )
  const isInvited = rematch.offer?.canRespond === true
  // biome-ignore lint/correctness/useExhaustiveDependencies: one invitation opens the dialog once.
  useEffect(() => {
    if (isInvited) onInvited()
  }, [isInvited])
  const winner = parseResultWinner(outcome.result)
  const isPlayed = outcome.outcome !== 'aborted' && outcome.outcome !== 'invalid'
  return (
    <Dialog
      open={open}
      onClose={outcome.recordId ? onStay : onLobby}
      dismissible={false}
      data-key="game_result"
      title={
        <Verdict data-key="game_result.title" winner={winner === 'draw' ? undefined : winner}>
          {texts[outcomeTitles[outcome.outcome]]}
        </Verdict>
      }
      actions={
        <>
          <Button kind="secondary" data-key="game_result.lobby" onClick={onLobby}>
            {texts.backToLobby}
          </Button>
          <Button kind="secondary" data-key="game_result.primary" onClick={onStay}>
            {texts.viewBoard}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <div>
          {winner && (
            <p data-key="game_result.result_text" className="text-lg font-semibold">
              {say(describeResult(outcome.result))}
            </p>
          )}
          <p className="text-muted">{texts[outcome.reason]}</p>
        </div>
        {outcome.settlement ? (
          <RatingChangePanel settlement={outcome.settlement} />
        ) : outcome.isRated ? (
          <p className="flex items-center gap-2 text-muted">
            <StonesTurning className="text-[20px]" />
            {texts.syncingRatingChange}
          </p>
        ) : (
          isPlayed && <p className="text-sm text-muted">{texts.thisGameIsUnrated}</p>
        )}
        <OpponentRow session={session} />
        {isPlayed && <RematchPanel rematch={rematch} />}
      </div>
    </Dialog>
  )
})

const endedOffers = {
  DECLINED: 'yourOpponentDeclinedTheInvitation',
  EXPIRED: 'theInvitationExpired',
  CANCELLED: 'theInvitationWasCancelled',
} as const

const RematchPanel = observer(function RematchPanel({ rematch }: { rematch: Rematch }) {
  const texts = useTexts()
  const { offer, answering, canRequest } = rematch
  const busy = answering.isRunning
  const ended = offer && endedOffers[offer.status as keyof typeof endedOffers]
  return (
    <div className="flex flex-col gap-2">
      {canRequest ? (
        <Button wide size="large" data-key="game_result.rematch_request" busy={busy} onClick={rematch.request}>
          {texts.playAgain}
        </Button>
      ) : offer?.canRespond ? (
        <>
          <p className="text-center font-semibold">{texts.yourOpponentInvitedYouToPlay}</p>
          <div className="grid grid-cols-2 gap-3">
            <Button
              kind="secondary"
              data-key="game_result.rematch_decline"
              disabled={busy}
              onClick={() => rematch.respond(false)}
            >
              {texts.declineInvitation}
            </Button>
            <Button data-key="game_result.rematch_accept" busy={busy} onClick={() => rematch.respond(true)}>
              {texts.acceptInvitation}
            </Button>
          </div>
        </>
      ) : offer?.canCancel ? (
        <div className="flex items-center gap-3">
          <StonesTurning className="text-[24px]" />
          <span className="flex-1 text-muted">{texts.waitingForYourOpponent}</span>
          <Button kind="quiet" data-key="game_result.rematch_cancel" disabled={busy} onClick={rematch.cancel}>
            {texts.cancel}
          </Button>
        </div>
      ) : offer?.status === 'ACCEPTED' ? (
        <Button wide data-key="game_result.rematch_open" onClick={rematch.open}>
          {texts.enterNewGame}
        </Button>
      ) : (
        ended && <p className="text-center text-muted">{texts[ended]}</p>
      )}
      {answering.error !== undefined && (
        <p role="alert" className="text-center text-sm text-red">
          {texts.couldNotUpdateTheInvitationTry}
        </p>
      )}
    </div>
  )
})
