import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { MatchSearchSurface } from '#features/online-play/matchmaking/match-search.tsx'
import type { MatchTicket } from '#features/online-play/matchmaking/match-service.ts'
import { ReadyOverlay } from '#features/online-play/matchmaking/ready-overlay.tsx'
import { type OnlineGameOutcome, outcomeTitles } from '#features/online-room/results/outcome.ts'
import { RatingChangePanel } from '#features/online-room/results/rating-change.tsx'
import { ResultBadge } from '#features/online-room/results/result-badge.tsx'
import { testSession } from '#features/online-room/session/test-session.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'
import { asked } from './people/people.ts'
import { Stage } from './stage.tsx'

const faces = new QueryClient()

const ticket: MatchTicket = {
  ticketId: 'ticket',
  status: asked.has('matched') ? 'matched' : 'queued',
  boardSize: 19,
  rules: 'japanese',
  goRank: '8k',
  searchRadius: Number(asked.get('radius') ?? 0),
  queuedAt: new Date().toISOString(),
  expiresAt: undefined,
  roomId: undefined,
}

/**
 * Around a match: "?match" announces a game that opens by itself ("&abroad" one in another region), "&search" looks for an
 * opponent ("&matched", "&troubled", "&radius=-1"), "&ends" has every way in which a game can end.
 */
export default function MatchPage() {
  const nothing = () => {}
  return (
    <Stage>
      {asked.has('search') ? (
        <QueryClientProvider client={faces}>
          <MatchSearchSurface
            ticket={ticket}
            cancelling={false}
            troubled={asked.has('troubled')}
            again={false}
            onCancel={nothing}
            onMinimize={nothing}
          />
        </QueryClientProvider>
      ) : (
        <PageBackground className="h-full">
          {asked.has('ends') ? (
            <Ends />
          ) : (
            <ReadyOverlay open session={asked.has('abroad') ? undefined : testSession({ ratingEligible: true })} />
          )}
        </PageBackground>
      )}
    </Stage>
  )
}

function Ends() {
  const texts = useTexts()
  const outcomes = Object.keys(outcomeTitles) as OnlineGameOutcome[]
  const settled = { userId: 'me', goRankBefore: '5k', goRankAfter: '5k', rankChange: undefined }
  return (
    <div className="flex flex-col gap-4 p-4">
      {outcomes.map((outcome) => (
        <p key={outcome} className="flex items-center gap-3">
          <ResultBadge outcome={outcome} />
          {texts[outcomeTitles[outcome]]}
        </p>
      ))}
      {[9.5, -10.95].map((delta) => (
        <RatingChangePanel
          key={delta}
          settlement={{ ...settled, delta, rankPointsBefore: undefined, rankPointsAfter: undefined }}
        />
      ))}
      <RatingChangePanel settlement={{ ...settled, delta: -10.95, rankPointsBefore: 52, rankPointsAfter: 41.05 }} />
    </div>
  )
}
