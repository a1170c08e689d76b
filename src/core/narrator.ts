import { makeAutoObservable } from 'mobx'
import { Alarm } from './alarm.ts'
import { clamp } from './clamp.ts'
import type { Get } from './container.ts'
import { CurrentRun } from './current-run.ts'
import { newVoicePlayerProvider, type VoicePlayer } from './platform/sounds.ts'

export interface NarratedLine {
  /** Empty for a recording that has no words to read in its place. */
  readonly text: string
  /** The recording: "asset:" and a path of the app, or an address. */
  readonly clip?: string | undefined
  /** Milliseconds that the line takes at least, for what is shown with it. */
  readonly least?: number | undefined
}

export interface Narration {
  /** A line begins; they count from 0. */
  readonly onLine?: (line: number) => void
  /** The last line has come to its end. What is stopped, or replaced, ends in silence. */
  readonly onEnd?: () => void
  /** A recording cannot be played, and nothing more is said. Without this the line is read, and the next one follows. */
  readonly onFailure?: () => void
  /** Milliseconds after which a recording that has not begun is given up. */
  readonly patience?: number
}

export interface NarratorOptions {
  /** How long somebody reads a text. */
  readonly readingTime?: (text: string) => number
  /** A copy of a recording that lies on the device. */
  readonly findClip?: (clip: string) => Promise<string | Blob | undefined>
}

/** How long a reader takes for a remark, in milliseconds. */
export const textReadingTime = (text: string) => clamp([...text].length * 70 + 1200, 1600, 6000)

const asset = 'asset:'
const tick = 200
const patience = 12_000
/** After its length a recording is over, whatever the player says. */
const grace = 800

/**
 * Says lines one after another: those that somebody has recorded are heard, all others stand there for as long as a
 * reader takes.
 *
 *     const narrator = useController((get) => newNarrator(get))
 *     narrator.play(lines, { onLine: (line) => this.show(line), onEnd: this.advance })
 */
export class Narrator {
  /** The line at hand; undefined while there is none. */
  line: number | undefined
  state: 'idle' | 'preparing' | 'speaking' | 'reading' = 'idle'
  isPaused = false
  /** Lines with words are read; a recording without any goes on without a sound. */
  isMuted = false
  /** Milliseconds since the line began, and how long it takes, once that is known. */
  position = 0
  length: number | undefined

  private lines: readonly NarratedLine[] = []
  private narration: Narration = {}
  private player: VoicePlayer | undefined
  private isCurrent = () => false
  private readonly runs = new CurrentRun()
  private readonly end = new Alarm()

  constructor(
    private readonly newPlayer: () => VoicePlayer,
    private readonly options: NarratorOptions = {},
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.close
  }

  /** A voice is heard at this moment. */
  get isHeard(): boolean {
    return this.state === 'speaking' && !this.isPaused && !this.isMuted
  }

  /** How far the line has come, from 0 to 1; undefined while there is none. */
  get progress(): number | undefined {
    if (this.line === undefined) return undefined
    return this.length ? clamp(this.position / this.length, 0, 1) : 0
  }

  /** Takes the place of whatever is being said. */
  play(lines: readonly NarratedLine[], narration: Narration = {}) {
    this.lines = lines
    this.narration = narration
    this.goTo(0)
  }

  /** Leaves the rest of the line. */
  next() {
    if (this.line !== undefined) this.goTo(this.line + 1)
  }

  pause() {
    if (this.state === 'idle' || this.isPaused) return
    this.isPaused = true
    this.end.clear()
    // What still loads begins anew when it goes on.
    if (this.state === 'preparing') this.runs.cancel()
    this.player?.pause()
  }

  resume() {
    if (!this.isPaused) return
    this.isPaused = false
    if (this.state === 'reading') return this.readOn()
    if (this.state === 'preparing') return this.begin()
    this.awaitEnd()
    this.player!.resume().catch(this.whileCurrent(this.giveUpClip))
  }

  stop() {
    this.silence()
    this.line = undefined
    this.state = 'idle'
  }

