import { observer } from 'mobx-react-lite'
import { useMemo } from 'react'
import { describeResult } from '#core/go/game-result.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { ReviewKeyMove } from '#features/review/analysis.ts'
import { gameAnalysesProvider } from '#features/review/analysis-service.ts'
import { fewestPoints } from '#features/review/remarks.ts'
import { readServerReview } from '#features/review/server-review.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { keptGamesProvider, replay } from './kept-game.ts'
import { QuickReport } from './quick-report.ts'
import { ReportFindings } from './report-findings.tsx'

/** What the server finds in a game with a few looks, for servers without a review workspace. */
const GameReportPage = observer(function GameReportPage({ recordId }: { recordId: string }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const games = useService(keptGamesProvider)
  const { data: game, state, refresh } = useAnswer(['game-record', recordId], () => games.find(recordId))
  const report = useController((get) => new QuickReport(recordId, get(gameAnalysesProvider)), recordId)
  const { result, failure, isOutOfQuota, load } = report
  // A move is called here what a review of the same game calls it.
  const keyMoves = useMemo(() => {
    const replayed = game && replay(game)
    return replayed && result ? readServerReview(result, { ...replayed, winner: undefined }).keyMoves : []
  }, [game, result])
  return (
    <Page
      title={texts.gameReport}
      back="/game-records"
      actions={
        <Button
          kind="quiet"
          size="small"
          onClick={() => navigation.push(`/game-records/${encodeURIComponent(recordId)}`)}
        >
          {texts.record}
        </Button>
      }
    >
      {(failure || result) && <h2 className="pb-2 font-display text-xl font-semibold">{texts.gameReport}</h2>}
      {failure ? (
        <ErrorState text={say(failure)} {...(!isOutOfQuota && { onRetry: load })} />
      ) : state === 'failed' ? (
        <ErrorState text={texts.couldNotLoadThisRecordTry} onRetry={refresh} />
      ) : !result || !game ? (
        <LoadingState text={texts.aiIsAnalyzing} />
      ) : (
        <>
          <p className="pb-3 text-lg font-semibold">{say(describeResult(game.result)) || result.resultSummary}</p>
          <ReportFindings
            end={{ winrateBlack: result.finalWinrateBlack, scoreLeadBlack: result.finalScoreLeadBlack }}
            note={result.cached && texts.cachedReport}
            points={result.winrateCurve.map(({ moveNumber, winrateBlack }) => ({
              move: moveNumber,
              winRate: winrateBlack,
            }))}
            last={Math.max(0, ...result.winrateCurve.map(({ moveNumber }) => moveNumber))}
            marks={keyMoves.map(({ moveNumber, grade }) => ({ move: moveNumber, quality: grade }))}
            names={{ black: game.names.black ?? texts.black, white: game.names.white ?? texts.white }}
            rows={keyMoves.map((move) => ({
              moveNumber: move.moveNumber,
              isWhite: move.color === 'white',
              details: detailsOf(move, game.boardSize ?? 19, texts),
            }))}
          />
        </>
      )}
    </Page>
  )
})

const detailsOf = (
  { winrateLoss, scoreLoss = 0, grade, point }: ReviewKeyMove,
  boardSize: number,
  texts: AppLocalizations,
): readonly (string | false)[] => [
  texts.winrateLossX((100 * winrateLoss).toFixed(2)),
  scoreLoss >= fewestPoints && texts.lostXPts(scoreLoss.toFixed(1)),
  texts[grade],
  point ? formatPointLabel(boardSize, point.column, point.row) : texts.pass,
]

export default GameReportPage
