import type { ReactNode } from 'react'
import type { Outlook } from '#core/engine/analysis.ts'
import { GameCurve, type GameCurveProps } from '#ui/kit/charts/game-curve.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { SectionTitle } from '#ui/kit/page.tsx'
import { Stone } from '#ui/kit/stones.tsx'
import { useTexts } from '#ui/texts.ts'

interface ReportRow {
  readonly moveNumber: number
  readonly isWhite: boolean
  readonly details: readonly (string | false | undefined)[]
}

interface ReportFindingsProps extends Pick<GameCurveProps, 'points' | 'last' | 'marks' | 'names'> {
  /** How the game stood at its end. */
  readonly end: Outlook
  /** Stands below it. */
  readonly note?: ReactNode
  readonly rows: readonly ReportRow[]
}

/** What an engine finds in a game, whoever has asked it: how it ended, its curve, and where it turned. */
export function ReportFindings({ end, note, points, last, marks, names, rows }: ReportFindingsProps) {
  const texts = useTexts()
  return (
    <>
      <div className="text-muted">
        {end.winrateBlack !== undefined && <p>{texts.blackWinRateX((100 * end.winrateBlack).toFixed(1))}</p>}
        {end.scoreLeadBlack !== undefined && <p>{texts.finalScoreLeadX(end.scoreLeadBlack.toFixed(1))}</p>}
        {note && <p className="pt-1 text-sm">{note}</p>}
      </div>
      <SectionTitle>{texts.winrateCurve}</SectionTitle>
      <GameCurve
        label={texts.winrateCurve}
        className="h-40"
        points={points}
        last={last}
        {...(marks && { marks })}
        names={names}
      />
      <SectionTitle>{texts.keySwings}</SectionTitle>
      {rows.length === 0 ? (
        <p className="text-muted">{texts.noMajorSwingsMarked}</p>
      ) : (
        <ListGroup>
          {rows.map(({ moveNumber, isWhite, details }) => (
            <ListRow
              key={moveNumber}
              data-key={`game_report.move.${moveNumber}`}
              icon={<Stone black={!isWhite} className="text-[24px]" />}
              title={texts.moveXX(moveNumber, isWhite ? texts.white : texts.black)}
              subtitle={details.filter(Boolean).join(' · ')}
            />
          ))}
        </ListGroup>
      )}
    </>
  )
}
