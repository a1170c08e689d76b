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

export interface EngineAnalysis {
  readonly visits: number
  readonly winrateBlack?: number
  readonly scoreLeadBlack?: number
  /** Best first. */
  readonly moves: readonly EngineCandidate[]
}

export interface EngineCandidate extends EnginePoint {
  readonly visits: number
  readonly winrateBlack?: number
  readonly scoreLeadBlack?: number
  /** How the game would go on, this move included. */
  readonly variation: readonly EnginePoint[]
}

export function parseEngineAnalysis(text: string): EngineAnalysis {
  const json = parseJson(text)
  if (!isJsonMap(json)) throw new KatagoEngineException(`分析结果不是 JSON 对象: ${text}`)
  return { ...parseValue(json), moves: (optionalList(json.moves, 'moves') ?? []).map(parseCandidate) }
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

function parseCandidate(value: unknown): EngineCandidate {
  const json = readMap(value, 'moves')
  const flat = (optionalList(json.pv, 'pv') ?? []).map((number) => readInt(number, 'pv'))
  const variation: EnginePoint[] = []
  for (let index = 0; index + 1 < flat.length; index += 2) variation.push({ x: flat[index]!, y: flat[index + 1]! })
  return { ...parseValue(json), x: optionalInt(json.x, 'x') ?? -1, y: optionalInt(json.y, 'y') ?? -1, variation }
}
