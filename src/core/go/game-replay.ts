import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { decimal } from '../l10n/forms.ts'
import { type GamePosition, positionsOf } from './game-position.ts'
import type { GameRecord } from './game-record.ts'
import { gameRulesWireName } from './rules.ts'
import { readSgf, type SgfRecord } from './sgf-reader.ts'
import { SgfReplayException } from './sgf-replay-exception.ts'
import type { StoneColor } from './stone.ts'

export interface ReplayedGame {
  readonly record: SgfRecord
  /** The position before the first move, then the one after each move. */
  readonly positions: readonly GamePosition[]
}

/** Plays the whole record; an illegal move throws an `SgfReplayException`. */
export function readAndReplaySgf(text: string): ReplayedGame {
  const record = readSgf(text)
  const positions = positionsOf(record)
  for (const [index, { color, point }] of record.moves.entries()) {
    const refuse = (why: string) => new SgfReplayException('illegalMove', why, index + 1)
    if (color !== positions[index]!.toPlay) throw refuse('Color order does not match to-play')
    if (!positions[index + 1]) throw refuse(`Illegal move at ${point?.column},${point?.row}`)
  }
  return { record, positions }
}

/** Names the position after so many moves: the backend computes the same. */
export function digestAt({ record, positions }: ReplayedGame, moveNumber: number): string {
  const { toPlay, board } = positions[moveNumber]!
  return positionDigest(record, toPlay, moveNumber, board.copyCells())
}

/** Names a position of one game. */
export function positionDigest(
  { size, rules, komi }: Pick<GameRecord, 'size' | 'rules' | 'komi'>,
  toPlay: StoneColor,
  moveNumber: number,
  cells: Uint8Array,
): string {
  const head = [size, gameRulesWireName(rules), decimal(komi), toPlay, moveNumber, ''].join('|')
  return bytesToHex(sha256(concatBytes(utf8ToBytes(head), cells)))
}
