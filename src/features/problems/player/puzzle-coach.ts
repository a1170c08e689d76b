import type { Get } from '#core/container.ts'
import { type Problem, problemKey } from '#core/problems/problem.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { type CoachEvent, coachEvents } from '#features/coach/speech/vocabulary.ts'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'

/** Tells the coach beside a problem what happens on the board; whether they say anything is up to them. */
export class PuzzleCoach {
  private sequence = 0

  constructor(
    private readonly speech: Pick<CoachSpeechCoordinator, 'submitSpeechRequest' | 'endOwnSpeech' | 'start'>,
  ) {}

  start(): () => void {
    const stop = this.speech.start()
    return () => {
      stop()
      // Praise for the last problem would seem to speak of the next one.
      this.speech.endOwnSpeech()
    }
  }

  tell(event: CoachEvent, problem: Problem, mistakeCount = 0, usedHelp = false): void {
    const key = problemKey(problem)
    this.speech.submitSpeechRequest({
      about: 'problem',
      id: `problem:${key}:${coachEvents[event].wireName}:${mistakeCount}:${++this.sequence}`,
      event,
      evidenceSource: event === 'puzzleStarted' ? 'clientLifecycle' : 'localEvaluation',
      problem: key,
      task: problem.problemType,
      usedHelp,
    })
  }

  tellSolved(problem: Problem, mistakeCount: number, { isFlawed, usedHelp }: { isFlawed: boolean; usedHelp: boolean }) {
    const isPerfect = mistakeCount === 0 && !isFlawed && !usedHelp
    this.tell(isPerfect ? 'solvedPerfect' : 'solvedWithMistakes', problem, mistakeCount, usedHelp)
  }
}

/** For a page with problems: the player's coach comes with it. */
export const usePuzzleCoach = () => useCoachSpeech('puzzlePlay')

/** The coach beside the problems of one page. */
export const newPuzzleCoach = (get: Get) =>
  new PuzzleCoach(new CoachSpeechCoordinator(get(coachSpeechControllerFor('puzzlePlay'))))
