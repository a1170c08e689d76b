import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { type AppUiLocale, appLocalizationsForLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { Narrator } from '#core/narrator.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { CoachProfile } from '../catalogue/coach.ts'
import type { CoachChoice } from '../catalogue/coach-choice.ts'
import type { Happening } from './remark.ts'
import type { ChosenLine, SceneLines, Speaker } from './scene-lines.ts'
import { type CoachEvent, type CoachExpression, type CoachScene, coachEvents } from './vocabulary.ts'

export type CoachPlaybackState = 'idle' | 'preparing' | 'playing' | 'paused' | 'completed' | 'cancelled' | 'failed'

/** What the line under a coach's words tells of the sound. */
export type CoachAudioStatus =
  'other' | 'textOnly' | 'missing' | 'preparing' | 'playing' | 'paused' | 'completed' | 'failed'

/** What the coach is saying. */
export interface CoachSpeechItem {
  readonly sequenceNo: number
  readonly text: string
  readonly event: CoachEvent
  readonly audioSource?: string | undefined
  /** Stones to point at meanwhile. */
  readonly stones: readonly BoardPoint[]
}

export interface TextSequence {
  readonly sentences: readonly string[]
  readonly stones: readonly BoardPoint[]
  /** Whether the position that it speaks of is still the one on the board. */
  readonly isValid: () => boolean
}

/** A recording that has not begun by then is given up where the scene does not wait. */
const startLimit = 3000

type Outcome = Extract<CoachPlaybackState, 'idle' | 'completed' | 'cancelled' | 'failed'>

/**
 * The voice of the coach in one scene: one line at a time, heard or read. A new line takes the place of the old one at
 * once, and whatever still comes of the old one is ignored.
 */
export class CoachSpeechController {
  expression: CoachExpression = 'idle'
  currentItem: CoachSpeechItem | undefined
  /** Muted: lines are read only. */
  textOnlyMode = false
  /** The player's switch, in scenes that have one. */
  voiceEnabled = false

  /** The app's own words, for what no coach has a line for, are there. */
  ready: Promise<void> = Promise.resolve()

  /** What became of the last line. */
  private outcome: Outcome = 'idle'
  private sound: CoachAudioStatus = 'other'
  private isOpen = false
  private isInForeground = true
  private texts: AppLocalizations | undefined
  private itemSequence = 0
  private stillHolds: (() => boolean) | undefined
  private readonly dismissal = new Alarm()

  constructor(
    readonly scene: CoachScene,
    readonly choice: CoachChoice,
    private readonly lines: SceneLines,
    private readonly narrator: Narrator,
    private readonly lifecycle: Lifecycle,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    this.isOpen = true
    this.setForeground(this.lifecycle.state === 'resumed')
    const ends = [
      this.choice.start(),
      this.choice.changes.listen(this.resetSpeechToIdle),
      this.lifecycle.listen((state) => this.setForeground(state === 'resumed')),
      reaction(
        () => this.choice.locale,
        (locale) => {
          this.ready = this.loadTexts(locale)
        },
        { fireImmediately: true },
      ),
    ]
    return () => {
      for (const end of ends) end()
      this.resetSpeechToIdle()
      this.narrator.close()
      this.isOpen = false
    }
  }

  get state(): CoachPlaybackState {
    const { state, isPaused } = this.narrator
    if (state === 'idle') return this.outcome
    if (isPaused) return 'paused'
    return state === 'preparing' ? 'preparing' : 'playing'
  }

  get audioStatus(): CoachAudioStatus {
    const { state, isPaused } = this.narrator
    if (state === 'speaking') return isPaused ? 'paused' : 'playing'
    return state === 'preparing' ? 'preparing' : this.sound
  }

  get coach(): string {
    return this.choice.coach
  }

  get locale(): AppUiLocale {
    return this.choice.locale
  }

  /** How the coach is shown. */
  get profile(): CoachProfile {
    return this.choice.profile
  }

  /** A line is on its way or not yet at its end. */
  get isSpeaking(): boolean {
    return this.state === 'preparing' || this.state === 'playing' || this.state === 'paused'
  }

  /** Without recordings the scene needs no switches for sound. */
  get isRecorded(): boolean {
    return this.choice.isRecorded
  }

  /** The line that stands there can be heard. */
  get canReplay(): boolean {
    return Boolean(this.currentItem?.audioSource) && !this.textOnlyMode
  }

  /** The coach's voice is heard at this moment. */
  get isTalking(): boolean {
    return this.narrator.isHeard
  }

  get canSpeak(): boolean {
    return this.isOpen && this.isInForeground
  }

  /** Here the scene decides how long a line stays, and a recording that fails is not read out in its place. */
  private get isScenePaced(): boolean {
    return this.scene === 'gameReview' || this.scene === 'aiGame'
  }

  private get isVoiceWanted(): boolean {
    return !this.textOnlyMode && (this.voiceEnabled || this.scene !== 'aiGame')
  }

  private get speaker(): Speaker {
    return { coach: this.coach, locale: this.locale, texts: this.texts }
  }

  /** Answers what has happened with a line that fits it, or with silence: then there is no item. */
  speakEvent(happening: Happening): CoachSpeechItem | undefined {
    if (!this.canSpeak) return undefined
    const line = this.lines.choose(happening, this.speaker)
    return line && this.speakLine(happening.event, line, this.isVoiceWanted)
  }

  /** Shows by their face what they make of something that the page tells in its own words. */
  react(event: CoachEvent) {
    if (!this.canSpeak) return
    this.stopSpeaking()
    this.expression = coachEvents[event].expression
  }

  /** Whether the coach has words of their own for it. */
  canAnswer(happening: Happening): boolean {
    return this.lines.canAnswer?.(happening, this.speaker) ?? true
  }

  /** Says sentences one after another, as long as what they speak of stands on the board. */
  playTextSequence({ sentences, stones, isValid }: TextSequence, event: CoachEvent) {
    if (!this.canSpeak || !isValid()) return
    this.resetSpeechToIdle()
    const { coach, locale } = this
    this.stillHolds = () => isValid() && coach === this.coach && locale === this.locale
    const sequenceNo = ++this.itemSequence
    this.expression = 'thinking'
    this.sound = 'textOnly'
    this.narrator.play(
      sentences.map((text) => ({ text })),
      {
        onLine: (index) => {
          if (!this.stillHolds?.()) return this.stopSpeaking()
          this.currentItem = { sequenceNo, text: sentences[index]!, event, stones }
        },
        onEnd: () => {
          this.outcome = 'completed'
          // A review is there for what is said of its positions.
          if (this.scene !== 'gameReview') this.dismissal.set(2000, this.stopSpeaking)
        },
      },
    )
  }

  /** The board has changed: ends what no longer speaks of it. */
  advanceFollowUp() {
    if (this.stillHolds?.() === false) this.stopSpeaking()
  }

  /** Says the line that stands there once more, also to somebody who wants to hear no others. */
  replay() {
    const item = this.currentItem
    if (!item || !this.canSpeak) return
    this.clearPendingSpeech()
    this.present(item, !this.textOnlyMode)
  }

  stopSpeaking() {
    if (this.currentItem || this.expression !== 'idle' || this.stillHolds) this.resetSpeechToIdle()
  }

  /** The line stays, its recording ends. */
  setMuted(isMuted: boolean) {
    this.textOnlyMode = isMuted
    if (isMuted) this.clearPendingSpeech()
  }

  /** The same, in scenes that speak only to those who want it. */
  setVoiceEnabled(isEnabled: boolean) {
    this.voiceEnabled = isEnabled
    if (!isEnabled) this.clearPendingSpeech()
  }

  private speakLine(event: CoachEvent, line: ChosenLine, aloud: boolean): CoachSpeechItem {
    this.clearPendingSpeech()
    const { text, expression, audioSource, stones = [], staysFor, isMissing } = line
    const item = { sequenceNo: ++this.itemSequence, text, event, audioSource, stones }
    this.expression = expression
    this.currentItem = item
    this.sound = isMissing ? 'missing' : 'textOnly'
    this.present(item, aloud)
    if (staysFor === undefined) this.dismissal.clear()
    else this.dismissal.set(staysFor, this.stopSpeaking)
    return item
  }

  private present({ text, audioSource }: CoachSpeechItem, aloud: boolean) {
    if (!aloud || !audioSource) return this.showText(text)
    this.narrator.play([{ text, clip: audioSource }], {
      ...(this.isScenePaced && { patience: startLimit }),
      onEnd: () => {
        this.sound = 'completed'
        this.outcome = 'completed'
      },
      onFailure: () => {
        this.sound = 'failed'
        if (this.isScenePaced) this.outcome = 'failed'
        else this.showText(text)
      },
    })
  }

  private showText(text: string) {
    const onEnd = () => {
      this.outcome = 'completed'
    }
    if (this.isScenePaced) onEnd()
    else this.narrator.play([{ text }], { onEnd })
  }

  private clearPendingSpeech() {
    if (this.state !== 'idle') this.outcome = 'cancelled'
    this.narrator.stop()
    this.stillHolds = undefined
    this.sound = 'other'
  }

  private resetSpeechToIdle() {
    this.dismissal.clear()
    this.clearPendingSpeech()
    this.currentItem = undefined
    this.expression = 'idle'
  }

  private setForeground(isInForeground: boolean) {
    if (isInForeground === this.isInForeground) return
    if (!isInForeground && (this.stillHolds || this.isScenePaced)) this.stopSpeaking()
    this.isInForeground = isInForeground
    if (isInForeground) this.goOn()
    else if (this.state === 'preparing') this.clearPendingSpeech()
    else this.narrator.pause()
  }

  /** What was being read has been there long enough; what was heard goes on. */
  private goOn() {
    if (this.narrator.state === 'reading') this.narrator.next()
    else this.narrator.resume()
  }

  private async loadTexts(locale: AppUiLocale) {
    if (this.scene !== 'gameReview' && this.scene !== 'aiGame') return
    const texts = await appLocalizationsForLocale(locale)
    runInAction(() => {
      if (locale === this.locale) this.texts = texts
    })
  }
}
