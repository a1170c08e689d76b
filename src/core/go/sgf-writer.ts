import type { AppLocalizations } from '../l10n/table.ts'
import { focusRegionAround } from './focus-region.ts'
import type { RecordMove } from './game-record.ts'
import type { ReplayedGame } from './game-replay.ts'
import { formatPointLabel } from './notation.ts'
import { type GameRule, gameRulesWireName } from './rules.ts'
import { escapeSgfText, sgfColorLetter, sgfMoveNode, sgfSetupStones } from './sgf-text.ts'
import type { BoardPoint, BoardRegion, Move, StoneColor } from './stone.ts'

/** A move as the backend's analyses tell it: `row` and `col` are missing for a pass. */
interface AnalysedMove {
  readonly row?: number
  readonly col?: number
  readonly pass: boolean
}

interface PvMove extends AnalysedMove {
  /** "B", "W", "BLACK" or "WHITE". */
  readonly color: string
}

interface KeyMoveCandidate extends AnalysedMove {
  readonly pv: readonly PvMove[]
}

interface KeyMove {
  readonly moveNumber: number
  /** A share of 1. */
  readonly winrateLoss?: number
  readonly candidates: readonly KeyMoveCandidate[]
}

interface MistakeProblem {
  readonly stones: readonly Move[]
  readonly toPlay: StoneColor
  readonly size: number
  readonly rules: GameRule
  readonly candidates: readonly KeyMoveCandidate[]
  readonly playedMove: AnalysedMove
  readonly comments: { readonly root: string; readonly firstLine: string; readonly badMove: string }
}

const linesShown = 3

/** A problem made of one position: the engine's lines solve it, the move of the game is marked as bad. */
export function writeMistakeProblemSgf(problem: MistakeProblem): { sgf: string; focusRegion: BoardRegion } {
  const { stones, toPlay, size, rules, playedMove, comments } = problem
  const candidates = problem.candidates.slice(0, linesShown)
  const played = pointOf(playedMove)
  const isKnown = playedMove.pass || played !== undefined
  const isRecommended = candidates.some((candidate) => isSameMove(candidate, playedMove))
  const sgf = [
    `(;GM[1]FF[4]CA[UTF-8]AP[Kaloran]SZ[${size}]RU[${gameRulesWireName(rules)}]`,
    sgfSetupStones(stones),
    `PL[${sgfColorLetter(toPlay)}]C[${escapeSgfText(comments.root)}]`,
    ...candidates.map(({ pv }, index) => variation(pv, index === 0 ? comments.firstLine : undefined)),
    isKnown && !isRecommended
      ? `(${sgfMoveNode({ color: toPlay, point: played })}BM[1]C[${escapeSgfText(comments.badMove)}])`
      : '',
    ')',
  ].join('')
  return { sgf, focusRegion: focusRegionAround(size, stones, played) }
}

type ReviewTexts = Pick<AppLocalizations, 'aiLine' | 'moveX' | 'pass' | 'recommendedMoveX' | 'winrateLossX'>

/** A whole game with the engine's comments; its lines stand beside the moves that they would replace. */
export function writeReviewSgf(keyMoves: readonly KeyMove[], texts: ReviewTexts, game: ReplayedGame): string {
  const { record } = game
  const keyMoveAt = new Map(keyMoves.map((keyMove) => [keyMove.moveNumber, keyMove]))
  let mainLine = ''
  let variations = ''
  record.moves.forEach((move, index) => {
    const keyMove = keyMoveAt.get(index + 1)
    const comment = keyMove ? `C[${escapeSgfText(reviewComment(keyMove, texts, record.size))}]` : ''
    const lines = firstDifferentLines(keyMove?.candidates ?? [])
    if (lines.length > 0) {
      mainLine += '('
      variations = `)${lines.map((line) => variation(line, texts.aiLine)).join('')}${variations}`
    }
    mainLine += sgfMoveNode(move) + comment
  })
  return [
    `(;GM[1]FF[4]CA[UTF-8]AP[Kaloran:review]SZ[${record.size}]`,
    `RU[${gameRulesWireName(record.rules)}]KM[${komiText(record.komi)}]`,
    record.handicap > 0 ? `HA[${record.handicap}]` : '',
    filledProperty('PB', record.blackPlayer),
    filledProperty('PW', record.whitePlayer),
    filledProperty('RE', record.result),
    sgfSetupStones(record.firstStones),
    `PL[${sgfColorLetter(record.firstPlayer)}]`,
    mainLine,
    variations,
    ')',
  ].join('')
}

/** As short as it is exact, with one place at the least. */
function komiText(komi: number): string {
  return Number.isInteger(komi) ? komi.toFixed(1) : String(komi)
}

function filledProperty(name: string, value = ''): string {
  return value.trim() === '' ? '' : `${name}[${escapeSgfText(value.trim())}]`
}

/** One line after another in brackets of its own, with a comment on its first move; nothing for an empty line. */
function variation(line: readonly PvMove[], comment?: string): string {
  if (line.length === 0) return ''
  const [first, ...rest] = line.map((move) => sgfMoveNode(recordMoveOf(move)))
  return `(${first}${comment === undefined ? '' : `C[${escapeSgfText(comment)}]`}${rest.join('')})`
}

function firstDifferentLines(candidates: readonly KeyMoveCandidate[]): (readonly PvMove[])[] {
  const lines = candidates.map((candidate) => candidate.pv).filter((line) => line.length > 0)
  return lines.slice(0, linesShown).filter((line, index) => {
    const isRepeated = (earlier: readonly PvMove[]) =>
      earlier[0]!.color === line[0]!.color && isSameMove(earlier[0]!, line[0]!)
    return !lines.slice(0, index).some(isRepeated)
  })
}

function reviewComment({ moveNumber, winrateLoss, candidates }: KeyMove, texts: ReviewTexts, size: number) {
  const parts = [texts.moveX(moveNumber)]
  if (winrateLoss !== undefined) parts.push(texts.winrateLossX((winrateLoss * 100).toFixed(1)))
  const [best] = candidates
  const point = best && pointOf(best)
  if (best?.pass) parts.push(texts.pass)
  else if (point) parts.push(texts.recommendedMoveX(formatPointLabel(size, point.column, point.row)))
  return parts.join(' · ')
}

function recordMoveOf(move: PvMove): RecordMove {
  return { color: move.color.startsWith('W') ? 'white' : 'black', point: pointOf(move) }
}

function pointOf({ row, col, pass }: AnalysedMove): BoardPoint | undefined {
  return pass || row === undefined || col === undefined ? undefined : { column: col, row }
}

function isSameMove(a: AnalysedMove, b: AnalysedMove): boolean {
  return (a.pass && b.pass) || (!a.pass && !b.pass && a.row === b.row && a.col === b.col)
}
