import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { pause } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import { boardGroups } from '#core/go/board-groups.ts'
import { BoardPosition, type GoMoveRejectionReason } from '#core/go/board-position.ts'
import { type BoardPoint, lastStoneMove, type Move, type StoneColor, samePoint } from '#core/go/stone.ts'
import { estimateTerritory } from '#core/go/territory.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { SayableError } from '#core/net/explain.ts'
import { type Haptics, hapticsProvider } from '#core/platform/haptics.ts'
import { Task } from '#core/task.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { MovePlacement } from '#ui/board/move-placement.ts'
import { RoomService, type TurnCommand } from '../room-service.ts'
import { type GameMove, type GameSession, isOver } from '../session/game-session.ts'
import { buildOptimisticView, buildPassedView, isTurnOf, preflightMove } from '../session/own-move.ts'
import type { RoomEvent } from '../session/room-event.ts'
import { type MatchMoveNumberMode, moveNumbers, PositionCache } from '../session/shown-position.ts'
import { roomTexts } from '../texts.ts'
import { roomLineProvider } from '../transport.ts'
import { RoomCounting } from './counting.ts'
import { closedRequestsProvider, RoomNegotiation } from './negotiation.ts'
import { explainRoomFailure, isOutOfDate, isOverAlready, isUnanswered, isUndecided, losesSeat } from './refusals.ts'
import { RoomLink, type RoomSurroundings, roomSurroundings } from './room-link.ts'

/** A move that shows on the board before the server has answered. */
interface PendingMove {
  readonly turnSequence: number
  readonly view: GameSession
  /** The answer is late: the player learns that the move may not have arrived, and what that costs. */
  readonly isLate: boolean
}

type RoomCommand = 'move' | 'pass' | 'deadStone' | 'confirmScore' | 'continuePlay' | 'ready'

/** Before a move goes out again. */
const repeatPauses = [150, 350, 1000]
const longestRepeatPause = 2000
/** Usually the answer is there in a tenth of a second. */
const lateAfter = 2500

const noStones: readonly BoardPoint[] = []

const isIn = (points: readonly BoardPoint[], point: BoardPoint) => points.some((other) => samePoint(other, point))

const isSameMove = (one: GameMove | undefined, other: GameMove | undefined) =>
  one?.number === other?.number && one?.point?.column === other?.point?.column && one?.point?.row === other?.point?.row

/** One online game as its player sees it, and all that the player can do there. */
export class RoomController {
  readonly link: RoomLink
  readonly placement: MovePlacement
  readonly negotiation: RoomNegotiation
  readonly counting: RoomCounting
  /** One at a time: whoever has just moved can't pass as well. */
  readonly commands = new Task<RoomCommand>()
  readonly resigning = new Task()

  moveNumberMode: MatchMoveNumberMode = 'lastRed'
  showTerritory = false
  /** So many moves are shown; undefined follows the game. */
  reviewCursor: number | undefined

  private pending: PendingMove | undefined
  /** What the player took back before it was known to have arrived. */
  private takenBack: GameMove | undefined
  private sending: AbortController | undefined
  private markedGroup = noStones
  /** What counted as dead when the player last had a say in it. */
  private knownDead: readonly BoardPoint[] | undefined
  private turnStartedAt: number | undefined
  private readonly history = new PositionCache()

