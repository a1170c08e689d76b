import { makeAutoObservable, runInAction } from 'mobx'
import { newIdempotencyKey } from '#core/ids.ts'
import { type JsonMap, jsonMapOrEmpty, trimmedText } from '#core/json.ts'
import type { BothWays } from '#core/net/both-ways.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { isOffline } from '#core/net/explain.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import { Task } from '#core/task.ts'

export interface RematchOffer {
  readonly id: string
  /** PENDING, ACCEPTED, DECLINED, EXPIRED or CANCELLED. */
  readonly status: string
  /** The opponent asks. */
  readonly canRespond: boolean
  /** The player has asked. */
  readonly canCancel: boolean
  readonly requestedByMe: boolean
  readonly newRoomId: string | undefined
}

interface RematchState {
  readonly available: boolean
  /** What the player should know: NOT_PLAYED, ANOTHER_REGION, IN_ANOTHER_GAME, OPPONENT_IN_ANOTHER_GAME or OPPONENT_AWAY. */
  readonly reason?: string | undefined
  readonly offer: RematchOffer | undefined
}

const offerFields = 'id sourceRoomId status requestedByMe canRespond canCancel expiresAt newRoomId'

const rematchState = gql`
  query rematchState($roomId: ID!) { rematchState(roomId: $roomId) { available reasonCode offer { ${offerFields} } } }`
const requestRematch = gql`
  mutation requestRematch($input: RequestRematchInput!) { requestRematch(input: $input) { ${offerFields} } }`
const respondRematch = gql`
  mutation respondRematch($input: RespondRematchInput!) { respondRematch(input: $input) { ${offerFields} } }`
const cancelRematch = gql`
  mutation cancelRematch($offerId: ID!) { cancelRematch(offerId: $offerId) { ${offerFields} } }`

function parseOffer(value: unknown): RematchOffer | undefined {
  const json = jsonMapOrEmpty(value)
  const id = trimmedText(json.id)
  if (!id) return undefined
  const status = trimmedText(json.status) ?? ''
  const isPending = status === 'PENDING'
  return {
    id,
    status,
    canRespond: isPending && json.canRespond === true,
    canCancel: isPending && json.canCancel === true,
    requestedByMe: json.requestedByMe === true,
    newRoomId: trimmedText(json.newRoomId),
  }
}

const pollPause = 2000
/** Nothing that the two could do changes this. */
const neverAgain: readonly unknown[] = ['NOT_PLAYED', 'ANOTHER_REGION']

/** Another game with the same opponent: one asks, the other agrees, and both find themselves at a new board. */
export class Rematch {
  state: RematchState | undefined
  readonly answering = new Task()

  /** The last question got no answer. */
  isOffline = false

  /** However often the player taps, it is one request and one answer. */
  private readonly requestKey = `request-${newIdempotencyKey()}`
  private readonly responseKey = `response-${newIdempotencyKey()}`
  private openedRoom: string | undefined
  private isAsking = false
  /** The player has asked or answered here, and not on another device. */
  private hasSpoken = false
  private isHere = () => false

  constructor(
    private readonly ways: BothWays,
    private readonly roomId: string,
    private readonly lifecycle: Lifecycle,
    private readonly openRoom: (roomId: string, opensItself: boolean) => void,
  ) {
    makeAutoObservable<this, 'openRoom' | 'isHere'>(
      this,
      { openRoom: false, isHere: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    let here = true
    this.isHere = () => here
    void this.poll()
    const timer = setInterval(() => this.lifecycle.state === 'resumed' && this.poll(), pollPause)
    const stopListening = this.lifecycle.listen((state) => state === 'resumed' && this.poll())
    return () => {
      here = false
      clearInterval(timer)
      stopListening()
      this.answering.leave()
      this.withdraw()
    }
  }

  /** Nobody is to sit down at a board to which the one who asked does not come. On another device they may still wait. */
  private withdraw() {
    if (this.hasSpoken && this.offer?.canCancel) void this.cancel()
  }

  get offer(): RematchOffer | undefined {
    return this.state?.offer
  }

  /** The opponent asks, and waits for the answer. */
  get isInvited(): boolean {
    return this.offer?.canRespond === true && !this.answering.isRunning
  }

  get canRequest(): boolean {
    return this.state?.available === true && !this.offer
  }

  /** There was an answer, or there can be none: nothing is left to ask. */
  get isSettled(): boolean {
    return (this.offer && this.offer.status !== 'PENDING') || neverAgain.includes(this.state?.reason)
  }

  async request() {
    this.hasSpoken = true
    await this.send(requestRematch, { input: { roomId: this.roomId, idempotencyKey: this.requestKey } })
    if (!this.isHere()) this.withdraw()
  }

  respond(accept: boolean) {
    this.hasSpoken = true
    const input = { offerId: this.offer?.id, accept, idempotencyKey: this.responseKey }
    return this.send(respondRematch, { input })
  }

  cancel() {
    return this.send(cancelRematch, { offerId: this.offer?.id })
  }

  open() {
    if (this.offer?.newRoomId) this.openRoom(this.offer.newRoomId, false)
  }

  private send(operation: Operation, variables: JsonMap) {
    return this.answering.run(async () => {
      const offer = await this.ways.ask(operation, { variables, parse: parseOffer })
      this.take({ available: false, reason: this.state?.reason, offer })
    })
  }

  /** Nobody tells of an offer by itself, nor of an opponent who leaves. */
  private async poll() {
    const { isHere, state: before } = this
    if (this.isAsking || this.answering.isRunning || this.isSettled) return
    this.isAsking = true
    try {
      const state = await this.ways.ask(rematchState, {
        variables: { roomId: this.roomId },
        brief: true,
        parse: (value) => {
          const { available, reasonCode, offer } = jsonMapOrEmpty(value)
          return { available: available === true, reason: trimmedText(reasonCode), offer: parseOffer(offer) }
        },
      })
      // What the player did meanwhile is newer.
      if (isHere() && this.state === before && !this.answering.isRunning) this.take(state)
      this.tellLine(false)
    } catch (error) {
      // The next one may get through.
      this.tellLine(isOffline(error))
    } finally {
      runInAction(() => {
        this.isAsking = false
      })
    }
  }

  private tellLine(isOffline: boolean) {
    this.isOffline = isOffline
  }

  private take(state: RematchState) {
    this.state = state
    const { status, newRoomId } = state.offer ?? {}
    if (!this.isHere() || status !== 'ACCEPTED' || !newRoomId || newRoomId === this.openedRoom) return
    this.openedRoom = newRoomId
    this.openRoom(newRoomId, !this.hasSpoken)
  }
}
