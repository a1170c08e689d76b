import type { LocalGame } from '#core/go/local-game.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { sgfColorLetter, sgfMoveNode, sgfPointLetters } from '#core/go/sgf-text.ts'
import { opponentOf } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import { decimal } from '#core/l10n/forms.ts'
import { gameOf, type TeachingRecord, teachingPositionKey } from './teaching-record.ts'

/** Games that end sooner have no result. */
const mostMovesWithoutResult = 10

export function writeTeachingSgf(record: TeachingRecord): string {
  const { settings, moves, resignedBy, hints, undos } = record
  const { size, rules, komi, handicap } = settings
  const stones = gameOf(record).handicapStones.map((point) => `[${sgfPointLetters(point)}]`)
  const setup = stones.length ? `HA[${handicap}]AB${stones.join('')}PL[W]` : ''
  const result =
    resignedBy && moves.length > mostMovesWithoutResult ? `RE[${sgfColorLetter(opponentOf(resignedBy))}+R]` : ''
  return [
    `(;GM[1]FF[4]CA[UTF-8]SZ[${size}]RU[${gameRulesWireName(rules)}]KM[${decimal(komi)}]`,
    setup,
    result,
    `C[Teaching game; hints=${hints}; undos=${undos}]`,
    ...moves.map(sgfMoveNode),
    ')',
  ].join('')
}

export type CoachGameResult = 'ABORTED' | 'RESIGN' | 'WIN' | 'LOSS' | 'DRAW'

interface EndReport {
  readonly clientSessionId: string
  readonly resultCode: CoachGameResult
  readonly moveCount: number
  readonly hintUsed: number
  readonly undoUsed: number
  readonly sgf?: string
}

/** Tells the server that a game it granted will not be played. */
export const abortedReport = (clientSessionId: string): JsonMap =>
  endReportVariables({ clientSessionId, resultCode: 'ABORTED', moveCount: 0, hintUsed: 0, undoUsed: 0 })

const endReportVariables = (input: EndReport): JsonMap => ({ input })

function resultOf({ moves, resignedBy, winner }: LocalGame, { playerColor }: TeachingRecord): CoachGameResult {
  if (moves.length <= mostMovesWithoutResult) return 'ABORTED'
  if (resignedBy === playerColor) return 'RESIGN'
  if (!winner) return 'DRAW'
  return winner === playerColor ? 'WIN' : 'LOSS'
}

/** Adds to a game that has just ended what the server is to hear of it. */
export function withEndReport(record: TeachingRecord, game: LocalGame): TeachingRecord {
  if (!game.isFinished || !record.sessionKey || record.endVariables) return record
  const resultCode = resultOf(game, record)
  const endVariables = endReportVariables({
    clientSessionId: record.id,
    resultCode,
    moveCount: game.moves.length,
    hintUsed: record.hints,
    undoUsed: record.undos,
    ...(resultCode !== 'ABORTED' && { sgf: writeTeachingSgf(record) }),
  })
  return { ...record, endVariables }
}

export const hasPendingEndReport = ({ endVariables, endDelivered }: TeachingRecord): boolean =>
  endVariables !== undefined && !endDelivered

/** The moves that a hint had shown before they were played. */
export function hintMoveNumbers({ settings, moves, hintedPositions }: TeachingRecord): ReadonlySet<number> {
  const hinted = new Set(hintedPositions)
  const numbers = hinted.size ? moves.map((_, index) => index + 1) : []
  return new Set(numbers.filter((number) => hinted.has(teachingPositionKey(settings, moves.slice(0, number)))))
}
