import { makeAutoObservable, runInAction } from 'mobx'
import type { Get } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { coachSpeechControllerFor, newCoachSpeechController } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { GameToReview } from '../reviewed-game.ts'

/** The device remembers so many games from which a player has sent the coach away, the latest ones. */
const mostLeftAlone = 100

interface Services {
  readonly preferences: Pick<Preferences, 'readFlag' | 'readTexts' | 'write'>
  readonly playerId: string | undefined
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
    this.remember(false).catch(() => {})
  }

  close() {
    this.isOpen = false
    this.isEager = false
    this.remember(true).catch(() => {})
  }

  private async readWish() {
    const isWanted = await this.services.preferences.readFlag('review.coachLed.enabled').catch(() => false)
    const leftAlone = await this.readLeftAlone()
    runInAction(() => {
      this.isEager = isWanted !== false && !leftAlone.includes(this.gameId)
    })
  }

  private get leftAloneKey() {
    return `review.coachLed.leftAlone.${this.services.playerId}`
  }

  /** Games whose review goes on without the coach. */
  private async readLeftAlone(): Promise<readonly string[]> {
    return (await this.services.preferences.readTexts(this.leftAloneKey).catch(() => undefined)) ?? []
  }

  private async remember(isLeftAlone: boolean) {
    const known = await this.readLeftAlone()
    if (!isLeftAlone && !known.includes(this.gameId)) return
    const others = known.filter((id) => id !== this.gameId)
    const games = isLeftAlone ? [...others, this.gameId] : others
    await this.services.preferences.write(this.leftAloneKey, games.slice(-mostLeftAlone))
  }
}

/** A game against a coach is gone through with that coach, any other one with whom the player has chosen. */
export const newReviewCoach = (get: Get, { id, coach }: Pick<GameToReview, 'id' | 'coach'>) =>
  new ReviewCoach(
    coach ? newCoachSpeechController(get, { scene: 'gameReview', coach }) : get(coachSpeechControllerFor('gameReview')),
    id,
    coach !== undefined,
    { preferences: get(preferencesProvider), playerId: get(sessionControllerProvider).playerId },
  )
