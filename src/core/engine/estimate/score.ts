import { boardGroups } from '../../go/board-groups.ts'
import type { BoardPosition } from '../../go/board-position.ts'
import { countsTerritory, type GameRule } from '../../go/rules.ts'
import { type Move, numberedPoint, pointNumber, type StoneColor } from '../../go/stone.ts'
import type { EngineOwnership } from '../engine-client.ts'
import { KatagoEngineException } from '../exceptions.ts'

const largestValue = 1.05
/** From here on a point counts as somebody's. */
const ownedFrom = 0.2

/** Refuses an answer that cannot be meant. */
export function checkOwnershipAnswer(size: number, answer: EngineOwnership): void {
  const { values, winrateBlack = 0, scoreLeadBlack = 0 } = answer
  const isInRange = (value: number) => Math.abs(value) <= largestValue
  if (answer.size !== size || values.length !== size * size || !values.every(isInRange)) {
    throw new KatagoEngineException('Invalid ownership result')
  }
  if (!(winrateBlack >= 0 && winrateBlack <= 1)) throw new KatagoEngineException('Invalid winrate result')
  if (!Number.isFinite(scoreLeadBlack)) throw new KatagoEngineException('Invalid score result')
}

/** The stones of all groups whose points belong to the other side, taken together. */
export function findDeadStones(position: BoardPosition, ownership: readonly number[]): Move[] {
  return boardGroups(position).flatMap(({ color, stones }) => {
    const sum = stones.reduce((total, stone) => total + ownership[pointNumber(stone, position.size)]!, 0)
    const isDead = color === 'black' ? sum < 0 : sum > 0
    return isDead ? stones.map((stone) => ({ ...stone, color })) : []
  })
}

export interface ScoredPosition {
  readonly position: BoardPosition
  readonly ownership: readonly number[]
  readonly deadStones: readonly Move[]
  readonly rules: GameRule
  readonly komi: number
  /** How many of a side's stones were captured. */
  readonly captured: Readonly<Record<StoneColor, number>>
}

export function countScore({ position, ownership, deadStones, rules, komi, captured }: ScoredPosition) {
  const countsArea = !countsTerritory(rules)
  const { size } = position
  const score = { black: 0, white: 0 }
  if (!countsArea) {
    const dead = (color: string) => deadStones.filter((stone) => stone.color === color).length
    score.black = captured.white + dead('white')
    score.white = captured.black + dead('black')
  }
  const deadPoints = new Set(deadStones.map((stone) => pointNumber(stone, size)))
  ownership.forEach((value, number) => {
    const { column, row } = numberedPoint(number, size)
    const stone = deadPoints.has(number) ? undefined : position.stoneAt(column, row)
    if (stone) score[stone] += countsArea ? 1 : 0
    else if (Math.abs(value) >= ownedFrom) score[value > 0 ? 'black' : 'white']++
  })
  return { blackScore: score.black, whiteScore: score.white + komi }
}
