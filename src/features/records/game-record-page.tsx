import { observer } from 'mobx-react-lite'
import { within } from '#core/engine/time-limit.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { problemReview } from '#features/review/save-problem.ts'
import { ReviewPage } from '#features/review/workspace/review-page.tsx'
import { useAnswer } from '#ui/answer.ts'
import { LoadingDuel } from '#ui/kit/launch/loading-duel.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import GameReportPage from './game-report-page.tsx'
import { keptGamesProvider, profilesIn, sideIn } from './kept-game.ts'
import RecordReplayPage from './record-replay-page.tsx'
import { useShareReview } from './share-review.tsx'
import { recordTexts } from './texts.ts'

interface GameRecordPageProps {
  readonly recordId: string
  readonly move?: number | undefined
  /** The analysis stands open at once. */
  readonly showsAnalysis?: boolean
  /** Only the analysis is wanted. */
  readonly isReport?: boolean
}

const patienceMs = 5000

/** One of the player's finished games: in the review workspace, where the server has one, else only to step through. */
const GameRecordPage = observer(function GameRecordPage(props: GameRecordPageProps) {
  const { recordId, move, showsAnalysis, isReport } = props
  const texts = useTexts()
  const { notAmongYours } = useOwnTexts(recordTexts)
  const games = useService(keptGamesProvider)
  const { data, state } = useAnswer(
    ['review-workspace', recordId],
    () => within(patienceMs, games.hasReviews(), new Error('The server takes too long')),
    { placeholder: games.hadReviews || undefined },
  )
  const hasWorkspace = state === 'failed' ? false : data
  const [share, shareView] = useShareReview(recordId)
  if (hasWorkspace === undefined) {
    return (
      <PageBackground className="flex h-full flex-col">
        <LoadingDuel text={texts.coachReviewPhase('loading')} className="flex-1" />
      </PageBackground>
    )
  }
  if (!hasWorkspace) return isReport ? <GameReportPage recordId={recordId} /> : <RecordReplayPage recordId={recordId} />
  return (
    <>
      <ReviewPage
        isKept
        load={async (get) => {
          const game = await games.find(recordId)
          const viewer = sideIn(game, get(sessionControllerProvider).viewer?.id)
          return { ...game, viewer, profiles: profilesIn(game) }
        }}
        keeper={problemReview}
        firstMove={move}
        showsAnalysis={showsAnalysis}
        onShare={share}
        missing={notAmongYours}
      />
      {shareView}
    </>
  )
})

export default GameRecordPage
