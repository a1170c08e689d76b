import { reaction } from 'mobx'
import type { StoneColor } from '#core/go/stone.ts'
import type { Haptic, Haptics } from '#core/platform/haptics.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import { type SoundEffect, type SoundEffectsController, stoneCue } from '#core/platform/sound-effects.ts'
import type { RoomController } from '../controller/room.ts'
import { shownTime } from '../session/clock.ts'
import { type GameSession, isOver } from '../session/game-session.ts'

/** The last ten seconds of a clock; the opponent's are felt only at the end. */
export function countdownCue(seconds: number, isOwn: boolean): readonly [SoundEffect, Haptic | undefined] {
  const sound = ([undefined, 'countdown1', 'countdown2', 'countdown3'] as const)[seconds] ?? 'countdownBeep'
  if (!isOwn) return [sound, seconds <= 3 ? 'selection' : undefined]
  return [sound, seconds <= 1 ? 'heavy' : seconds <= 3 ? 'medium' : seconds <= 5 ? 'light' : 'selection']
}

/** After so long nobody needs to hear any more that the game has begun. */
const freshMs = 5000

/** The seconds until the first move, 0 for a game that has just begun. */
function startCue({ phase, startsAt }: GameSession['start'], now: number): number | undefined {
  const left = startsAt ? startsAt.getTime() - now : Number.NEGATIVE_INFINITY
  if (phase === 'countdown' && left > 0) return Math.ceil(left / 1000)
  return phase === 'started' && left > -freshMs ? 0 : undefined
}

/** Lets the player hear and feel the game while the app is in sight. */
export class RoomCues {
  private lastCue = ''
  private lastStart: number | undefined

  constructor(
    private readonly room: RoomController,
    private readonly sounds: Pick<SoundEffectsController, 'play'>,
    private readonly haptics: Haptics,
    private readonly lifecycle: Pick<Lifecycle, 'state'>,
  ) {}

  start(): () => void {
    const stop = reaction(
      () => {
        const { session } = this.room
        const move = session?.moves.at(-1)
        return {
          isKnown: session !== undefined,
          move: move && `${move.number} ${move.point?.column} ${move.point?.row}`,
        }
      },
      // The moves that stand already when the room opens are silent, and so is a move taken back.
      ({ move }, before) => before.isKnown && move !== before.move && this.playMove(before.move),
      { equals: (a, b) => a.isKnown === b.isKnown && a.move === b.move },
    )
    const timer = setInterval(() => {
      if (this.lifecycle.state !== 'resumed') return
      this.countStart()
      this.countDown()
    }, 100)
    return () => {
      stop()
      clearInterval(timer)
    }
  }

  private playMove(before: string | undefined) {
    const move = this.room.session?.moves.at(-1)
    const isNew = move && move.number > Number(before?.split(' ')[0] ?? 0)
    if (!isNew || !move.point || this.lifecycle.state !== 'resumed') return
    const [sound, haptic] = stoneCue(move.captured.length)
    void this.sounds.play(sound)
    this.haptics.play(haptic)
  }

  private countStart() {
    const { session, link } = this.room
    const cue = session && startCue(session.start, link.serverNow())
    if (cue === this.lastStart) return
    this.lastStart = cue
    if (cue === 0) this.haptics.play('medium')
    if (cue !== undefined) void this.sounds.play(cue === 0 ? 'gameStart' : 'countdownBeep')
  }

  private countDown() {
    const { session, myColor } = this.room
    const running: StoneColor | undefined = session && !isOver(session) ? session.clock?.running : undefined
    const left = running && session ? (shownTime(session, running)?.ms ?? 0) : 0
    const seconds = left > 10_000 ? 0 : Math.ceil(left / 1000)
    const cue = seconds > 0 ? `${running} ${seconds}` : ''
    if (cue === this.lastCue) return
    this.lastCue = cue
    if (!cue) return
    const [sound, haptic] = countdownCue(seconds, running === myColor)
    void this.sounds.play(sound)
    if (haptic) this.haptics.play(haptic)
  }
}
