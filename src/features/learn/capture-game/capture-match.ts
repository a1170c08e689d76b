import { makeAutoObservable, runInAction } from 'mobx'
import { inTime, pause } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { CaptureGame, placeOf, pointAt } from './capture-board.ts'
import type { CaptureNotice, CaptureResult, CaptureSave } from './capture-game-view.tsx'
import { captureLevels, chooseMove } from './capture-player.ts'

const level = captureLevels.at(-1)!
const thinking = { least: 500, spread: 400 }
/** So long, in milliseconds, the player waits for the word that the lesson is done. By then it lies on the device. */
const patience = 3000

/** One capture game after another, until the player leaves. The first one to end completes the lesson. */
export class CaptureMatch {
  readonly captureGoal = level.captureGoal
  playerColour: StoneColor = 'black'
  aiThinking = false
  resultShown = false
  save: CaptureSave = 'none'
  notice: CaptureNotice = 'none'
  private game = new CaptureGame(level.captureGoal)
  /** Counts the moves, since the game itself is changed by them. */
  private changes = 0
  private readonly games = new CurrentRun()
  private isCurrent = this.games.begin()

  constructor(
    private readonly complete: () => Promise<boolean>,
    private readonly random: () => number = Math.random,
  ) {
    makeAutoObservable<this, 'game'>(this, { game: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.games.cancel.bind(this.games)
  }

  restart(colour: StoneColor): void {
    if (this.save === 'saving') return
    this.isCurrent = this.games.begin()
    this.game = new CaptureGame(level.captureGoal)
    this.playerColour = colour
    this.aiThinking = false
    this.resultShown = false
    this.notice = 'none'
    this.changes++
    if (colour === 'white') void this.answer()
  }

  /** What stands on the board, and what has been taken. */
  get position() {
    void this.changes
    const { board, captures, lastMove, isOver, moveCount } = this.game
    const ai = this.playerColour === 'black' ? 'white' : 'black'
    return {
      stones: board.stones,
      lastMove: lastMove === undefined ? null : placeOf(lastMove),
      playerCaptures: captures[this.playerColour],
      aiCaptures: captures[ai],
      canMove: !isOver && !this.aiThinking && board.toMove === this.playerColour,
      isGoingOn: !isOver && moveCount > 0,
    }
  }

  get result(): CaptureResult | undefined {
    void this.changes
    const { isOver, winner, reachedGoal } = this.game
    if (!isOver) return undefined
    return { winner: winner && (winner === this.playerColour ? 'player' : 'ai'), reachedGoal }
  }

  play(column: number, row: number): void {
    if (!this.position.canMove) return
    const refusal = this.game.play(pointAt(column, row))
    if (refusal === 'ko' || refusal === 'noLiberty') this.notice = refusal
    if (refusal) return
    this.notice = 'none'
    this.afterMove()
    if (!this.game.isOver) void this.answer()
  }

  private async answer() {
    const { game, isCurrent, random } = this
    this.aiThinking = true
    await pause(thinking.least + random() * thinking.spread)
    const move = isCurrent() ? await chooseMove(game.board, level, random) : undefined
    if (!isCurrent()) return
    runInAction(() => {
      this.aiThinking = false
      if (move === undefined) return
      game.play(move)
      this.afterMove()
    })
  }

  private afterMove() {
    this.changes++
    if (!this.game.isOver) return
    this.resultShown = true
    void this.keepCompletion()
  }

  /** Whatever the result: who has played to the end knows the game. */
  async keepCompletion(): Promise<void> {
    if (this.save === 'saving' || this.save === 'saved') return
    this.save = 'saving'
    const isKept = (await inTime(patience, this.complete()).catch(() => false)) !== false
    runInAction(() => {
      this.save = isKept ? 'saved' : 'failed'
    })
  }

  showResult(shown: boolean): void {
    this.resultShown = shown
  }
}
