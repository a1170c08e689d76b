import { observer } from 'mobx-react-lite'
import { ruleNames } from '#core/l10n/rule-names.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { Button } from '#ui/kit/button.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useScreenSize } from '#ui/layout.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { playTexts } from '../texts.ts'
import type { MatchTicket } from './match-service.ts'
import { searchRangeText } from './queue-card.tsx'
import { useQueueElapsed } from './queue-elapsed.ts'
import { QueuePortrait } from './queue-portrait.tsx'

interface MatchSearchSurfaceProps {
  ticket: MatchTicket
  cancelling: boolean
  troubled: boolean
  /** Somebody had been found who never came. */
  again: boolean
  onCancel: () => void
  onMinimize: () => void
}

/** The whole page while an opponent is looked for. */
export const MatchSearchSurface = observer(function MatchSearchSurface(props: MatchSearchSurfaceProps) {
  const { ticket, cancelling, troubled, again, onCancel, onMinimize } = props
  const texts = useTexts()
  const own = useOwnTexts(playTexts)
  const { height } = useScreenSize()
  const isCompact = height < 620
  // The room is still being opened.
  const isMatched = ticket.status === 'matched'
  const range = ticket.searchRadius < 0 ? texts.arrangingASameRankPlayerFor : searchRangeText(texts, ticket)
  const waited = useQueueElapsed(ticket)
  const [minutes = 0, seconds = 0] = waited.split(':').map(Number)
  return (
    <PageBackground data-key="match.search_surface" className="flex h-full flex-col">
      <header className="app-bar mx-auto w-full max-w-140">
        <h1 className="line-clamp-2 min-w-0 flex-1 pl-2 font-display text-lg/6 font-semibold">
          {texts.findingAnOpponent}
        </h1>
        <Button kind="quiet" data-key="play.queue_minimize" disabled={cancelling} onClick={onMinimize}>
          {texts.minimize}
        </Button>
      </header>
      <main className="match-search mx-auto min-h-0 w-full max-w-140 flex-1 overflow-y-auto px-5 text-center">
        <p className="font-semibold">
          {texts.boardSizeX(ticket.boardSize)} · {texts[ruleNames[ticket.rules]]}
        </p>
        <p className="text-muted">{rankLabel(texts, ticket.goRank)}</p>
        <QueuePortrait key={ticket.ticketId} size={isCompact ? 176 : 224} animate={!cancelling && !isMatched} />
        <p role="status" className="font-semibold">
          {isMatched ? texts.matchFoundTitle : texts.inQueue}
        </p>
        <p
          role="timer"
          data-key="play.queue_elapsed"
          aria-label={texts.waitedXS(60 * minutes + seconds)}
          className="text-3xl font-semibold tabular-nums"
        >
          {waited}
        </p>
        <p className="text-sm text-muted">{texts.timeWaiting}</p>
        {again && <p className="font-semibold">{texts.opponentDidNotJoinInTime}</p>}
        <p className="text-muted">{isMatched ? texts.bothPlayersArePreparingTheBoard : range}</p>
        {troubled && <p className="text-sm text-muted">{texts.checkingYourMatchStatusPleaseWait}</p>}
      </main>
      <footer className="mx-auto flex w-full max-w-140 flex-col items-center gap-3 px-5 pb-8 [@media(height<700px)]:gap-2 [@media(height<700px)]:pb-3">
        {!isCompact && (
          <p className="max-w-90 text-center text-sm text-balance text-muted">
            <Phrase>{ticket.boardSize === 19 ? texts.ifNoSuitableOpponentShowsUp : own.somebodySitsDown}</Phrase>
          </p>
        )}
        <Button wide kind="secondary" data-key="match.cancel" busy={cancelling} onClick={onCancel}>
          {cancelling ? texts.cancelling : texts.cancelMatch}
        </Button>
        <p className="text-sm text-muted">{texts.matchingContinuesWhenMinimized}</p>
      </footer>
    </PageBackground>
  )
})
