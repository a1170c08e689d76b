import type { BoardPoint } from '../go/stone.ts'
import { isJsonMap, optionalInt, optionalList, optionalNumber, readInt, readMap } from '../json.ts'
import { KatagoEngineException } from './exceptions.ts'

/** Both coordinates count from 0; the engine passes where one of them is negative. */
export interface EnginePoint {
  readonly x: number
  readonly y: number
}

/** The point as the board knows it; undefined for a pass. */
export const boardPointOf = ({ x, y }: EnginePoint): BoardPoint | undefined =>
  x < 0 || y < 0 ? undefined : { column: x, row: y }

/** What is thought of a position: black's chances to win, from 0 to 1, and black's lead in points. */
export interface Outlook {
  readonly winrateBlack?: number | undefined
  readonly scoreLeadBlack?: number | undefined
}

/** A move that was thought of, and how the game would go on. The outlook is the one after the move. */
export interface Line extends Outlook {
  /** The move itself comes first. A pass has no point. */
  readonly points: readonly (BoardPoint | undefined)[]
  /** How often it was tried; 0 where nobody tells. */
  readonly visits: number
}

export interface EngineAnalysis extends Outlook {
  readonly visits: number
  /** Best first. */
  readonly moves: readonly Line[]
}

export function parseEngineAnalysis(text: string): EngineAnalysis {
  const json = parseJson(text)
  if (!isJsonMap(json)) throw new KatagoEngineException(`分析结果不是 JSON 对象: ${text}`)
  return { ...parseValue(json), moves: (optionalList(json.moves, 'moves') ?? []).map(parseLine) }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function parseValue({ visits, winrateBlack, scoreLeadBlack }: Readonly<Record<string, unknown>>) {
  return {
    visits: optionalInt(visits, 'visits') ?? 0,
    winrateBlack: optionalNumber(winrateBlack, 'winrateBlack'),
    scoreLeadBlack: optionalNumber(scoreLeadBlack, 'scoreLeadBlack'),
  }
}

function parseLine(value: unknown): Line {
  const json = readMap(value, 'moves')
  const flat = (optionalList(json.pv, 'pv') ?? []).map((number) => readInt(number, 'pv'))
  const points = Array.from({ length: flat.length >> 1 }, (_, index) =>
    boardPointOf({ x: flat[2 * index]!, y: flat[2 * index + 1]! }),
  )
  const move = boardPointOf({ x: optionalInt(json.x, 'x') ?? -1, y: optionalInt(json.y, 'y') ?? -1 })
  // An engine may tell how the game goes on after another move.
  const isItsOwn = points[0]?.column === move?.column && points[0]?.row === move?.row
  return { ...parseValue(json), points: isItsOwn && points.length ? points : [move] }
}
