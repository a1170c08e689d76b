import { observer } from 'mobx-react-lite'
import { describeResult } from '#core/go/game-result.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { KeyMove } from '#features/review/analysis-result.ts'
import { gameAnalysesProvider } from '#features/review/analysis-service.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { keptGamesProvider } from './kept-game.ts'
import { QuickReport } from './quick-report.ts'
import { ReportFindings } from './report-findings.tsx'

/** What the server finds in a game with a few looks, for servers without a review workspace. */
const GameReportPage = observer(function GameReportPage({ recordId }: { recordId: string }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const games = useService(keptGamesProvider)
  const { data: game } = useAnswer(['game-record', recordId], () => games.find(recordId))
  const report = useController((get) => new QuickReport(recordId, get(gameAnalysesProvider)), recordId)
  const { result, failure, isOutOfQuota, load } = report
  const boardSize = game?.boardSize ?? 19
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
      ) : !result ? (
        <LoadingState text={texts.aiIsAnalyzing} />
      ) : (
        <>
          <p className="pb-3 text-lg font-semibold">{say(describeResult(game?.result)) || result.resultSummary}</p>
          <ReportFindings
            end={{ winrateBlack: result.finalWinrateBlack, scoreLeadBlack: result.finalScoreLeadBlack }}
            note={result.cached && texts.cachedReport}
            points={result.winrateCurve.map(({ moveNumber, winrateBlack }) => ({
              move: moveNumber,
              winRate: winrateBlack,
            }))}
            last={Math.max(0, ...result.winrateCurve.map(({ moveNumber }) => moveNumber))}
            marks={result.keyMoves.map(({ moveNumber, severity }) => ({
              move: moveNumber,
              quality: severity === 'unknown' ? undefined : severity,
            }))}
            names={{ black: game?.names.black ?? texts.black, white: game?.names.white ?? texts.white }}
            rows={result.keyMoves.map((move) => ({
              moveNumber: move.moveNumber,
              isWhite: ['W', 'WHITE'].includes(move.color.toUpperCase()),
              details: detailsOf(move, boardSize, texts),
            }))}
          />
        </>
      )}
    </Page>
  )
})

const severityTexts = { unknown: undefined, inaccuracy: 'inaccuracy', mistake: 'mistake', blunder: 'blunder' } as const

const detailsOf = (
  { winrateLoss, severity, pass, row, col }: KeyMove,
  boardSize: number,
  texts: AppLocalizations,
): readonly (string | false | undefined)[] => {
  const grade = severityTexts[severity]
  return [
    winrateLoss !== undefined && texts.winrateLossX((100 * winrateLoss).toFixed(2)),
    grade && texts[grade],
    pass ? texts.pass : row !== undefined && col !== undefined && formatPointLabel(boardSize, col, row),
  ]
}

export default GameReportPage
