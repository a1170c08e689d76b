import { observer } from 'mobx-react-lite'
import { describeResult } from '#core/go/game-result.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { KeyMove } from '#features/review/analysis-result.ts'
import { gameAnalysesProvider } from '#features/review/analysis-service.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { GameCurve } from '#ui/kit/charts/game-curve.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page, SectionTitle } from '#ui/kit/page.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { keptGamesProvider } from './kept-game.ts'
import { QuickReport } from './quick-report.ts'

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
      {failure ? (
        <ErrorState text={say(failure)} {...(!isOutOfQuota && { onRetry: load })} />
      ) : !result ? (
        <LoadingState text={texts.aiIsAnalyzing} />
      ) : (
        <>
          <div className="text-muted">
            <p className="pb-3 text-lg font-semibold text-ink">
              {say(describeResult(game?.result)) || result.resultSummary}
            </p>
            {result.finalWinrateBlack !== undefined && (
              <p>{texts.blackWinRateX((100 * result.finalWinrateBlack).toFixed(1))}</p>
            )}
            {result.finalScoreLeadBlack !== undefined && (
              <p>{texts.finalScoreLeadX(result.finalScoreLeadBlack.toFixed(1))}</p>
            )}
            {result.cached && <p className="pt-1 text-sm">{texts.cachedReport}</p>}
          </div>
          <SectionTitle>{texts.winrateCurve}</SectionTitle>
          <GameCurve
            label={texts.winrateCurve}
            className="h-40"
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
          />
          <SectionTitle>{texts.keySwings}</SectionTitle>
          {result.keyMoves.length === 0 ? (
            <p className="text-muted">{texts.noMajorSwingsMarked}</p>
          ) : (
            <ListGroup>
              {result.keyMoves.map((move) => (
                <KeyMoveRow key={move.moveNumber} move={move} boardSize={boardSize} />
              ))}
            </ListGroup>
          )}
        </>
      )}
    </Page>
  )
})

const severityTexts = { unknown: undefined, inaccuracy: 'inaccuracy', mistake: 'mistake', blunder: 'blunder' } as const

function KeyMoveRow({ move, boardSize }: { move: KeyMove; boardSize: number }) {
  const texts = useTexts()
  const { moveNumber, color, row, col, pass, winrateLoss, severity } = move
  const isWhite = ['W', 'WHITE'].includes(color.toUpperCase())
  const grade = severityTexts[severity]
  const details = [
    // Some moves lose points only.
    winrateLoss !== undefined && winrateLoss >= 0.005 && texts.winrateLossX((100 * winrateLoss).toFixed(1)),
    grade && texts[grade],
    pass ? texts.pass : row !== undefined && col !== undefined && formatPointLabel(boardSize, col, row),
  ]
  return (
    <ListRow
      data-key={`game_report.move.${moveNumber}`}
      icon={<Stone black={!isWhite} className="text-[24px]" />}
      title={texts.moveXX(moveNumber, isWhite ? texts.white : texts.black)}
      subtitle={details.filter(Boolean).join(' · ')}
    />
  )
}

export default GameReportPage
