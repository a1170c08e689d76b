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

/** Plays short sounds that may overlap. What it cannot play it rejects. */
export interface Mixer {
  load(source: string): Promise<void>
  /** A `rate` of 1.03 plays a sound a little higher and faster than it was made. */
  play(source: string, rate?: number): Promise<void>
  close(): Promise<void>
}

/** What a browser takes for a touch; the beginning of one is not enough for it. */
const touches = ['touchend', 'click', 'keydown'] as const

/**
 * All who speak share one element: so nobody speaks over another, and an iPhone, where a page may only use what a touch
 * has woken, lets it sound at any time.
 */
class Loudspeaker {
  readonly element = new Audio()
  speaker: ElementVoicePlayer | undefined

  constructor() {
    this.element.addEventListener('timeupdate', () => this.speaker?.positions.emit(this.element.currentTime * 1000))
    this.element.addEventListener('ended', () => this.speaker?.completions.emit())
    // Nobody speaks to an empty room.
    document.addEventListener('visibilitychange', () => document.hidden && this.element.pause())
    // Every touch is tried: one that only scrolls wakes nothing.
    const wake = () => {
      if (!this.speaker) this.element.load()
    }
    for (const touch of touches) document.addEventListener(touch, wake, { capture: true, passive: true })
  }
}

class ElementVoicePlayer implements VoicePlayer {
  readonly positions = new Events<number>()
  readonly completions = new Events<void>()
  private readonly element: HTMLAudioElement
  private fileUrl: string | undefined
  private volume = 1

  constructor(private readonly loudspeaker: Loudspeaker) {
    this.element = loudspeaker.element
  }

  private get speaks() {
    return this.loudspeaker.speaker === this
  }

  get isPlaying() {
    return this.speaks && !this.element.paused && !this.element.ended
  }

  get duration() {
    const { duration } = this.element
    return this.speaks && Number.isFinite(duration) ? duration * 1000 : undefined
  }

  async play(source: string | Blob) {
    if (document.hidden) throw new Error('Nobody is there to listen')
    this.loudspeaker.speaker?.stop()
    this.loudspeaker.speaker = this
    this.setVolume(this.volume)
    if (typeof source !== 'string') this.fileUrl = URL.createObjectURL(source)
    this.element.src = typeof source === 'string' ? source : this.fileUrl!
    await this.element.play()
  }

  pause() {
    if (this.speaks) this.element.pause()
  }

  async resume() {
    if (this.speaks) await this.element.play()
  }

  stop() {
    if (!this.speaks) return
    this.loudspeaker.speaker = undefined
    this.element.pause()
    this.element.removeAttribute('src')
    this.element.load()
    if (this.fileUrl) URL.revokeObjectURL(this.fileUrl)
    this.fileUrl = undefined
  }

  setVolume(volume: number) {
    this.volume = volume
    if (!this.speaks) return
    this.element.volume = volume
    // iPhones take no volume from a page, but they can be silenced.
    this.element.muted = volume === 0
  }

  dispose() {
    this.stop()
  }
}

/** A sound that comes later belongs to nothing any more. */
const latest = 200

/** Unused for so long, the output rests: open, it keeps the device at work in silence, too. No sound lasts longer. */
const restsAfter = 10_000

/** So many times at once a sound is heard; struck again, the oldest stops. */
const voicesOfSound = 2

class ContextMixer implements Mixer {
  private context: AudioContext | undefined
  private readonly sounds = new Map<string, Promise<AudioBuffer>>()
  private readonly sounding = new Map<string, AudioBufferSourceNode[]>()
  private restTimer: ReturnType<typeof setTimeout> | undefined
  private rests = false

  constructor() {
    for (const touch of touches) document.addEventListener(touch, this.wake, { capture: true, passive: true })
  }

  /** Only in a touch may a page begin to sound, and again after a call: the first sound is due later, without one. */
  private readonly wake = () => {
    const context = this.output()
    if (context.state !== 'running') context.resume().catch(() => {})
  }

  async load(source: string) {
    await this.sound(source)
  }

  async play(source: string, rate = 1) {
    // Before the first touch a browser would keep the sounds back and play them all at once.
    if (navigator.userActivation?.hasBeenActive === false) return
    const due = performance.now()
    const context = this.output()
    // After a rest it sounds at once, before a busy page hears of it; after a call nobody knows when.
    if (this.rests) context.resume().catch(() => {})
    else if (context.state !== 'running') await context.resume()
    this.rests = false
    const buffer = await this.sound(source)
    if (performance.now() - due > latest) return
    const voice = new AudioBufferSourceNode(context, { buffer, playbackRate: rate })
    voice.connect(context.destination)
    this.makeRoomFor(source, voice)
    voice.start()
  }

  async close() {
    for (const touch of touches) document.removeEventListener(touch, this.wake, { capture: true })
    clearTimeout(this.restTimer)
    await this.context?.close()
  }

  private makeRoomFor(source: string, voice: AudioBufferSourceNode) {
    const voices = this.sounding.get(source) ?? []
    this.sounding.set(source, voices)
    if (voices.length === voicesOfSound) voices.shift()!.stop()
    voices.push(voice)
    voice.onended = () => {
      const place = voices.indexOf(voice)
      if (place >= 0) voices.splice(place, 1)
    }
  }

  private output(): AudioContext {
    this.context ??= new AudioContext()
    const { context } = this
    clearTimeout(this.restTimer)
    this.restTimer = setTimeout(() => {
      // During a call it is silent already, and would keep back what is played until that ends.
      this.rests ||= context.state === 'running'
      context.suspend().catch(() => {})
    }, restsAfter)
    return context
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
    if (!response.ok) throw new Error(`${source} answered with status ${response.status}`)
    return this.output().decodeAudioData(await response.arrayBuffer())
  }
}

/** Whoever speaks owns a player and disposes of it. */
export const newVoicePlayerProvider = provider<() => VoicePlayer>(() => {
  const loudspeaker = new Loudspeaker()
  return () => new ElementVoicePlayer(loudspeaker)
})

export const newMixerProvider = provider<() => Mixer>(() => () => new ContextMixer())
