import type { Get } from '#core/container.ts'
import { type Problem, problemKey } from '#core/problems/problem.ts'
import { type CoachEvent, coachEvents } from '#features/coach/speech/vocabulary.ts'

/** What a coach hears of somebody who solves a problem. */
export interface PuzzleCoachRequest {
  readonly id: string
  readonly event: CoachEvent
  readonly evidenceSource: 'clientLifecycle' | 'localEvaluation'
  readonly scope: 'problem'
  readonly targetKey: string
  readonly problem: Problem
  readonly mistakeCount: number
  readonly usedHelp: boolean
}

/** Tells the coach beside a problem what happens on the board; whether they say anything is up to them. */
export class PuzzleCoach {
  private sequence = 0

  constructor(private readonly submit: (request: PuzzleCoachRequest) => void) {}

  tell(event: CoachEvent, problem: Problem, mistakeCount = 0, usedHelp = false): void {
    const targetKey = problemKey(problem)
    this.submit({
      id: `problem:${targetKey}:${coachEvents[event].wireName}:${mistakeCount}:${++this.sequence}`,
      event,
      evidenceSource: event === 'puzzleStarted' ? 'clientLifecycle' : 'localEvaluation',
      scope: 'problem',
      targetKey,
      problem,
      mistakeCount,
      usedHelp,
    })
  }

  tellSolved(problem: Problem, mistakeCount: number, { isFlawed, usedHelp }: { isFlawed: boolean; usedHelp: boolean }) {
    const isPerfect = mistakeCount === 0 && !isFlawed && !usedHelp
    this.tell(isPerfect ? 'solvedPerfect' : 'solvedWithMistakes', problem, mistakeCount, usedHelp)
  }
}

/** The coach beside the problems of this page. */
export function newPuzzleCoach(_get: Get): PuzzleCoach {
  return new PuzzleCoach(() => {})
}
