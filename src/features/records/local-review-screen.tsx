import { observer } from 'mobx-react-lite'
import { curvePoints, type ReviewAnalysis } from '#features/review/analysis.ts'
import { moveFigures } from '#features/review/remarks.ts'
import type { ReviewedGame } from '#features/review/reviewed-game.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { LoadingBar } from '#ui/kit/loading-bar.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useTexts } from '#ui/texts.ts'
import type { LocalReview } from './local-review.ts'
import { ReportFindings } from './report-findings.tsx'

interface LocalReviewScreenProps {
  readonly review: LocalReview
  /** How strong the engine is. */
  readonly elo: number
}

/** The engine looks at each position for so long. */
const visits = 50

/** What this device finds in a game, in the form of the server's report. */
export const LocalReviewScreen = observer(function LocalReviewScreen({ review, elo }: LocalReviewScreenProps) {
  const texts = useTexts()
  const { state, done, total, isStopped, result, game, stop } = review
  return (
    <Page title={texts.onDeviceAiReview} back="/ai/local/setup">
      <div role="status" className="flex flex-col items-start gap-3 empty:hidden">
        {state === 'running' && (
          <>
            <p>{done ? texts.analyzingXXPositions(done, total) : texts.loadingTheAnalysisEngine}</p>
            <div data-key="ai.review_progress" className="w-full">
              {done ? (
                <AccentProgressBar label={texts.onDeviceAiReview} height={8} value={done / total} accent="ai" />
              ) : (
                <LoadingBar />
              )}
            </div>
            <Button kind="quiet" size="small" disabled={isStopped} onClick={stop}>
              {texts.cancel}
            </Button>
          </>
        )}
        {state === 'unavailable' && <p>{texts.theResourcesNeededForReviewAre}</p>}
        {state === 'failed' && <p>{texts.couldNotGenerateTheAnalysisReport}</p>}
        {result && isStopped && <p>{texts.cancelledOnlyThePositionsAnalyzedSo}</p>}
      </div>
      {result && <Findings game={game} result={result} note={texts.engineEloXXVisitsPer(elo, visits)} />}
    </Page>
  )
})

interface FindingsProps {
  readonly game: ReviewedGame
  readonly result: ReviewAnalysis
  readonly note: string
}

function Findings({ game, result, note }: FindingsProps) {
  const texts = useTexts()
  const { curve, keyMoves } = result
  const { size } = game.record
  return (
    <ReportFindings
      end={curve.at(-1) ?? {}}
      note={note}
      points={curvePoints(curve)}
      last={game.record.moves.length}
      names={{ black: game.names.black ?? texts.black, white: game.names.white ?? texts.white }}
      rows={keyMoves.map((move) => ({
        moveNumber: move.moveNumber,
        isWhite: move.color === 'white',
        details: [moveFigures(move, size, texts)],
      }))}
    />
  )
}
