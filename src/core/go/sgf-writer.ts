import type { AppLocalizations } from '../l10n/table.ts'
import { focusRegionAround } from './focus-region.ts'
import type { GameRecord, RecordMove } from './game-record.ts'
import { formatPointLabel } from './notation.ts'
import { type GameRule, gameRulesWireName, komiText } from './rules.ts'
import type { SgfRecord } from './sgf-reader.ts'
import { escapeSgfText, sgfColorLetter, sgfMoveNode, sgfSetupStones } from './sgf-text.ts'
import { type BoardPoint, type BoardRegion, isSamePlace, type Move, opponentOf, type StoneColor } from './stone.ts'

/** A better move, and how the game would go on; a pass has no point. */
interface BetterLine {
  readonly points: readonly (BoardPoint | undefined)[]
}

interface KeyMove {
  readonly moveNumber: number
  /** A share of 1. */
  readonly winrateLoss?: number | undefined
  /** The best first. */
  readonly candidates: readonly BetterLine[]
}

interface MistakeProblem {
  readonly stones: readonly Move[]
  readonly size: number
  readonly rules: GameRule
  /** What was played, and what would have been better. */
  readonly mistake: RecordMove & Pick<KeyMove, 'candidates'>
  readonly comments: { readonly root: string; readonly firstLine: string; readonly badMove: string }
}

const linesShown = 3

/** A problem made of one position: the engine's lines solve it, the move of the game is marked as bad. */
export function writeMistakeProblemSgf(problem: MistakeProblem): { sgf: string; focusRegion: BoardRegion } {
  const { stones, size, rules, mistake, comments } = problem
  const { color, point } = mistake
  const lines = mistake.candidates.slice(0, linesShown)
  const sgf = [
    `(;GM[1]FF[4]CA[UTF-8]AP[Kaloran]SZ[${size}]RU[${gameRulesWireName(rules)}]`,
    sgfSetupStones(stones),
    `PL[${sgfColorLetter(color)}]C[${escapeSgfText(comments.root)}]`,
    ...lines.map((line, index) => variation(line, color, index === 0 ? comments.firstLine : undefined)),
    lines.some(({ points: [first] }) => isSamePlace(first, point))
      ? ''
      : `(${sgfMoveNode({ color, ...(point && { point }) })}BM[1]C[${escapeSgfText(comments.badMove)}])`,
    ')',
  ].join('')
  return { sgf, focusRegion: focusRegionAround(size, stones, point) }
}

/** A game as it was played, from its first position on. */
export function writeGameSgf({ size, rules, komi, firstStones, firstPlayer, moves }: GameRecord): string {
  return [
    `(;GM[1]FF[4]SZ[${size}]RU[${gameRulesWireName(rules)}]KM[${komiText(komi)}]`,
    firstStones.length > 0
      ? `HA[${firstStones.length}]${sgfSetupStones(firstStones)}PL[${sgfColorLetter(firstPlayer)}]`
      : '',
    ...moves.map(sgfMoveNode),
    ')',
  ].join('')
}

type ReviewTexts = Pick<AppLocalizations, 'aiLine' | 'moveX' | 'pass' | 'recommendedMoveX' | 'winrateLossX'>

/** A whole game with the engine's comments; its lines stand beside the moves that they would replace. */
export function writeReviewSgf(keyMoves: readonly KeyMove[], texts: ReviewTexts, record: SgfRecord): string {
  const keyMoveAt = new Map(keyMoves.map((keyMove) => [keyMove.moveNumber, keyMove]))
  let mainLine = ''
  let variations = ''
  record.moves.forEach((move, index) => {
    const keyMove = keyMoveAt.get(index + 1)
    const comment = keyMove ? `C[${escapeSgfText(reviewComment(keyMove, texts, record.size))}]` : ''
    const lines = firstDifferentLines(keyMove?.candidates ?? [])
    if (lines.length > 0) {
      mainLine += '('
      variations = `)${lines.map((line) => variation(line, move.color, texts.aiLine)).join('')}${variations}`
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

function filledProperty(name: string, value = ''): string {
  return value.trim() === '' ? '' : `${name}[${escapeSgfText(value.trim())}]`
}

/** A line in brackets of its own, with a comment on its first move. */
function variation({ points }: BetterLine, first: StoneColor, comment?: string): string {
  const nodes = points.map((point, index) =>
    sgfMoveNode({ color: index % 2 ? opponentOf(first) : first, ...(point && { point }) }),
  )
  return `(${nodes[0]}${comment === undefined ? '' : `C[${escapeSgfText(comment)}]`}${nodes.slice(1).join('')})`
}

const firstDifferentLines = (candidates: readonly BetterLine[]): BetterLine[] =>
  candidates
    .slice(0, linesShown)
    .filter(
      ({ points: [first] }, index) => !candidates.slice(0, index).some(({ points }) => isSamePlace(points[0], first)),
    )

function reviewComment({ moveNumber, winrateLoss, candidates }: KeyMove, texts: ReviewTexts, size: number) {
  const parts = [texts.moveX(moveNumber)]
  if (winrateLoss !== undefined) parts.push(texts.winrateLossX((winrateLoss * 100).toFixed(1)))
  const [best] = candidates
  const point = best?.points[0]
  if (point) parts.push(texts.recommendedMoveX(formatPointLabel(size, point.column, point.row)))
  else if (best) parts.push(texts.pass)
  return parts.join(' · ')
}
