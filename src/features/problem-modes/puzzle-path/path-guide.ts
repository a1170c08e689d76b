import { reaction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { type CoachPathMoment, onPath } from '#features/coach/speech/path-lines.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'

/** The path that a coach leads along. */
export interface GuidedPath {
  /** What there is to say to somebody who comes here; undefined as long as the path is not known. */
  readonly moment: 'start' | 'resume' | 'allDone' | undefined
  readonly isKnown: boolean
  hasMet(coach: string): boolean
  meet(coach: string): void
}

/** Between who the coach is and where the player stands. */
const introductionMs = 5500
const idleMs = 40_000
const idlePrompts = 2

/** The coach beside the path: greets, and now and then reminds somebody who only looks. */
export class PathGuide {
  /** The player has scrolled away from where they stand. */
  isAway = false

  private isInSight = true
  /** What there is to say as soon as the path lies open. */
  private kept: CoachPathMoment | undefined
  private isCoachKnown = false
  private greeted: string | undefined
  private prompts = 0
  private hasLocated = false
  private sequence = 0
  private readonly coordinator: CoachSpeechCoordinator
  private readonly next = new Alarm()
  private readonly idle = new Alarm()

  constructor(
    readonly speech: CoachSpeechController,
    private readonly path: GuidedPath,
  ) {
    this.coordinator = new CoachSpeechCoordinator(speech)
  }

  start() {
    let isOver = false
    const stops = [this.coordinator.start(), reaction(() => this.speech.coach, this.greet)]
    const begin = () => {
      this.isCoachKnown = !isOver
      this.greet()
    }
    this.speech.choice.restoreCoachChoice().then(begin, begin)
    return () => {
      isOver = true
      this.isCoachKnown = false
      this.rest()
      for (const stop of stops) stop()
    }
  }

  /** Another page lies over the path, or none does any more. */
  setInSight(isInSight: boolean): void {
    if (isInSight === this.isInSight) return
    this.isInSight = isInSight
    const { kept } = this
    this.kept = undefined
    if (isInSight) {
      // Another coach introduces themselves, and says no more.
      if (kept && this.speech.coach === this.greeted) this.say(kept)
      else this.greet()
      this.waitIdly()
    } else {
      this.rest()
      this.coordinator.cancelSpeech()
    }
  }

  private rest() {
    this.next.clear()
    this.idle.clear()
  }

  /** Each coach is greeted by once in a visit, and tells who they are when the player does not know them. */
  readonly greet = (): void => {
    const { path, speech, greeted } = this
    const { coach } = speech
    if (!this.isCoachKnown || !this.isInSight || !path.isKnown || coach === greeted) return
    const isKnown = path.hasMet(coach)
    this.greeted = coach
    this.next.clear()
    if (isKnown && !greeted) {
      if (path.moment) this.say(path.moment)
    } else {
      this.say('intro')
      path.meet(coach)
      if (!greeted && path.moment) this.next.set(introductionMs, () => path.moment && this.say(path.moment))
    }
    this.waitIdly()
  }

  /** The player has done something: whoever looks on for a while is spoken to. */
  readonly waitIdly = (): void => {
    this.idle.clear()
    if (!this.greeted || this.prompts >= idlePrompts) return
    this.idle.set(idleMs, () => {
      const moment = this.idleMoment()
      if (!moment || !this.isInSight) return
      this.prompts += 1
      this.say(moment)
      this.waitIdly()
    })
  }

  private idleMoment(): CoachPathMoment | undefined {
    if (this.isAway && !this.hasLocated) {
      this.hasLocated = true
      return 'locate'
    }
    return ['start', 'resume'].includes(this.path.moment ?? '') ? 'idle' : undefined
  }

  say(moment: CoachPathMoment): void {
    if (!this.isInSight) {
      this.kept = moment
      return
    }
    const id = `puzzle-path:${moment}:${++this.sequence}`
    this.coordinator.submitSpeechRequest({ ...onPath(moment), id, evidenceSource: 'clientLifecycle' })
  }

  /** A step is done, or the last one of a chapter. */
  praise(isChapterComplete: boolean): void {
    const event = isChapterComplete ? 'tierUp' : 'stepCleared'
    const id = `puzzle-path:${event}:${++this.sequence}`
    this.coordinator.submitSpeechRequest({ about: 'learning', event, id, evidenceSource: 'acceptedBusinessState' })
  }
}
