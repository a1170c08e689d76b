import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import { CopyInviteButton } from '#features/online-room/invites/copy-invite-button.tsx'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { classNames } from '#ui/kit/class-names.ts'
import { EmptyState, ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useScreenSize } from '#ui/layout.ts'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { useTick } from '#ui/tick.ts'
import { type MatchExperience, type MatchStart, newMatchExperience } from './match-experience.ts'
import { MatchPlayersHeader } from './match-players.tsx'
import { MatchSearchSurface } from './match-search.tsx'

/** From the search for an opponent to the first move. */
const MatchmakingPage = observer(function MatchmakingPage({ options = {} }: { options?: MatchStart | undefined }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const toHub = () => navigation.go('/play')
  const match = useController((get) =>
    newMatchExperience(get, options, (roomId) =>
      navigation.go(`/play/${encodeURIComponent(roomId)}`, { opensItself: true }),
    ),
  )
  // The room opens right after the countdown. Should its code not come now, the room asks for it again.
  useEffect(() => void import('#features/online-room/screen/room-page.tsx').catch(() => {}), [])
  const { stage, queue, link } = match
  const { width, height } = useScreenSize()
  const isSideways = height < Math.min(width, 560)
  const hasOpponent =
    !match.isWaitingForPlayers && !link?.isShut && ['reveal', 'preparing', 'countdown', 'playing'].includes(stage)
  // Nobody steals away from an opponent who has just been found. A friend may take long to say "Ready".
  const isBound = hasOpponent && !match.mustSayReady && !match.isOverdue
  // The search goes on where the player can see it, whatever page lies below.
  const isSearching = stage === 'queued' && queue.ticket !== undefined
  useHoldBack(isBound || isSearching, () => isSearching && !queue.cancelling.isRunning && toHub())

  if (stage === 'queued' && queue.ticket) {
    const cancel = async () => {
      await queue.cancel()
      if (match.stage === 'cancelled') toHub()
      if (queue.cancelling.error !== undefined) snackBars.show('somethingWentWrongTryAgainLater')
    }
    return (
      <MatchSearchSurface
        ticket={queue.ticket}
        cancelling={queue.cancelling.isRunning}
        troubled={queue.isTroubled}
        again={match.hasWaitedInVain}
        onCancel={cancel}
        onMinimize={toHub}
      />
    )
  }
  return (
    <Page
      title={texts.onlinePlay}
      width={isSideways ? 'home' : 'narrow'}
      back={isBound ? false : '/play'}
      onBack={toHub}
      backKey="match.back"
      className="min-h-full justify-center"
    >
      {match.failure ? (
        <ErrorState text={say(match.failure)} retryKey="match.start_retry" onRetry={match.open} />
      ) : link?.isShut ? (
        <ErrorState text={link.trouble && say(link.trouble)} retryKey="match.retry" onRetry={link.returnHere} />
      ) : stage === 'cancelled' || stage === 'aborted' ? (
        <EmptyState
          feeling="puzzled"
          title={stage === 'cancelled' ? texts.matchCancelled : texts.theGameWasCancelledBeforeIt}
          action={
            <Button data-key="match.rematch" onClick={toHub}>
              {texts.findAnotherMatch}
            </Button>
          }
        />
      ) : hasOpponent || match.isWaitingForPlayers ? (
        <MatchPanel match={match} isSideways={isSideways} />
      ) : (
        <LoadingState />
      )}
    </Page>
  )
})

/** Both players and, in sight at once, what there is to do: on a phone held sideways beside them. */
const MatchPanel = observer(function MatchPanel({
  match,
  isSideways,
}: {
  match: MatchExperience
  isSideways: boolean
}) {
  const texts = useTexts()
  const { session, stage, isWaitingForPlayers } = match
  return (
    <div className={classNames('grid items-center gap-6 text-center', isSideways && 'grid-cols-[3fr_2fr] gap-y-3')}>
      <h2 className="col-span-full font-display text-2xl font-semibold">
        {isWaitingForPlayers ? texts.waitingForOpponent : texts.matchFound}
      </h2>
      <MatchPlayersHeader session={session} />
      <div className={classNames('flex flex-col items-center', isSideways ? 'gap-3' : 'gap-6')}>
        <div className={classNames('grid w-full place-items-center', !isSideways && 'min-h-24')}>
          {isWaitingForPlayers && session ? (
            <div className="flex w-full flex-col items-center gap-4">
              <StonesTurning className="text-[44px]" />
              <CopyInviteButton wide roomId={session.roomId} data-key="match.copy_invite" />
            </div>
          ) : stage === 'countdown' || stage === 'playing' ? (
            <StartCountdown match={match} />
          ) : (
            <p className="text-muted">
              {!session
                ? texts.connecting
                : match.link?.isCut
                  ? texts.reconnectingDots
                  : texts.bothPlayersArePreparingTheBoard}
            </p>
          )}
        </div>
        {!session && !match.isRevealing && (
          <div className="flex flex-col items-center gap-4">
            <p className="text-balance text-muted">{texts.theMatchSucceededButFullGame}</p>
            <Button kind="secondary" data-key="match.retry" onClick={match.link?.returnHere}>
              {texts.retry}
            </Button>
          </div>
        )}
        {match.mustSayReady && <ReadyButton match={match} />}
      </div>
    </div>
  )
})

const ReadyButton = observer(function ReadyButton({ match }: { match: MatchExperience }) {
  const texts = useTexts()
  const snackBars = useService(snackBarsProvider)
  const { isReady, answering } = match
  const answer = async () => {
    await match.toggleReady()
    if (answering.error !== undefined) snackBars.show('somethingWentWrongTryAgainLater')
  }
  return (
    <div className="flex w-full flex-col gap-2">
      <Button wide size="large" data-key="match.ready_button" busy={answering.isRunning} onClick={answer}>
        {isReady ? texts.cancelReady : texts.ready}
      </Button>
      <p role="status" className="text-sm text-muted">
        {isReady ? texts.youAreReady : texts.notReady}
      </p>
    </div>
  )
})

/** Three, two, one, each with its beat; the room tells that the game begins. */
const StartCountdown = observer(function StartCountdown({ match }: { match: MatchExperience }) {
  useTick(100)
  const texts = useTexts()
  const sounds = useService(soundEffectsProvider)
  const seconds = match.countdownSeconds()
  useEffect(() => {
    if (seconds) void sounds.play('countdownBeep')
  }, [seconds, sounds])
  const text = seconds === 0 ? texts.start : seconds
  return (
    <p key={seconds} role="timer" data-key="match.countdown" className="match-countdown">
      <span data-key={`match.countdown.${text}`}>{text}</span>
    </p>
  )
})

export default MatchmakingPage
