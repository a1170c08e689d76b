/** What somebody new to the game does one after another. */
export type FirstStep = 'lesson' | 'game'

/** So many lessons lead up to the end of a game, one of them a game of captures. */
export const firstLessons = 13

export interface FirstDays {
  /** How many of the first lessons are done. */
  readonly lessons: number
  readonly hasWon: boolean
}

/** What comes next; whoever can win a game needs nobody to lead them. */
export function nextFirstStep({ lessons, hasWon }: FirstDays): FirstStep | undefined {
  if (hasWon) return undefined
  return lessons < firstLessons ? 'lesson' : 'game'
}
