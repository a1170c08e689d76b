import type { BoardPoint } from '#core/go/stone.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { CoachCatalogue } from '../catalogue/catalogue.ts'
import { CoachLinePicker } from './line-picker.ts'
import type { Happening } from './remark.ts'
import type { CoachEvent, CoachScene, CoachUtterance } from './vocabulary.ts'

export interface Speaker {
  readonly coach: string
  readonly locale: AppUiLocale
  /** The app's own words, which stand in where a coach has none. */
  readonly texts?: AppLocalizations | undefined
}

export interface ChosenLine extends CoachUtterance {
  /** Stones on the board that it speaks of. */
  readonly stones?: readonly BoardPoint[]
  /** Milliseconds until it goes by itself; without them the scene takes it away. */
  readonly staysFor?: number
  /** Nobody has written a line for this step: the app's own words stand in. */
  readonly isMissing?: boolean
}

/** What a coach says in one scene, and what they have said in it. */
export interface SceneLines {
  /** Undefined when there is nothing to say. */
  choose(happening: Happening, speaker: Speaker): ChosenLine | undefined
  /** Whether the coach has words of their own for it. */
  canAnswer?(happening: Happening, speaker: Speaker): boolean
}

const longStay = ['greeting', 'switchCoach']
const resultStay = ['tierUp', 'solvedPerfect', 'lessonCompleted', 'reviewCompleted', 'gameCompleted']
const shortStay = ['stepCleared', 'puzzleStarted', 'answerCorrect']

export function stayOf(event: CoachEvent): number {
  if (longStay.includes(event)) return 8400
  if (resultStay.includes(event)) return 7200
  return shortStay.includes(event) ? 5600 : 6400
}

/** What a coach says to an event of which nothing more needs to be known. */
export class GeneralLines implements SceneLines {
  protected readonly picker = new CoachLinePicker()

  constructor(
    protected readonly scene: CoachScene,
    protected readonly catalogue: CoachCatalogue,
  ) {}

  choose({ event }: Happening, { coach, locale }: Speaker): ChosenLine | undefined {
    // Whoever is met or chosen shows it by being there.
    if (event === 'greeting' || event === 'switchCoach') return undefined
    const lines = this.catalogue.generalLines(this.scene, coach, locale, event)
    const line = this.picker.pickAvoidingRecent(lines, event)
    return line && { ...line, staysFor: stayOf(event) }
  }
}