  /** Who switches the voice on hears the line that stands there, from its beginning; who mutes it has the time to read it. */
  setMuted(isMuted: boolean) {
    this.isMuted = isMuted
    this.player?.setVolume(isMuted ? 0 : 1)
    if (this.line === undefined || this.isPaused) return
    const { text, clip } = this.lines[this.line]!
    const isRead = this.state === 'reading'
    if (!clip || (isMuted ? isRead || !text : !isRead)) return
    this.silence()
    this.begin()
  }

  /** Gives the device's player back. */
  close() {
    this.stop()
    this.player?.dispose()
    this.player = undefined
  }

  private goTo(index: number) {
    this.silence()
    const isThere = index < this.lines.length
    this.line = isThere ? index : undefined
    this.state = isThere ? 'preparing' : 'idle'
    if (!isThere) return this.narration.onEnd?.()
    const isCurrent = this.runs.begin()
    this.isCurrent = isCurrent
    this.narration.onLine?.(index)
    if (isCurrent()) this.begin()
  }

  private begin() {
    const { text, clip } = this.lines[this.line!]!
    this.isCurrent = this.runs.begin()
    this.state = 'preparing'
    this.position = 0
    this.length = undefined
    if (clip && !(this.isMuted && text)) void this.speak(clip)
    else this.read()
  }

  private read() {
    const { text, least = 0 } = this.lines[this.line!]!
    this.state = 'reading'
    this.position = 0
    this.length = Math.max(least, (this.options.readingTime ?? textReadingTime)(text))
    this.readOn()
  }

  private readOn(elapsed = 0) {
    this.position += elapsed
    const step = Math.min(tick, this.length! - this.position)
    if (step <= 0) return this.next()
    this.end.set(step, () => this.readOn(step))
  }

  private async speak(clip: string) {
    const { isCurrent } = this
    const fail = this.whileCurrent(this.giveUpClip)
    this.end.set(this.narration.patience ?? patience, fail)
    this.player ??= this.openPlayer()
    try {
      // On an iPhone a sound begins in the tap itself or never: nothing is waited for that need not be.
      const found = this.options.findClip && (await this.options.findClip(clip))
      if (isCurrent()) await this.player.play(found ?? addressOf(clip))
    } catch {
      fail()
    }
  }

  private openPlayer(): VoicePlayer {
    const player = this.newPlayer()
    player.setVolume(this.isMuted ? 0 : 1)
    player.positions.listen((position) => {
      if (this.isPaused || position <= 0 || !player.isPlaying) return
      if (this.state === 'preparing') this.state = 'speaking'
      if (this.state === 'speaking') this.follow(position)
    })
    player.completions.listen(() => {
      if (this.state === 'speaking' || this.state === 'preparing') this.endClip()
    })
    return player
  }

  private follow(position: number) {
    const { least = 0 } = this.lines[this.line!]!
    const { duration } = this.player!
    this.position = position
    this.length = duration && Math.max(duration, least)
    this.awaitEnd()
  }

  /** A player may not tell that a recording is over, or stop in the middle of it. */
  private awaitEnd() {
    const { duration } = this.player!
    const left = duration === undefined ? patience : duration - this.position + grace
    this.end.set(left, this.whileCurrent(this.endClip))
  }

  /** All is said. What is shown with it may still go on. */
  private endClip() {
    const { least = 0 } = this.lines[this.line!]!
    if (this.position >= least) return this.next()
    this.silence()
    this.state = 'reading'
    this.length = least
    this.readOn()
  }

  private giveUpClip() {
    const { onFailure } = this.narration
    this.silence()
    if (!onFailure) {
      this.isCurrent = this.runs.begin()
      return this.read()
    }
    this.stop()
    onFailure()
  }

  private whileCurrent(act: () => void) {
    const { isCurrent } = this
    return () => {
      if (isCurrent()) act()
    }
  }

  private silence() {
    this.runs.cancel()
    this.end.clear()
    this.isPaused = false
    if (this.state === 'speaking' || this.state === 'preparing') this.player?.stop()
  }
}

const addressOf = (clip: string) => (clip.startsWith(asset) ? `/assets/${clip.slice(asset.length)}` : clip)

/** For whoever speaks: a narrator with the device's own player. */
export const newNarrator = (get: Get, options?: NarratorOptions) => new Narrator(get(newVoicePlayerProvider), options)
