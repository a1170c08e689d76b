import { makeAutoObservable, reaction } from 'mobx'
import { pause } from '#core/alarm.ts'
import { type Get, provider } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { randomBytes } from '#core/ids.ts'
import type { JsonMap } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { GraphqlWsStatus } from '#core/net/realtime.ts'
import { type Connectivity, connectivityProvider } from '#core/platform/connectivity.ts'
import { type Lifecycle, type LifecycleState, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { singleFlight } from '#core/single-flight.ts'
import type { RoomHeartbeatResult, RoomResumeResult, RoomService } from '../room-service.ts'
import { type GameSession, isOver, isStarting, seatOf } from '../session/game-session.ts'
import { applyRoomEvent, type RoomEvent } from '../session/room-event.ts'
import { EventOrder } from './event-order.ts'
import { explainRoomFailure, isUnanswered, isUndecided, losesSeat } from './refusals.ts'

/** One run of the app: another one, on any device, takes the seat over. */
const roomClientInstanceId = Array.from(randomBytes(16), (byte) => byte.toString(16).padStart(2, '0')).join('')

const heartbeatPause = 10_000
/** A connection can go silent without being closed: whoever waits for the opponent's move must not wait in vain. */
const checkPause = 5000
/** Some networks let no live connection through: who learns of the opponent's move late pays for it with their own time. */
const lookPause = 1000
const joinPause = 1000
const startCheckPause = 2000
const noticeTime = 4000
const longestNap = 10_000
const firstReloadPause = 2000
const longestReloadPause = 16_000
/** After the end of a rated game, until the new rating is there. */
const settlementPauses = [0, 1000, 2000, 4000]

/** The rooms that the player is in: nobody has to be called there. */
export const openRoomsProvider = provider(() => new Set<{ readonly roomId: string }>())

/** What a room needs around it. */
export interface RoomSurroundings {
  readonly lifecycle: Lifecycle
  readonly connectivity: Connectivity
  readonly openRooms: Set<{ readonly roomId: string }>
  /** Nobody has tapped for the room here: the player may be at another device. */
  readonly opensItself?: boolean | undefined
}

export const roomSurroundings = (get: Get, opensItself?: boolean): RoomSurroundings => ({
  opensItself,
  lifecycle: get(lifecycleProvider),
  connectivity: get(connectivityProvider),
  openRooms: get(openRoomsProvider),
})

/** Holds the player's seat in a room, and a picture of the room that is as new as the line allows. */
export class RoomLink {
  session: GameSession | undefined
  /** This device has taken the player's seat, and the room's news arrive. */
  isLive = false
  /** The line is lost, or the server can't answer; a first line that is still being opened is not lost. */
  isCut = false
  /** Whether this device may play: another one has not taken the seat over, and the player is signed in. */
  canAct = true
  /** Another device of the player has taken the seat. */
  isReplaced = false
  /** Why the room can't be entered or has been taken away. */
  trouble: Sayable | undefined
  /** The server has no seat here for the player, and will have none. */
  isShut = false
  /** The line was lost and is back since a moment ago. */
  justReconnected = false

  readonly negotiations = new Events<JsonMap>()
  /** The seat was taken anew: what was on its way may be lost. */
  readonly returns = new Events<void>()
  /** The room was asked for, and its news don't come by themselves. */
  readonly looks = new Events<void>()

  private readonly order: EventOrder
  private readonly reportedStarts = new Set<number>()
  private isHere = () => false
  private joined = false
  private attemptsInVain = 0
  private epoch: number | undefined
  private beating = false
  private hiddenAt = 0
  /** The server's time less the device's steady clock. */
  private clockOffset = Number.NEGATIVE_INFINITY
  private leaveChannel: (() => void) | undefined
  private startTimer: ReturnType<typeof setInterval> | undefined
  private reloadTimer: ReturnType<typeof setTimeout> | undefined
  private noticeTimer: ReturnType<typeof setTimeout> | undefined
  private joinTimer: ReturnType<typeof setTimeout> | undefined
  private join = () => Promise.resolve()

  constructor(
    private readonly room: RoomService,
    readonly userId: string,
    private readonly around: RoomSurroundings,
  ) {
    this.order = new EventOrder({
      apply: (event) => this.applyEvent(event),
      miss: () => this.catchUp(),
    })
    makeAutoObservable<this, 'join' | 'isHere' | 'order' | 'reportedStarts'>(
      this,
      { join: false, isHere: false, order: false, reportedStarts: false },
      { autoBind: true, deep: false },
    )
  }

  /** Lasts as long as the player is in the room. */
  start(): () => void {
    let here = true
    this.isHere = () => here
    this.join = singleFlight(() => this.takeSeat())
    const heartbeat = setInterval(() => void this.beat(), heartbeatPause)
    const checks = setInterval(() => {
      if (this.session && !isOver(this.session)) this.room.socket.check()
    }, checkPause)
    const looks = setInterval(() => {
      if (this.session && !isOver(this.session) && this.room.socket.status !== 'open') void this.beat()
    }, lookPause)
    const stops = [
      this.room.socket.statusChanges.listen(this.followSocket),
      this.around.lifecycle.listen(this.followApp),
      // The old connection stays silent for a while before it is given up; without a network the player learns it at once.
      this.around.connectivity.listen(() => void this.room.socket.reconnectNow()),
      reaction(() => this.startRevision, this.prepareStart, { fireImmediately: true }),
    ]
    if (this.room.socket.status !== 'open') this.reloadLater(firstReloadPause)
    void this.join()
    this.around.openRooms.add(this.room)
    return () => {
      here = false
      this.around.openRooms.delete(this.room)
      clearInterval(heartbeat)
      clearInterval(checks)
      clearInterval(looks)
      clearInterval(this.startTimer)
      clearTimeout(this.reloadTimer)
      clearTimeout(this.noticeTimer)
      clearTimeout(this.joinTimer)
      for (const stop of stops) stop()
      this.leaveChannel?.()
      this.order.stop()
      this.room.close()
    }
  }

  /** The server's time now, as far as this device can tell. */
  serverNow(): number {
    return Number.isFinite(this.clockOffset) ? performance.now() + this.clockOffset : Date.now()
  }

  /** Both players are still getting ready. */
  get isInStartHandshake(): boolean {
    return this.session !== undefined && isStarting(this.session)
  }

  /** Takes a picture of the room, whatever brought it, unless a newer one is there. */
  take(next: GameSession): void {
    const { session } = this
    const isOld =
      session &&
      (next.gameVersion < session.gameVersion ||
        (next.gameVersion === session.gameVersion && next.presenceVersion < session.presenceVersion))
    if (!isOld) {
      this.session = next
      if (next.start.serverTime) this.readServerTime(next.start.serverTime)
      if (isOver(next) && session && !isOver(session)) {
        // No seat is left to take back.
        if (this.isReplaced) this.trouble = undefined
        void this.awaitSettlement()
      }
    }
    this.order.raise(next.lastEventSequence)
  }

  /** Takes what a command was answered with; the room's own news of it are still to come. */
  takeResult(result: RoomEvent): void {
    if (!this.session || !result.state) return
    const next = applyRoomEvent(this.session, result)
    this.take(next)
    if (next.moves.length !== result.state.moveCount) this.catchUp()
  }

  /** Asks for the whole room. */
  async reload(): Promise<void> {
    const { isHere } = this
    const session = await this.room.gameSession()
    if (!isHere()) return
    this.take(session)
    if (!this.isLive) this.looks.emit()
  }

  /** Something was missed: the room's log tells it, or else the whole room is asked for. */
  catchUp(): void {
    // A command that the player has left behind may end later than the room.
    if (!this.isHere()) return
    if (this.room.socket.status === 'open') this.enterChannel()
    else void this.reload().catch(() => {})
  }

  /** Ends the player's part on this device after a refusal that says so. */
  loseSeat(error: unknown): void {
    this.canAct = false
    this.isReplaced = apiErrorCode(error) === 'SESSION_REPLACED'
    this.trouble = explainRoomFailure(error)
  }

  /** Takes the seat back from the player's other device. */
  returnHere(): void {
    void this.join()
  }

  /** Takes the seat, and tells the server what this device has seen so far. */
  private async takeSeat(): Promise<void> {
    const { isHere } = this
    clearTimeout(this.joinTimer)
    try {
      const answer = await this.askForSeat()
      if (isHere()) this.sitDown(answer)
    } catch (error) {
      if (!isHere()) return
      if (losesSeat(error)) this.loseSeat(error)
      else this.standUp(error)
    }
  }

  private standUp(error: unknown): void {
    this.trouble = explainRoomFailure(error)
    this.isLive = false
    // A match may be told of before its room stands.
    const mayStandSoon = !this.session && this.attemptsInVain++ < 3
    const mayComeBack = isUnanswered(error) || isUndecided(error) || mayStandSoon
    this.isShut = !this.session && !mayComeBack
    if (mayComeBack) this.joinTimer = setTimeout(() => void this.join(), joinPause)
  }

  /** Who isn't in the room yet enters it first. */
  private async askForSeat(): Promise<RoomResumeResult> {
    // Who asks without knowing the game has just opened it, and gets the seat from any other device.
    const known = this.session?.gameVersion ?? (this.around.opensItself ? 0 : undefined)
    const gameVersion = this.isReplaced ? undefined : known
    const resume = () => this.room.resumeRoom(roomClientInstanceId, { gameVersion, sequence: this.order.last })
    const answer = await resume().catch((error) => {
      if (apiErrorCode(error) === 'ROOM_FORBIDDEN') return undefined
      throw error
    })
    if (answer && answer.status !== 'notAPlayer') return answer
    await this.room.joinRoomSession()
    return resume()
  }

  private sitDown({ status, session, connectionEpoch, serverTime }: RoomResumeResult): void {
    if (serverTime) this.readServerTime(serverTime)
    if (session) this.take(session)
    this.isReplaced = status === 'sessionReplaced'
    this.canAct = status === 'resumed'
    if (this.isReplaced || status === 'notAPlayer') {
      this.trouble = this.isReplaced ? 'thisGameWasTakenOverOn' : 'pleaseSignIn'
      // Who has never had the seat here follows the game as well.
      if (this.isReplaced && !this.leaveChannel) this.enterChannel()
      return
    }
    this.trouble = undefined
    this.isShut = false
    this.epoch = connectionEpoch
    this.joined = true
    this.isLive = this.room.socket.status === 'open'
    this.enterChannel()
    this.returns.emit()
  }

  /** Listens from the last event on; what was missed comes first. */
  private enterChannel(): void {
    this.leaveChannel?.()
    this.leaveChannel = this.room.subscribeRoomChannel(() => this.order.last, {
      next: (event) => this.order.receive(event),
    })
  }

  private applyEvent(event: RoomEvent): void {
    if (event.serverTime) this.readServerTime(event.serverTime)
    if (event.negotiation) this.negotiations.emit(event.negotiation)
    if (!this.session) return
    const next = applyRoomEvent(this.session, event)
    this.take(next)
    if (event.state && next === this.session && next.moves.length !== event.state.moveCount) {
      void this.reload().catch(() => {})
    }
  }

  private readServerTime(time: Date): void {
    // What is late on its way makes the difference smaller, never greater.
    this.clockOffset = Math.max(this.clockOffset, time.getTime() - performance.now())
  }

  /** Without a word from this device the opponent wins the game in the end. */
  private async beat(): Promise<void> {
    const { isHere, epoch } = this
    if (epoch === undefined || !this.canAct || this.beating) return
    this.beating = true
    try {
      const answer = await this.room.roomHeartbeat(epoch)
      if (!isHere() || epoch !== this.epoch || !this.canAct) return
      if (this.isCut && this.room.socket.status === 'open') this.followSocket('open')
      if (answer.accepted) await this.compare(answer)
      else if (answer.code === 'RESUME_REQUIRED') await this.join()
      else await this.leaveSeat(answer.code)
    } catch (error) {
      // The next one may get through. Until then the server takes no move either, though it may still be heard.
      if (isHere() && (isUnanswered(error) || isUndecided(error))) this.isCut = true
    } finally {
      this.beating = false
    }
  }

  /** A connection can be deaf without being closed: then the heartbeat knows more than the room's news have told. */
  private async compare({
    serverTime,
    gameVersion,
    presenceVersion,
    lastEventSequence,
  }: RoomHeartbeatResult): Promise<void> {
    if (serverTime) this.readServerTime(serverTime)
    const { isHere } = this
    const isBehind = () =>
      !this.session ||
      lastEventSequence > this.order.last ||
      gameVersion > this.session.gameVersion ||
      presenceVersion > this.session.presenceVersion
    if (!isBehind()) return
    // On a slow line more questions, or another new connection, would only keep the answer longer.
    if (this.room.socket.status !== 'open') return this.reload().catch(() => {})
    this.catchUp()
    setTimeout(() => {
      if (!isHere() || !isBehind()) return
      void this.reload().catch(() => {})
      void this.room.socket.reconnectNow()
    }, 1000)
  }

  private async leaveSeat(code: string): Promise<void> {
    const { isHere } = this
    await this.reload().catch(() => {})
    if (isHere() && !(this.session && isOver(this.session))) this.loseSeat({ code })
  }

  private followSocket(status: GraphqlWsStatus): void {
    if (status === 'open') {
      clearTimeout(this.reloadTimer)
      this.isLive = this.joined
      if (this.isCut && this.joined) this.noticeReturn()
      this.isCut = false
      // Another device may have the seat by now; a line that comes back does not take it away again.
      if (!this.isReplaced) void this.join()
    } else {
      this.isLive = false
      if (status === 'connecting') return
      this.isCut = true
      this.reloadLater(firstReloadPause)
    }
  }

  private noticeReturn(): void {
    this.justReconnected = true
    clearTimeout(this.noticeTimer)
    this.noticeTimer = setTimeout(this.dismissNotice, noticeTime)
  }

  dismissNotice(): void {
    this.justReconnected = false
  }

  /** While there are no news the room is looked at now and then, the longer the rarer. */
  private reloadLater(pause: number): void {
    const { isHere } = this
    clearTimeout(this.reloadTimer)
    this.reloadTimer = setTimeout(async () => {
      const version = this.session?.gameVersion
      if (this.session && isOver(this.session)) return
      if (this.session && this.canAct) await this.reload().catch(() => {})
      if (!isHere() || this.room.socket.status === 'open') return
      this.reloadLater(
        this.session?.gameVersion === version ? Math.min(pause * 2, longestReloadPause) : firstReloadPause,
      )
    }, pause)
  }

  /** The device's clock may have stood still while it slept. */
  private followApp(state: LifecycleState): void {
    if (state === 'paused') this.hiddenAt = Date.now()
    else {
      // A long sleep ends connections without a word.
      if (Date.now() - this.hiddenAt > longestNap) void this.room.socket.reconnectNow()
      if (this.isReplaced) void this.lookAgain()
      else void this.join()
    }
  }

  /** Who only looks here may be playing on another device. Of windows on one device the one in sight has the seat. */
  private async lookAgain(): Promise<void> {
    this.catchUp()
    const { isHere, epoch } = this
    const answer = epoch === undefined ? undefined : await this.room.roomHeartbeat(epoch).catch(() => undefined)
    if (isHere() && answer?.code === 'RESUME_REQUIRED') await this.join()
  }

  private get startRevision(): string | undefined {
    if (!this.isInStartHandshake || !this.session || !this.canAct) return undefined
    return `${this.session.start.phase} ${this.session.start.revision}`
  }

  /** Says that this device is ready, and looks every two seconds whether the game begins. */
  private prepareStart(revision: string | undefined): void {
    clearInterval(this.startTimer)
    if (!revision) return
    void this.reportReady()
    if (revision.startsWith('waitingForPlayers')) return
    this.startTimer = setInterval(() => {
      void this.reportReady()
      void this.reload().catch(() => {})
    }, startCheckPause)
  }

  private async reportReady(): Promise<void> {
    const { isHere } = this
    const revision = this.session?.start.revision ?? 0
    if (revision < 1 || this.reportedStarts.has(revision)) return
    this.reportedStarts.add(revision)
    try {
      const session = await this.room.reportGameReady(revision, this.userId)
      if (isHere()) this.take(session)
    } catch {
      this.reportedStarts.delete(revision)
    }
  }

  /** The player says so by hand, where the room asks for that. */
  async setReady(ready: boolean): Promise<void> {
    if (this.isReplaced) await this.join()
    const { start } = this.session ?? {}
    if (!start?.explicitReadyRequired || start.phase !== 'preparing' || !this.canAct) return
    this.take(await this.room.setGameReady(ready, start.revision, this.userId))
  }

  /** The news of the end don't tell what it does to the ratings. */
  private async awaitSettlement(): Promise<void> {
    const { isHere } = this
    for (const milliseconds of settlementPauses) {
      await pause(milliseconds)
      if (!isHere()) return
      await this.reload().catch(() => {})
      const { session } = this
      if (!isHere() || !session?.ratingEligible || session.status !== 'finished') return
      if (session.ratingSettlements.some(({ userId }) => userId === this.userId)) return
    }
  }

  get mySeat() {
    return seatOf(this.session, this.userId)
  }
}
