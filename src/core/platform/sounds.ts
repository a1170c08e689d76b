import { provider } from '../container.ts'
import { Events } from '../events.ts'

/** Plays one recording at a time, such as a spoken line. */
export interface VoicePlayer {
  readonly isPlaying: boolean
  /** Milliseconds; undefined until the recording tells. */
  readonly duration: number | undefined
  /** Milliseconds from the start, several times a second while playing. */
  readonly positions: Events<number>
  /** The recording has been played to its end. */
  readonly completions: Events<void>
  /** Starts an asset, a URL or a file from its beginning; rejects when it cannot be played. */
  play(source: string | Blob): Promise<void>
  pause(): void
  resume(): Promise<void>
  stop(): void
  /** From 0 to 1. */
  setVolume(volume: number): void
  dispose(): void
}

/** Plays short sounds that may overlap. */
export interface Effects {
  /** Gets sounds ready, so that they start without delay. */
  load(sources: readonly string[]): Promise<void>
  /** Silent when the sound cannot be played. */
  play(source: string, volume?: number): Promise<void>
}

class ElementVoicePlayer implements VoicePlayer {
  readonly positions = new Events<number>()
  readonly completions = new Events<void>()
  private readonly element = new Audio()
  private fileUrl: string | undefined

  constructor() {
    this.element.addEventListener('timeupdate', () => this.positions.emit(this.element.currentTime * 1000))
    this.element.addEventListener('ended', () => this.completions.emit())
  }

  get isPlaying() {
    return !this.element.paused && !this.element.ended
  }

  get duration() {
    const { duration } = this.element
    return Number.isFinite(duration) ? duration * 1000 : undefined
  }

  async play(source: string | Blob) {
    this.stop()
    if (typeof source !== 'string') this.fileUrl = URL.createObjectURL(source)
    this.element.src = typeof source === 'string' ? source : this.fileUrl!
    await this.element.play()
  }

  pause() {
    this.element.pause()
  }

  async resume() {
    await this.element.play()
  }

  stop() {
    this.element.pause()
    this.element.removeAttribute('src')
    this.element.load()
    if (this.fileUrl) URL.revokeObjectURL(this.fileUrl)
    this.fileUrl = undefined
  }

  setVolume(volume: number) {
    this.element.volume = volume
    // iPhones take no volume from a page, but they can be silenced.
    this.element.muted = volume === 0
  }

  dispose() {
    this.stop()
  }
}

class MixedEffects implements Effects {
  private context: AudioContext | undefined
  private readonly sounds = new Map<string, Promise<AudioBuffer>>()

  async load(sources: readonly string[]) {
    await Promise.allSettled(sources.map((source) => this.sound(source)))
  }

  async play(source: string, volume = 1) {
    // Before the first touch a browser would keep the sounds back and play them all at once.
    if (navigator.userActivation?.hasBeenActive === false) return
    try {
      const context = this.mixer()
      if (context.state !== 'running') await context.resume()
      const player = new AudioBufferSourceNode(context, { buffer: await this.sound(source) })
      player.connect(new GainNode(context, { gain: volume })).connect(context.destination)
      player.start()
    } catch (error) {
      console.warn(`The sound ${source} cannot be played: ${error}`)
    }
  }

  private mixer(): AudioContext {
    this.context ??= new AudioContext()
    return this.context
  }

  private sound(source: string): Promise<AudioBuffer> {
    const known = this.sounds.get(source)
    if (known) return known
    const loading = this.fetchSound(source)
    this.sounds.set(source, loading)
    loading.catch(() => this.sounds.delete(source))
    return loading
  }

  private async fetchSound(source: string): Promise<AudioBuffer> {
    const response = await fetch(source)
    if (!response.ok) throw new Error(`status ${response.status}`)
    return this.mixer().decodeAudioData(await response.arrayBuffer())
  }
}

/** Whoever speaks owns a player and disposes of it. */
export const newVoicePlayerProvider = provider<() => VoicePlayer>(() => () => new ElementVoicePlayer())

export const effectsProvider = provider<Effects>(() => new MixedEffects())
