import { CurrentRun } from '#core/current-run.ts'
import type { VoicePlayer } from '#core/platform/sounds.ts'

export interface Playback {
  /** It is heard; told again when it goes on after a pause. */
  onStarted(): void
  onCompleted(): void
  onFailed(): void
}

const asset = 'asset:'

/** Plays a coach's recordings, one at a time. One that was replaced while it loaded tells nobody anything. */
export class CoachSpeechAudioPlayer {
  private readonly runs = new CurrentRun()
  private player: VoicePlayer | undefined
  private playback: Playback | undefined
  private isHeard = false

  constructor(private readonly newPlayer: () => VoicePlayer) {}

  async play(source: string, playback: Playback): Promise<void> {
    const isCurrent = this.runs.begin()
    this.playback = playback
    this.isHeard = false
    this.player ??= this.openPlayer()
    try {
      await this.player.play(source.startsWith(asset) ? `/assets/${source.slice(asset.length)}` : source)
    } catch {
      if (isCurrent()) playback.onFailed()
    }
  }

  pause(): void {
    this.isHeard = false
    this.player?.pause()
  }

  /** A device may refuse; then the line stands there as text. */
  async resume(): Promise<void> {
    const { playback } = this
    await this.player?.resume().catch(() => playback?.onFailed())
  }

  stop(): void {
    if (!this.playback) return
    this.runs.cancel()
    this.playback = undefined
    this.player?.stop()
  }

  private openPlayer(): VoicePlayer {
    const player = this.newPlayer()
    player.positions.listen((milliseconds) => {
      if (this.isHeard || milliseconds <= 0 || !player.isPlaying) return
      this.isHeard = true
      this.playback?.onStarted()
    })
    player.completions.listen(() => this.playback?.onCompleted())
    return player
  }
}
