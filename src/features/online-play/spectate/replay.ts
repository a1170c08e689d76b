import { makeAutoObservable } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import { positionsOf } from '#core/go/game-position.ts'
import type { FeaturedGame, FeaturedMove } from './featured-service.ts'

const speeds = [1, 2, 4, 8] as const
export type ReplaySpeed = (typeof speeds)[number]

/** Nobody wants to wait as long as the player did. */
const longestWait = 10_000
/** Where nobody has noted how long a move took. */
const usualWait = 1500

/** A finished game that plays itself, or is looked through move by move. */
export class Replay {
  /** So many moves are shown. */
  cursor = 0
  autoplay = false
  speed: ReplaySpeed = 1
  private readonly positions
  private readonly alarm = new Alarm()

  constructor(readonly game: FeaturedGame) {
    this.positions = positionsOf(game.record)
    makeAutoObservable<this, 'positions' | 'alarm'>(
      this,
      { game: false, positions: false, alarm: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    return () => this.alarm.clear()
  }

  /** A move that the rules refuse ends the game. */
  get last(): number {
    return this.positions.length - 1
  }

  get position() {
    const { stones, move } = this.positions[this.cursor]!
    return { stones, lastMove: move?.point }
  }

  /** What is known of the move that is shown. */
  get move(): (FeaturedMove & { readonly isPass: boolean }) | undefined {
    const move = this.game.moves[this.cursor - 1]
    return move && { ...move, isPass: !this.positions[this.cursor]?.move?.point }
  }

  get clocks() {
    return this.game.moves.slice(0, this.cursor).findLast(({ clocks }) => clocks)?.clocks
  }

  /** The next move took long, and is waited for. */
  get longThinkMs(): number | undefined {
    const wait = this.autoplay ? (this.game.moves[this.cursor]?.thinkMs ?? 0) : 0
    return wait > longestWait ? wait : undefined
  }

  go(cursor: number) {
    this.cursor = clamp(cursor, 0, this.last)
    if (this.cursor === this.last) this.autoplay = false
    this.waitForNext()
  }

  toggleAutoplay() {
    this.autoplay = !this.autoplay && this.last > 0
    if (this.autoplay && this.cursor === this.last) this.cursor = 0
    this.waitForNext()
  }

  changeSpeed() {
    this.speed = speeds[(speeds.indexOf(this.speed) + 1) % speeds.length]!
    this.waitForNext()
  }

  private waitForNext() {
    this.alarm.clear()
    if (!this.autoplay) return
    const wait = Math.min(this.game.moves[this.cursor]?.thinkMs || usualWait, longestWait)
    this.alarm.set(Math.round(wait / this.speed), () => this.go(this.cursor + 1))
  }
}
