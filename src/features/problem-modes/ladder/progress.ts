import { optionalFlag, optionalInt, readMap } from '#core/json.ts'

/** How far a player has come in a group. Bit n of the mask stands for slot n. */
export interface LadderGroupProgress {
  readonly solvedMask: number
  readonly passed: boolean
  readonly answerUsed: boolean
  readonly version: number
}

/** What a solved problem has come to. */
export interface LadderCompletionResult {
  readonly progress: LadderGroupProgress
  readonly highestPassed: number
  readonly currentGroup: number
}

export function parseLadderGroupProgress(value: unknown): LadderGroupProgress {
  const map = readMap(value, 'progress')
  return {
    solvedMask: optionalInt(map.solvedMask, 'solvedMask') ?? 0,
    passed: optionalFlag(map.passed, 'passed') ?? false,
    answerUsed: optionalFlag(map.answerUsed, 'answerUsed') ?? false,
    version: optionalInt(map.version, 'version') ?? 0,
  }
}

export function parseLadderCompletion(value: unknown): LadderCompletionResult {
  const map = readMap(value, 'completion')
  return {
    progress: parseLadderGroupProgress(map.progress),
    highestPassed: optionalInt(map.highestPassed, 'highestPassed') ?? 0,
    currentGroup: optionalInt(map.currentGroup, 'currentGroup') ?? 1,
  }
}

/** Answers may come in any order: what was reached once stays reached. */
export function mergeLadderProgress(old: LadderGroupProgress, later: LadderGroupProgress): LadderGroupProgress {
  return {
    solvedMask: old.solvedMask | later.solvedMask,
    passed: old.passed || later.passed,
    answerUsed: old.answerUsed || later.answerUsed,
    version: Math.max(old.version, later.version),
  }
}

export const hasSlot = (mask: number, slotNo: number): boolean => (mask & (1 << slotNo)) !== 0

export const covers = (mask: number, requiredMask: number): boolean => (mask & requiredMask) === requiredMask

export function countSlots(mask: number): number {
  let count = 0
  for (let rest = Math.max(0, mask); rest; rest &= rest - 1) count++
  return count
}
