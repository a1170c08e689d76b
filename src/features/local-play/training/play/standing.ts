import { gamePhaseLimits } from '#core/engine/review-formulas.ts'

/** How the player stands, from the worst. */
export const standings = ['collapse', 'behind', 'even', 'ahead', 'big', 'peak'] as const
export type TrainingStanding = (typeof standings)[number]

/** What it takes to be ahead or behind, and to stay so. */
const early = { ahead: 0.65, stayAhead: 0.58, behind: 0.35, stayBehind: 0.42 }
const later = { ahead: 0.6, stayAhead: 0.55, behind: 0.4, stayBehind: 0.45 }

/** Who stands somewhere stays there more easily than he came, so that the word doesn't flicker. */
export function standingOf(winRate: number, before: TrainingStanding, isEarly: boolean): TrainingStanding {
  const place = standings.indexOf(before)
  const { ahead, stayAhead, behind, stayBehind } = isEarly ? early : later
  if (winRate >= 0.95 || (before === 'peak' && winRate >= 0.9)) return 'peak'
  if (winRate >= 0.8 || (place >= 4 && winRate >= 0.72)) return 'big'
  if (winRate >= ahead || (place >= 3 && winRate >= stayAhead)) return 'ahead'
  if (winRate <= 0.1 || (before === 'collapse' && winRate <= 0.18)) return 'collapse'
  if (winRate <= behind || (place <= 1 && winRate <= stayBehind)) return 'behind'
  return 'even'
}

/** Follows the player's win rate, one step at a time and not at every move. */
export class StandingTracker {
  standing: TrainingStanding | undefined
  private readings = 0

  constructor(private readonly boardSize: number) {}

  /** The player's win rate before the move with this number. */
  follow(winRate: number, moveNumber: number): TrainingStanding {
    const isEarly = moveNumber <= gamePhaseLimits(this.boardSize).opening
    const reading = standingOf(winRate, this.standing ?? 'even', isEarly)
    if (!this.standing) {
      this.standing = reading
      return reading
    }
    this.readings++
    if (reading !== this.standing && this.readings >= 2) {
      const place = standings.indexOf(this.standing)
      this.standing = standings[place + Math.sign(standings.indexOf(reading) - place)]!
      this.readings = 0
    }
    return this.standing
  }
}
