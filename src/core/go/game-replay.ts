import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { clamp } from '../clamp.ts'
import { decimal } from '../l10n/forms.ts'
import { BoardPosition } from './board-position.ts'
import type { GameRecord } from './game-record.ts'
import { gameRulesWireName } from './rules.ts'
import { readSgf, type SgfRecord } from './sgf-reader.ts'
import { SgfReplayException } from './sgf-replay-exception.ts'
import { type BoardPoint, type Move, numberedPoint, opponentOf, type StoneColor } from './stone.ts'

export interface ReplayedGame {
  readonly record: SgfRecord
  /** The position before the first move, then the one after each move. */
  readonly snapshots: readonly PositionSnapshot[]
}

export interface PositionSnapshot {
  readonly moveNumber: number
  /** Row by row from the top left corner: 0 empty, 1 black, 2 white. */
  readonly cells: Uint8Array
  readonly toPlay: StoneColor
  readonly capturesByBlack: number
  readonly capturesByWhite: number
  /** Names this position in this game: the backend computes the same. */
  readonly digest: string
  /** Where the move that led here was played. */
  readonly point?: BoardPoint
  readonly isPass: boolean
}

/** Plays the whole record; an illegal move throws an `SgfReplayException`. */
function replayGameRecord(record: SgfRecord): ReplayedGame {
  const { size, rules, firstStones, firstPlayer } = record
  const position = new BoardPosition(size, { toPlay: firstPlayer, stones: firstStones, rules })
  const captures = { black: 0, white: 0 }
  let toPlay = firstPlayer

  const snapshot = (moveNumber: number, isPass: boolean, point?: BoardPoint): PositionSnapshot => {
    const cells = position.copyCells()
    return {
      moveNumber,
      cells,
      toPlay,
      capturesByBlack: captures.black,
      capturesByWhite: captures.white,
      digest: positionDigest(record, toPlay, moveNumber, cells),
      point,
      isPass,
    }
  }

  const snapshots = [snapshot(0, false)]
  for (const { color, point } of record.moves) {
    const moveNumber = snapshots.length
    if (color !== toPlay) {
      throw new SgfReplayException('illegalMove', 'Color order does not match to-play', moveNumber)
    }
    if (point) {
      const captured = position.placeStoneCaptures(point.column, point.row, color)
      if (!captured) {
        throw new SgfReplayException('illegalMove', `Illegal move at ${point.column},${point.row}`, moveNumber)
      }
      captures[color] += captured.length
    } else position.recordPass(color)
    toPlay = opponentOf(color)
    snapshots.push(snapshot(moveNumber, !point, point))
  }
  return { record, snapshots }
}

export function readAndReplaySgf(text: string): ReplayedGame {
  return replayGameRecord(readSgf(text))
}

/** The position after so many moves; before the start the first one, after the end the last one. */
export function snapshotAt({ snapshots }: ReplayedGame, moveNumber: number): PositionSnapshot {
  return snapshots[clamp(moveNumber, 0, snapshots.length - 1)]!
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

export function stonesOfCells(cells: Uint8Array, size: number): Move[] {
  const stones: Move[] = []
  cells.forEach((cell, index) => {
    if (cell !== 0) stones.push({ ...numberedPoint(index, size), color: cell === 1 ? 'black' : 'white' })
  })
  return stones
}
