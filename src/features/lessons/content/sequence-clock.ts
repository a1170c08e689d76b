import { makeAutoObservable } from 'mobx'
import { clamp } from '#core/clamp.ts'
import type { LessonBoardSequence } from './lesson.ts'
import { isBeatDriven } from './narration-script.ts'

interface Playback {
  /** The answer is being shown. */
  readonly revealing?: boolean
  /** Without it the first board stays until somebody leads on. */
  readonly autoAdvance?: boolean
  /** The board to begin with. */
  readonly from?: number
}

/** Shows the boards of a sequence one after the other. Those that follow a voice wait for it. */
export class SequenceClock {
  /** -1 before anything was shown. */
  frame = -1
  revealing = false
  /** An answer was shown to its end. */
  finished = false
  /** Whoever speaks says when the next board comes. */
  followsVoice = false
  /** The first board on the way to the one that is spoken of, and that one. */
  private way: readonly [first: number, last: number] = [0, 0]
  private timer: ReturnType<typeof setInterval> | undefined
  /** When the last board comes. */
  private endsAt: number | undefined

  constructor() {
    makeAutoObservable<this, 'endsAt' | 'way'>(this, { endsAt: false, way: false }, { autoBind: true, deep: false })
  }

  /** Milliseconds until the last board. */
  get remaining(): number {
    return this.endsAt === undefined ? 0 : Math.max(0, this.endsAt - performance.now())
  }

  play(sequence: LessonBoardSequence | undefined, playback: Playback = {}): void {
    const { revealing = false, autoAdvance = true, from = 0 } = playback
    this.stop()
    if (!sequence || sequence.frames.length === 0) return
    const interval = clamp(sequence.intervalMs, 400, 10_000)
    const last = sequence.frames.length - 1
    const beatDriven = isBeatDriven(sequence)
    if (!beatDriven && last > from) this.endsAt = performance.now() + interval * (last - from)
    this.revealing = revealing
    this.finished = false
    this.frame = from
    this.followsVoice = beatDriven || !autoAdvance
    if (this.followsVoice) return
    if (last === from) this.finish()
    else this.timer = setInterval(() => this.tick(last), interval)
  }

  private tick(last: number) {
    if (this.frame < last) this.frame += 1
    else {
      this.stop()
      this.finish()
    }
  }

  show(frame: number): void {
    this.way = [frame, frame]
    this.frame = frame
  }

  /** Somebody begins to speak of a board. Those before it that nobody speaks of lead there, as `follow` tells. */
  lead(frame: number): void {
    const first = Math.min(this.frame + 1, frame)
    this.way = [first, frame]
    this.frame = first
  }

  /** So much has been said, from 0 to 1. */
  follow(spoken: number): void {
    const [first, last] = this.way
    const reached = Math.min(last, first + Math.floor(spoken * (last - first + 1)))
    if (reached > this.frame) this.frame = reached
  }

  /** All has been said of an answer. */
  finish(): void {
    this.finished = this.revealing
  }

  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
    this.endsAt = undefined
  }

  reset(): void {
    this.stop()
    this.frame = -1
    this.revealing = false
    this.finished = false
  }
}
