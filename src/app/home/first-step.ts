/** What somebody new to the game does one after another. */
export type FirstStep = 'lesson' | 'problem' | 'game'

/** After so many lessons one knows how stones are captured. */
const lessonsToPlay = 3

export interface FirstDays {
  readonly lessons: number
  readonly hasSolved: boolean
  readonly hasPlayed: boolean
}

/** What comes next; whoever has gone further is not led back. */
export function nextFirstStep({ lessons, hasSolved, hasPlayed }: FirstDays): FirstStep | undefined {
  if (hasPlayed) return undefined
  if (hasSolved) return 'game'
  return lessons < lessonsToPlay ? 'lesson' : 'problem'
}
