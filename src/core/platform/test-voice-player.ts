import { Events } from '../events.ts'
import type { VoicePlayer } from './sounds.ts'

/** A player whose recordings begin, end and fail when a test says so. */
export class TestVoicePlayer implements VoicePlayer {
  readonly positions = new Events<number>()
  readonly completions = new Events<void>()
  duration: number | undefined
  isPlaying = false
  volume = 1
  source: string | Blob | undefined
  private refuse: ((error: Error) => void) | undefined

  play(source: string | Blob): Promise<void> {
    this.refuse?.(new Error('replaced'))
    this.source = source
    return new Promise((_, reject) => {
      this.refuse = reject
    })
  }

  begin(position = 40) {
    this.isPlaying = true
    this.positions.emit(position)
  }

  end() {
    this.isPlaying = false
    this.completions.emit()
  }

  async fail() {
    this.refuse?.(new Error('cannot be played'))
    await Promise.resolve()
    await Promise.resolve()
  }

  pause() {
    this.isPlaying = false
  }

  async resume() {
    this.isPlaying = true
  }

  stop() {
    this.isPlaying = false
    this.source = undefined
  }

  setVolume(volume: number) {
    this.volume = volume
  }

  dispose() {}
}