  constructor(
    private readonly room: RoomService,
    userId: string,
    haptics: Haptics,
    around: RoomSurroundings,
    closedRequests: Set<string>,
  ) {
    this.link = new RoomLink(room, userId, around)
    this.placement = new MovePlacement((column, row) => void this.playAtPoint({ column, row }), haptics, 'confirm')
    this.negotiation = new RoomNegotiation(room, this.link, closedRequests)
    this.counting = new RoomCounting(room, this.link)
    makeAutoObservable<this, 'history'>(this, { history: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    const stops = [
      this.negotiation.start(),
      this.counting.start(),
      reaction(() => (this.isMyTurn ? this.session?.turnSequence : undefined), this.beginTurn, {
        fireImmediately: true,
      }),
      reaction(
        () => this.session?.moves.length ?? 0,
        (count, before) => count < before && this.followGame(),
      ),
      reaction(
        // A busy server may find them late.
        () => JSON.stringify(this.link.session?.score?.proposedDeadStones),
        () => {
          // The opponent may have marked stones before this page was opened.
          this.knownDead = this.link.session?.score?.proposedDeadStones
        },
        { fireImmediately: true },
      ),
      this.link.start(),
    ]
    return () => {
      for (const stop of stops) stop()
      this.sending?.abort()
      this.commands.leave()
      this.resigning.leave()
    }
  }

  /** The game as the player sees it: with the own move in it as soon as it is made. */
  get session(): GameSession | undefined {
    const { pending, link } = this
    const { session } = link
    if (!session || session.turnSequence !== pending?.turnSequence || isOver(session)) return session
    const { stones, moves, captured, koPoint, positionEstimate, toPlay, clock } = pending.view
    // A pass shows nothing before it has arrived, unless that takes long.
    if (!moves.at(-1)?.point && !pending.isLate) return session
    const played = { ...session, stones, moves, captured, koPoint, positionEstimate }
    // Until the move has arrived, it is the player's own time that runs.
    return pending.isLate ? played : { ...played, toPlay, clock }
  }

  /** What the player did for this turn is still on its way, longer than usual. */
  get isUnsent(): boolean {
    return this.pending?.isLate === true && this.session !== this.link.session
  }

  /** The stone that lies on the board and has not arrived yet. */
  get unsentStone(): BoardPoint | undefined {
    return this.isUnsent ? this.pending?.view.moves.at(-1)?.point : undefined
  }

  takeBackUnsent() {
    this.takenBack = this.pending?.view.moves.at(-1)
    this.sending?.abort()
  }

  /** The room's news are still to show whether the move that was taken back had arrived. */
  private get mayReturn(): boolean {
    const { takenBack } = this
    return takenBack !== undefined && !this.link.session?.moves[takenBack.number - 1]
  }

  /** The move had arrived, and lies there again. */
  private get hasReturned(): boolean {
    const { takenBack } = this
    return takenBack !== undefined && isSameMove(takenBack, this.link.session?.moves[takenBack.number - 1])
  }

  get myColor(): StoneColor | undefined {
    return this.link.mySeat?.color
  }

  get isFinished(): boolean {
    return this.session !== undefined && isOver(this.session)
  }

  get isMyTurn(): boolean {
    const { session, link } = this
    return session !== undefined && !this.isUnsent && !link.isInStartHandshake && isTurnOf(session, this.myColor)
  }

  get canPlaceNow(): boolean {
    return this.isMyTurn && this.link.canAct && !this.commands.isRunning && this.reviewCursor === undefined
  }

  /** Why the player can't play there, as far as this device can tell. */
  refusalAt(column: number, row: number): GoMoveRejectionReason | undefined {
    const { session, myColor } = this
    return session && myColor && preflightMove(session, { column, row }, myColor)
  }

  /** The last refusal or failure, until the player does something else. */
  get failure(): Sayable | undefined {
    const failed = [this.commands, this.resigning, this.negotiation.asking].find((task) => task.error !== undefined)
    return failed ? explainRoomFailure(failed.error) : this.hasReturned ? roomTexts.hadArrived : undefined
  }

  // Playing

  playAtPoint(point: BoardPoint) {
    const { session, myColor } = this
    if (!session || !this.canPlaceNow || this.refusalAt(point.column, point.row)) return
    return this.takeTurn('move', 'moveFailed', buildOptimisticView(session, point, myColor), (turn, signal) =>
      this.room.playMove(point, session.boardSize, turn, signal),
    )
  }

  pass() {
    const { session, myColor } = this
    if (!session || !this.canPlaceNow) return
    this.placement.cancelPending()
    return this.takeTurn('pass', 'passFailed', buildPassedView(session, myColor), (turn, signal) =>
      this.room.passTurn(turn, signal),
    )
  }

  /** Shows the move at once; a refusal takes it back, and so can the player while it is not known to have arrived. */
  private takeTurn(
    name: 'move' | 'pass',
    otherwise: Sayable,
    view: GameSession | undefined,
    send: (turn: TurnCommand, signal: AbortSignal) => Promise<RoomEvent>,
  ) {
    const { link } = this
    const { turnSequence = 0 } = link.session ?? {}
    const turn = this.turnCommand()
    const end = new AbortController()
    this.sending = end
    this.pending = view && { turnSequence, view, isLate: false }
    if (this.hasReturned || isSameMove(this.takenBack, view?.moves.at(-1))) this.takenBack = undefined
    return this.run(name, otherwise, async () => {
      const late = setTimeout(this.tellLate, lateAfter)
      try {
        await this.deliver(turnSequence, () => send(turn, end.signal), end.signal)
      } finally {
        clearTimeout(late)
      }
      if (end.signal.aborted) this.forgetPending()
      end.abort()
      // Without a state in its answer the move stands until the room's own news come.
      if (link.session?.turnSequence === turnSequence) link.catchUp()
    })
  }

  private tellLate() {
    if (this.pending) this.pending = { ...this.pending, isLate: true }
  }

  private forgetPending() {
    this.pending = undefined
  }

  /** Needs neither the turn nor an answer to what else is on its way. */
  resign() {
    const { session } = this.link
    if (!session || isOver(session) || !this.link.canAct) return
    this.placement.cancelPending()
    return this.resigning.run(async () => {
      try {
        this.link.take(await this.room.resignGame(this.gameCommand(session)))
      } catch (error) {
        this.recover(error)
        if (!this.isFinished) throw new SayableError(explainRoomFailure(error, 'resignFailed'))
      }
    })
  }

  setReady(ready: boolean) {
    return this.run('ready', undefined, () => this.link.setReady(ready))
  }

  private turnCommand(): TurnCommand {
    const { turnSequence = 0, moves = [] } = this.link.session ?? {}
    return {
      expectedMoveNo: moves.at(-1)?.number ?? 0,
      expectedTurnSequence: turnSequence,
      clientCommandId: newIdempotencyKey(),
      ...(this.turnStartedAt !== undefined && { clientThinkMs: Math.trunc(performance.now() - this.turnStartedAt) }),
    }
  }

  private gameCommand({ gameVersion }: GameSession) {
    return { expectedGameVersion: gameVersion, clientCommandId: newIdempotencyKey() }
  }

  private beginTurn(turnSequence: number | undefined) {
    this.turnStartedAt = turnSequence === undefined ? undefined : performance.now()
    if (turnSequence === undefined) this.placement.cancelPending()
  }

  private run(name: RoomCommand, otherwise: Sayable | undefined, work: () => Promise<unknown>) {
    return this.commands.run(async () => {
      const before = this.link.session?.gameVersion
      try {
        await work()
      } catch (error) {
        this.recover(error)
        this.forgetPending()
        if (isOverAlready(error) || (this.mayReturn && isOutOfDate(error))) return
        // No answer came, but the game has moved on: it was heard.
        if (isUnanswered(error) && this.link.session?.gameVersion !== before) return
        throw new SayableError(explainRoomFailure(error, otherwise))
      }
    }, name)
  }

  private recover(error: unknown) {
    if (losesSeat(error)) this.link.loseSeat(error)
    else if (isUnanswered(error) || isOutOfDate(error) || isUndecided(error)) this.link.catchUp()
  }

  /**
   * Sends until the server has answered, or the room's news show that the game has gone on: through gaps of any length,
   * unless the player takes the move back. It acts once for its id.
   */
  private async deliver(turnSequence: number, send: () => Promise<RoomEvent>, end: AbortSignal) {
    const { link } = this
    const isDone = () => end.aborted || link.session?.turnSequence !== turnSequence || isOver(link.session)
    const stops: (() => void)[] = []
    const done = new Promise<void>((resolve) => {
      stops.push(reaction(isDone, () => resolve()))
      end.addEventListener('abort', () => resolve())
    })
    // On a new line the old answer may never come.
    const again = () => new Promise<void>((resolve) => void stops.push(link.returns.listen(resolve)))
    try {
      for (let attempt = 0; !isDone(); attempt++) {
        try {
          const answer = await Promise.race([send(), done, again()])
          if (answer) return link.takeResult(answer)
        } catch (error) {
          if (isDone()) return
          if (!(isUnanswered(error) || isUndecided(error))) throw error
          await Promise.race([pause(repeatPauses[attempt] ?? longestRepeatPause), done, again()])
        }
      }
    } finally {
      for (const stop of stops) stop()
    }
  }

  // Counting the end

  get canMarkDeadStones(): boolean {
    const { session, link, commands } = this
    return session?.status === 'scoring' && link.canAct && !commands.isRunning && session.rules !== 'trompTaylor'
  }

  /** The opponent has changed what counts as dead, and the player has not agreed to it. */
  get haveMarksChanged(): boolean {
    const { knownDead, markedGroup } = this
    const dead = this.link.session?.score?.deadStones
    if (!dead || !knownDead) return false
    const differs = (one: readonly BoardPoint[], other: readonly BoardPoint[]) =>
      one.some((stone) => !isIn(other, stone) && !isIn(markedGroup, stone))
    return differs(dead, knownDead) || differs(knownDead, dead)
  }

  /** The player has seen to these stones, or to all. */
  private knowMarks(group?: readonly BoardPoint[]) {
    const dead = this.link.session?.score?.deadStones
    this.knownDead =
      group && dead && this.knownDead
        ? [...this.knownDead.filter((stone) => !isIn(group, stone)), ...dead.filter((stone) => isIn(group, stone))]
        : dead
  }

  /** The server marks the whole group; so it shows at once. */
  toggleDeadStone(column: number, row: number) {
    const { session } = this.link
    if (!session || !this.canMarkDeadStones) return
    const position = new BoardPosition(session.boardSize, { stones: session.stones })
    const group = boardGroups(position).find(({ stones }) => stones.some((stone) => samePoint(stone, { column, row })))
    if (!group) return
    this.markedGroup = group.stones
    return this.run('deadStone', undefined, async () => {
      try {
        const point = { column, row }
        this.link.take(await this.room.toggleDeadStone(point, session.boardSize, this.gameCommand(session)))
        this.knowMarks(group.stones)
      } finally {
        runInAction(() => {
          this.markedGroup = noStones
        })
      }
    })
  }

  /** Agrees to the count that the player has read: the server refuses one that has changed since. */
  confirmScore(read = this.link.session) {
    return this.settleScore('confirmScore', read)
  }

  continuePlay() {
    return this.settleScore('continuePlay')
  }

  private settleScore(command: 'confirmScore' | 'continuePlay', session = this.link.session) {
    if (session?.status !== 'scoring' || !this.link.canAct) return
    return this.run(command, undefined, async () => {
      this.link.take(await this.room[command](this.gameCommand(session)))
      this.knowMarks()
    })
  }

  get hasConfirmedScore(): boolean {
    return this.session?.score?.confirmed[this.myColor ?? 'black'] === true
  }

  /** As both players have marked them, else as the last count has found them. */
  get deadStones(): readonly BoardPoint[] {
    const agreed = this.session?.score?.deadStones ?? this.counting.count?.deadStones ?? noStones
    const { markedGroup } = this
    if (markedGroup.length === 0) return agreed
    const wasDead = markedGroup.some((stone) => isIn(agreed, stone))
    const others = agreed.filter((point) => !isIn(markedGroup, point))
    return wasDead ? others : [...others, ...markedGroup]
  }

  get territory(): readonly Move[] {
    const { session, showTerritory, deadStones } = this
    const isCounted = session?.status === 'scoring' || session?.score || this.counting.count?.deadStones.length
    if (!session || !(showTerritory || isCounted)) return []
    return estimateTerritory(session.boardSize, this.shownStones, { dead: deadStones, withInfluence: showTerritory })
  }

  toggleTerritory() {
    this.showTerritory = !this.showTerritory
  }

  // Looking back

  get shownStones(): readonly Move[] {
    const { session, reviewCursor } = this
    if (!session) return []
    return reviewCursor === undefined ? session.stones : this.history.stonesAfter(reviewCursor, session)
  }

  get lastStone(): BoardPoint | undefined {
    const { session, reviewCursor } = this
    return session && lastStoneMove(session.moves.slice(0, reviewCursor))?.point
  }

  get moveNumbers(): ReadonlyMap<string, number> {
    const { session, reviewCursor, moveNumberMode } = this
    return moveNumbers(session?.moves.slice(0, reviewCursor) ?? [], moveNumberMode)
  }

  setMoveNumberMode(mode: MatchMoveNumberMode) {
    this.moveNumberMode = mode
  }

  toggleMoveNumbers() {
    this.moveNumberMode = this.moveNumberMode === 'all' ? 'lastRed' : 'all'
  }

  /** Who steps on to the last move is in the game again. */
  setReviewCursor(cursor: number | undefined) {
    const count = this.session?.moves.length ?? 0
    this.placement.cancelPending()
    this.reviewCursor = cursor !== undefined && cursor < count ? cursor : undefined
  }

  stepForward() {
    this.setReviewCursor((this.reviewCursor ?? 0) + 1)
  }

  followGame() {
    this.setReviewCursor(undefined)
  }
}

/** The controller of a room, for as long as its page stands: who leaves the room leaves the seat. */
export function newRoomController(get: Get, roomId: string, opensItself?: boolean): RoomController {
  return new RoomController(
    new RoomService(roomId, get(roomLineProvider)(roomId)),
    get(sessionControllerProvider).viewer?.id ?? '',
    get(hapticsProvider),
    roomSurroundings(get, opensItself),
    get(closedRequestsProvider),
  )
}
