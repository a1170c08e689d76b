import { makeAutoObservable, runInAction } from 'mobx'
import { type Get, provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { coachSpeechControllerFor, newCoachSpeechController } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { GameToReview } from '../reviewed-game.ts'

/** Games whose review goes on without the coach, since somebody has closed it. */
const leftAloneProvider = provider(() => new Set<string>())

interface Services {
  readonly preferences: Pick<Preferences, 'readFlag'>
  readonly leftAlone: Set<string>
}

/** The coach of one review. They begin by themselves once they know the game, unless they were sent away. */
export class ReviewCoach {
  /** The coach leads, or waits with the player for what they need. */
  isOpen = false
  private isEager = false
  private finding: Promise<void> | undefined

  constructor(
    readonly speech: CoachSpeechController,
    private readonly gameId: string,
    /** Nobody else speaks with this coach's voice. */
    private readonly isOwn: boolean,
    private readonly services: Services,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    this.finding = undefined
    void this.readWish()
    const { speech, isOwn } = this
    if (isOwn) return speech.start()
    speech.choice.restoreCoachChoice({ localOnly: true }).catch(() => {})
    return () => {}
  }

  /** Asks the server for the coach and their lines, once nothing more urgent is on its way. */
  prepare(): Promise<void> {
    const { choice } = this.speech
    this.finding ??= (this.isOwn ? choice.checkCoachAgainstCatalogue() : choice.restoreCoachChoice()).catch(() => {})
    return this.finding
  }

  /** Whether to begin unasked. */
  get wantsToLead(): boolean {
    return this.isEager && !this.isOpen
  }

  open() {
    this.isOpen = true
  }

  close() {
    this.isOpen = false
    this.isEager = false
    this.services.leftAlone.add(this.gameId)
  }

  private async readWish() {
    const { preferences, leftAlone } = this.services
    const isWanted = await preferences.readFlag('review.coachLed.enabled').catch(() => false)
    runInAction(() => {
      this.isEager = isWanted !== false && !leftAlone.has(this.gameId)
    })
  }
}

/** A game against a coach is gone through with that coach, any other one with whom the player has chosen. */
export const newReviewCoach = (get: Get, { id, coach }: Pick<GameToReview, 'id' | 'coach'>) =>
  new ReviewCoach(
    coach ? newCoachSpeechController(get, { scene: 'gameReview', coach }) : get(coachSpeechControllerFor('gameReview')),
    id,
    coach !== undefined,
    { preferences: get(preferencesProvider), leftAlone: get(leftAloneProvider) },
  )
