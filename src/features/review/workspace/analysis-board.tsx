import type { Line } from '#core/engine/analysis.ts'
import { winRateFor } from '#core/engine/review-formulas.ts'
import { type BoardPoint, isSamePlace, type Move, type StoneColor } from '#core/go/stone.ts'
import { useBoardAppearance } from '#ui/board/appearance.ts'
import type { BoardMark } from '#ui/board/board-view.tsx'
import { EvaluationBar } from '#ui/board/evaluation-bar.tsx'
import { PlayableBoard, type PlayableBoardProps } from '#ui/board/playable-board.tsx'
import { MoveQualityBadge, moveQualityEffect, moveQualityGlyph } from '#ui/kit/game/move-quality.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import { candidateFigures } from './records.ts'

interface AnalysisBoardProps extends Required<Pick<PlayableBoardProps, 'toPlay' | 'refusalAt' | 'onPlay'>> {
  readonly boardSize: number
  readonly moveNumber: number
  readonly stones: readonly Move[]
  readonly lastMove?: BoardPoint | undefined
  /** Whose chances stand at the foot of the bar. */
  readonly side?: StoneColor
  readonly winrateBlack?: number | undefined
  /** The key move that the board is about. */
  readonly keyMove?: ReviewKeyMove | undefined
  /** Better moves to mark: five at the most. */
  readonly candidates?: readonly Line[]
  /** Of the stones of a line that is played out on the board. */
  readonly moveNumbers?: ReadonlyMap<string, number> | undefined
  /** In place of those of the analysis, as whose the points are. */
  readonly marks?: readonly BoardMark[] | undefined
  readonly deadStones?: readonly BoardPoint[]
  readonly onCandidate?: (candidate: Line) => void
}

export const betterColor = '#047857'
const gradeColors = { inaccuracy: '#b45309', mistake: '#b45309', blunder: '#ae3324' } as const

/**
 * The position with what the analysis says of it: what was played, what was better, and the stones it is about. Bar
 * and badge keep to the board itself: a tilted one leaves a part of its square free.
 */
export function AnalysisBoard(props: AnalysisBoardProps) {
  const { boardSize, moveNumber, stones, keyMove, candidates = [], moveNumbers, winrateBlack, side = 'black' } = props
  const { toPlay, refusalAt, onPlay, onCandidate } = props
  const texts = useTexts()
  const { board3d } = useBoardAppearance()
  const grade = moveNumbers ? undefined : keyMove?.grade
  const effect = grade && keyMove?.point && moveQualityEffect(grade, keyMove.moveNumber, keyMove.point)
  const tapCandidate = (column: number, row: number) => {
    const candidate = candidates.find(({ points }) => isSamePlace(points[0], { column, row }))
    if (candidate) onCandidate?.(candidate)
  }
  return (
    <div className="relative ps-2.5">
      {winrateBlack !== undefined && (
        <div aria-hidden className={`absolute start-0 w-1.5 ${board3d ? 'top-[12%] bottom-[9%]' : 'inset-y-[5px]'}`}>
          <EvaluationBar
            ratio={winRateFor(side, winrateBlack)}
            lowerColor={barColors[side]}
            upperColor={barColors[side === 'black' ? 'white' : 'black']}
            className="h-full rounded-full shadow-[inset_0_0_0_1px_var(--outline)]"
          />
        </div>
      )}
      <fieldset aria-label={texts.moveXXStonesOnThe(moveNumber, stones.length)} className="min-w-0">
        <PlayableBoard
          dataKey="review.board"
          boardSize={boardSize}
          stones={stones}
          // The headline names each move.
          isSilent
          lastMove={moveNumbers ? null : (props.lastMove ?? null)}
          marks={props.marks ?? (moveNumbers ? [] : analysisBoardMarkups(boardSize, keyMove, candidates))}
          moveNumbers={moveNumbers}
          dimmedPoints={props.deadStones}
          layers={effect ? [effect] : undefined}
          layersKey={effect ? effect.id : undefined}
          focusZoom
          placementAnimation={moveNumbers || toPlay ? 'drop' : 'current'}
          toPlay={toPlay}
          refusalAt={refusalAt}
          onPlay={onPlay}
          onPointTap={tapCandidate}
        />
      </fieldset>
      {grade && (
        <span
          key={keyMove?.moveNumber}
          className={`pointer-events-none absolute start-[18px] ${board3d ? 'top-[calc(12%+8px)]' : 'top-2'}`}
        >
          <MoveQualityBadge compact animate quality={grade} />
        </span>
      )}
    </div>
  )
}

const barColors: Readonly<Record<StoneColor, string>> = { black: '#23262c', white: '#f6f3ea' }

const letters = 'ABCDE'

/** A candidate's figures are drawn where a point has room for them; else its letter stands alone. */
function analysisBoardMarkups(
  boardSize: number,
  keyMove: ReviewKeyMove | undefined,
  candidates: readonly Line[],
): BoardMark[] {
  const marks: BoardMark[] = (keyMove?.why?.stones ?? []).map((point) => ({ ...point, type: 'circle' }))
  const add = ({ column, row }: BoardPoint, label: string, color: string, shortLabel = label) => {
    // Letters are tiny on many lines; a ring says the colour.
    if (boardSize > 9) marks.push({ column, row, type: 'ring', color })
    marks.push({ column, row, type: 'label', label, shortLabel, color })
  }
  candidates.slice(0, letters.length).forEach((line, index) => {
    const [point] = line.points
    const letter = letters[index]!
    if (point) add(point, `${letter} ${candidateFigures(line)}`.trim(), betterColor, letter)
  })
  const { point, grade } = keyMove ?? {}
  if (point && grade) {
    add(point, moveQualityGlyph(grade), gradeColors[grade as keyof typeof gradeColors] ?? betterColor)
  }
  return marks
}
