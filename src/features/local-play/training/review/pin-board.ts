import { makeAutoObservable, runInAction } from 'mobx'
import { bestPointOf, isMistake, type JudgedMove } from '#core/engine/judged-move.ts'
import type { KeyMoveDetail } from '#core/engine/key-move.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { komiOf } from '../data/config.ts'
import { mistakeItemKey } from '../data/mistake-book.ts'
import { addTrainingPin, mostPins, normalisePinNote, type PinnedMistake } from '../data/pins.ts'
import type { TrainingReviewInput } from '../data/training-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'

/** A mistake as it is pinned. */
export function buildTrainingPin(
  { config, moves }: TrainingReviewInput,
  before: BoardPosition,
  move: JudgedMove,
  detail: KeyMoveDetail | undefined,
): PinnedMistake | undefined {
  const { moveNumber, color, point: actual } = move
  if (!actual) return undefined
  const { boardSize: size, handicap } = config
  const earlier = moves.slice(0, moveNumber - 1).map(({ point }) => point)
  return {
    key: mistakeItemKey({ size, handicap, komi: komiOf(config), color, moves: earlier }),
    size,
    number: moveNumber,
    color,
    stones: before.listPlacedStones(),
    actual,
    best: bestPointOf(move),
    isOnlyMove: detail?.kind === 'onlyMove',
    note: '',
    createdMs: Date.now(),
  }
}

/** Up to three mistakes that the player keeps in mind, each with a note. */
export class PinBoard {
  /** Missing until they have been read: nothing can be pinned before. */
  pins: readonly PinnedMistake[] | undefined
  /** It waits for the player to say which one it may replace. */
  waiting: PinnedMistake | undefined
  /** The pin whose note is being written. */
  edited: PinnedMistake | undefined

  constructor(private readonly store: Pick<TrainingStore, 'readPins' | 'changePins'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.load()
    return () => {}
  }

  /** Only the player's own mistakes are worth a pin. */
  canPin(move: JudgedMove, human: StoneColor): boolean {
    return this.pins !== undefined && move.color === human && move.point !== undefined && isMistake(move)
  }

  find(key: string): PinnedMistake | undefined {
    return this.pins?.find((pin) => pin.key === key)
  }

  toggle(pin: PinnedMistake) {
    if (!this.pins) return
    if (this.find(pin.key)) void this.keep((pins) => pins.filter(({ key }) => key !== pin.key))
    else if (this.pins.length >= mostPins) this.waiting = pin
    else void this.add(pin)
  }

  /** Without a key the pins stay as they are. */
  replace(key?: string) {
    const { waiting } = this
    this.waiting = undefined
    if (waiting && key !== undefined) void this.add(waiting, key)
  }

  edit(pin: PinnedMistake | undefined) {
    this.edited = pin
  }

  setNote(text: string) {
    const { edited } = this
    this.edited = undefined
    if (!edited) return
    const note = normalisePinNote(text)
    void this.keep((pins) => pins.map((pin) => (pin.key === edited.key ? { ...pin, note } : pin)))
  }

  private async add(pin: PinnedMistake, replaced?: string) {
    if (!(await this.keep((pins) => addTrainingPin(pins, pin, replaced)))) return
    runInAction(() => {
      this.edited = this.find(pin.key)
      // Another window has taken the last place.
      if (!this.edited) this.waiting = pin
    })
  }

  /** Answers whether it is on the disk, where other windows may have pinned something too. */
  private async keep(change: (pins: readonly PinnedMistake[]) => readonly PinnedMistake[]): Promise<boolean> {
    try {
      const pins = await this.store.changePins(change)
      runInAction(() => {
        this.pins = pins
      })
      return true
    } catch (error) {
      logFailure('Training.pins')(error)
      return false
    }
  }

  private async load() {
    try {
      const pins = await this.store.readPins()
      runInAction(() => {
        this.pins = pins
      })
    } catch (error) {
      logFailure('TrainingStore.read pins')(error)
    }
  }
}
