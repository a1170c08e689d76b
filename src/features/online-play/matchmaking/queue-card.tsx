import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { ruleNames } from '#core/l10n/rule-names.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { rankLabel } from '#features/ranks/rank.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { playTexts } from '../texts.ts'
import type { MatchTicket } from './match-service.ts'
import { useQueueElapsed } from './queue-elapsed.ts'
import type { TicketWatch } from './ticket-watch.ts'

/** How far from the own rank the opponent may be by now. */
export function searchRangeText(texts: AppLocalizations, { searchRadius }: MatchTicket): string {
  return searchRadius > 0 ? texts.expandingRankRangeX(searchRadius) : texts.lookingForTheSameRank
}

/** A search that goes on while the player looks at something else. */
export const QueueCard = observer(function QueueCard({ queue, onOpen }: { queue: TicketWatch; onOpen: () => void }) {
  const { ticket, cancelling } = queue
  return (
    ticket && (
      <QueueCardView ticket={ticket} cancelling={cancelling.isRunning} onCancel={queue.cancel} {...{ onOpen }} />
    )
  )
})

function QueueCardView({
  ticket,
  cancelling,
  onCancel,
  onOpen,
}: {
  ticket: MatchTicket
  cancelling: boolean
  onCancel: () => void
  onOpen: () => void
}) {
  const texts = useTexts()
  const waited = useQueueElapsed(ticket)
  return (
    <AppCard data-key="play.queue" className="flex flex-col gap-3 p-4">
      <div className="flex items-center gap-3">
        <StonesTurning className="text-[36px]" />
        <div className="min-w-0 flex-1">
          <h2 className="font-display text-lg font-semibold">{texts.findingAnOpponent}</h2>
          <p className="text-sm text-muted">
            {rankLabel(texts, ticket.goRank)} · {texts.boardSizeX(ticket.boardSize)} · {texts[ruleNames[ticket.rules]]}
          </p>
          <p className="text-sm text-muted">{searchRangeText(texts, ticket)}</p>
        </div>
        <span className="text-lg font-semibold tabular-nums">{waited}</span>
      </div>
      <div className="grid grid-cols-2 gap-3">
        <Button kind="secondary" data-key="play.cancel_match" busy={cancelling} icon={<X />} onClick={onCancel}>
          {cancelling ? texts.cancelling : texts.cancelMatch}
        </Button>
        <Button kind="soft" data-key="play.queue_open" onClick={onOpen}>
          {useOwnTexts(playTexts).open}
        </Button>
      </div>
    </AppCard>
  )
}
