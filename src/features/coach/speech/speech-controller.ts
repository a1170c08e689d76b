import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { type AppUiLocale, appLocalizationsForLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { CoachProfile } from '../catalogue/coach.ts'
import type { CoachChoice } from '../catalogue/coach-choice.ts'
import type { CoachSpeechAudioPlayer } from './audio-player.ts'
import { type ChosenLine, type CoachLineChoice, textReadingTime } from './line-choice.ts'
import type { CoachEvent, CoachEventRequest, CoachExpression, CoachScene } from './vocabulary.ts'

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

/** A recording that has not begun by then is given up. */
const startLimit = 3000
/** A comment on an answer is cut off before the next problem. */
const directLineLimit = 12_000

/**
 * The voice of the coach in one scene: one line at a time, heard or read. A new line takes the place of the old one at
 * once, and whatever still comes of the old one is ignored.
 */
export class CoachSpeechController {
  expression: CoachExpression = 'idle'
  currentItem: CoachSpeechItem | undefined
  state: CoachPlaybackState = 'idle'
  audioStatus: CoachAudioStatus = 'other'
  /** Muted: lines are read only. */
  textOnlyMode = false
  /** The player's switch, in scenes that have one. */
  voiceEnabled = false

  /** The app's own words, for what no coach has a line for, are there. */
  ready: Promise<void> = Promise.resolve()

  private isOpen = false
  private isInForeground = true
  /** A scene has words of its own for the coach, and decides how long they stay. */
  private directLines = false
  private texts: AppLocalizations | undefined
  private itemSequence = 0
  private stillHolds: (() => boolean) | undefined
  private readonly playback = new CurrentRun()
  private readonly reading = new Alarm()
  private readonly dismissal = new Alarm()
  private readonly watchdog = new Alarm()

  constructor(
    readonly scene: CoachScene,
    readonly choice: CoachChoice,
    readonly lines: CoachLineChoice,
    private readonly audio: CoachSpeechAudioPlayer,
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
      this.isOpen = false
    }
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
    return this.lines.isRecorded(this)
  }

  /** The coach's voice is heard at this moment. */
  get isTalking(): boolean {
    return !this.textOnlyMode && this.isInForeground && this.state === 'playing' && this.audioStatus === 'playing'
  }

  get canSpeak(): boolean {
    return this.isOpen && this.isInForeground
  }

  /** Here the scene decides how long a line stays, and a recording that fails is not read out in its place. */
  private get isScenePaced(): boolean {
    return this.scene === 'gameReview' || this.scene === 'aiGame' || (this.scene === 'puzzlePlay' && this.directLines)
  }

  private get isVoiceWanted(): boolean {
    const hasSwitch = this.scene === 'aiGame' || this.directLines
    return !this.textOnlyMode && (this.voiceEnabled || !hasSwitch)
  }

  /** Answers an event with a line that fits it, or with silence: then there is no item. */
  speakEvent(request: CoachEventRequest): CoachSpeechItem | undefined {
    if (!this.canSpeak) return undefined
    const line = this.lines.choose(request, this, this.texts)
    return line && this.speakLine(request.event, line, this.isVoiceWanted)
  }

  /** Says what a lesson or a problem has written for this moment. */
  speakDirectLine(event: CoachEvent, text: string, { aloud = false, clip }: { aloud?: boolean; clip?: string } = {}) {
    if (!this.canSpeak || !text) return
    this.directLines = true
    const expression = event === 'answerCorrect' || event === 'lessonCompleted' ? 'happy' : 'thinking'
    this.speakLine(event, { text, expression, audioSource: clip }, aloud && !this.textOnlyMode)
  }

  /** Says sentences one after another, as long as what they speak of stands on the board. */
  playTextSequence({ sentences, stones, isValid }: TextSequence, event: CoachEvent) {
    if (!this.canSpeak || !isValid()) return
    this.resetSpeechToIdle()
    const { coach, locale } = this
    const isCurrent = this.playback.begin()
    this.stillHolds = () => isValid() && coach === this.coach && locale === this.locale
    const sequenceNo = ++this.itemSequence
    this.expression = 'thinking'
    this.audioStatus = 'textOnly'
    const show = (index: number) => {
      if (!isCurrent() || !this.stillHolds?.()) return
      const text = sentences[index]
      runInAction(() => {
        if (text === undefined) {
          this.state = 'completed'
          this.dismissal.set(2000, this.stopSpeaking)
          return
        }
        this.currentItem = { sequenceNo, text, event, stones }
        this.state = 'playing'
        this.reading.set(textReadingTime(text), () => show(index + 1))
      })
    }
    show(0)
  }

  /** The board has changed: ends what no longer speaks of it. */
  advanceFollowUp() {
    if (this.stillHolds?.() === false) this.stopSpeaking()
  }

  /** Plays the recording of the line that stands there once more. */
  replay() {
    const item = this.currentItem
    if (!item || !this.canSpeak) return
    this.clearPendingSpeech()
    this.present(item, this.isVoiceWanted)
  }

  stopSpeaking() {
    if (this.currentItem || this.expression !== 'idle' || this.stillHolds) this.resetSpeechToIdle()
  }

  setMuted(isMuted: boolean) {
    this.textOnlyMode = isMuted
    if (isMuted) this.stopSpeaking()
  }

  /** The line stays, its recording ends. */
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
    this.audioStatus = isMissing ? 'missing' : 'textOnly'
    this.present(item, aloud)
    if (staysFor === undefined) this.dismissal.clear()
    else this.dismissal.set(staysFor, this.stopSpeaking)
    return item
  }

  private present(item: CoachSpeechItem, aloud: boolean) {
    if (!aloud || !item.audioSource) return this.showTextItem(item)
    this.state = 'preparing'
    this.audioStatus = 'preparing'
    this.playItemAudio(item, item.audioSource)
  }

  private showTextItem({ text }: CoachSpeechItem) {
    this.state = this.isScenePaced ? 'completed' : 'playing'
    if (!this.isScenePaced) this.reading.set(textReadingTime(text), this.complete)
  }

  private playItemAudio(item: CoachSpeechItem, source: string) {
    const isCurrent = this.playback.begin()
    const whileCurrent = (act: () => void) => () => {
      if (isCurrent()) runInAction(act)
    }
    const onFailed = whileCurrent(() => this.giveUpAudio(item))
    if (this.isScenePaced) this.watchdog.set(startLimit, onFailed)
    this.audio.play(source, {
      onFailed,
      onStarted: whileCurrent(() => {
        if (!this.isInForeground) return
        this.watchdog.clear()
        this.audioStatus = 'playing'
        this.state = 'playing'
        if (this.scene === 'puzzlePlay' && this.directLines) this.watchdog.set(directLineLimit, onFailed)
      }),
      onCompleted: whileCurrent(() => {
        this.watchdog.clear()
        this.audioStatus = 'completed'
        this.complete()
      }),
    })
  }

  private giveUpAudio(item: CoachSpeechItem) {
    this.playback.cancel()
    this.watchdog.clear()
    this.audio.stop()
    this.audioStatus = 'failed'
    if (this.isScenePaced) this.state = 'failed'
    else this.showTextItem(item)
  }

  private complete() {
    this.state = 'completed'
  }

  private clearPendingSpeech() {
    this.playback.cancel()
    this.watchdog.clear()
    this.reading.clear()
    this.audio.stop()
    this.stillHolds = undefined
    this.audioStatus = 'other'
    if (this.state !== 'idle') this.state = 'cancelled'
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
    else this.pause()
  }

  private pause() {
    if (this.state === 'preparing') this.clearPendingSpeech()
    if (this.state !== 'playing') return
    this.reading.clear()
    this.state = 'paused'
    if (this.audioStatus !== 'playing') return
    this.audioStatus = 'paused'
    this.audio.pause()
  }

  /** What was being read has been there long enough; what was heard goes on. */
  private goOn() {
    if (this.state !== 'paused') return
    if (this.audioStatus !== 'paused') return this.complete()
    this.state = 'playing'
    this.audio.resume()
  }

  private async loadTexts(locale: AppUiLocale) {
    if (this.scene !== 'gameReview' && this.scene !== 'aiGame') return
    const texts = await appLocalizationsForLocale(locale)
    runInAction(() => {
      if (locale === this.locale) this.texts = texts
    })
  }
}
