import { makeAutoObservable, observable } from 'mobx'
import { provider } from '#core/container.ts'
import { microsecondsNow } from '#core/ids.ts'
import { type JsonMap, jsonMapOrEmpty, trimmedText } from '#core/json.ts'
import { Task } from '#core/task.ts'
import type { RoomService } from '../room-service.ts'
import type { RoomLink } from './room-link.ts'

export type GameNegotiationKind = 'draw' | 'undo' | 'score'
const kinds: readonly GameNegotiationKind[] = ['draw', 'undo', 'score']

/** What one player asked the other, and what became of it. */
export interface GameNegotiationRequest {
  readonly id: string
  readonly kind: GameNegotiationKind
  readonly scoreResult: string | undefined
  readonly requestedByMe: boolean
  readonly canRespond: boolean
  /** PENDING, PROCESSING, ACCEPTED, DECLINED; anything else has lapsed. */
  readonly status: string
}

export interface GameNegotiationState {
  readonly canDraw: boolean
  readonly canUndo: boolean
  readonly canScore: boolean
  readonly pending: GameNegotiationRequest | undefined
}

/** So many moves must be played before a game can end by a count. */
export const countableMoves = 11

export const isNegotiationOpen = ({ status }: GameNegotiationRequest) => status === 'PENDING' || status === 'PROCESSING'

/** Answers say which part the player has in a request; the room's news only name both players. */
export function parseNegotiationState(json: JsonMap, userId: string): GameNegotiationState {
  return {
    canDraw: json.canDraw === true,
    canUndo: json.canUndo === true,
    canScore: (json.canScore ?? json.canDraw) === true,
    pending: parseRequest(jsonMapOrEmpty(json.pending), userId),
  }
}

function parseRequest(json: JsonMap, userId: string): GameNegotiationRequest | undefined {
  const id = trimmedText(json.id)
  const kind = kinds.find((known) => known === trimmedText(json.kind)?.toLowerCase())
  if (!id || !kind) return undefined
  const status = trimmedText(json.status)?.toUpperCase() ?? ''
  const isMe = (user: unknown) => userId !== '' && user === userId
  return {
    id,
    kind,
    scoreResult: trimmedText(json.scoreResult),
    requestedByMe: json.requestedByMe === true || isMe(json.requesterUserId),
    canRespond: json.canRespond === true || (isMe(json.responderUserId) && status === 'PENDING'),
    status,
  }
}

const nothingHeard: GameNegotiationState = { canDraw: false, canUndo: false, canScore: false, pending: undefined }

/** Finished requests that the player has closed: who comes back to the room has read them. */
export const closedRequestsProvider = provider(() => observable.set<string>())

/** What the players ask of each other: a draw, a move back, an end by a count. */
export class RoomNegotiation {
  state = nothingHeard
  readonly asking = new Task()

  constructor(
    private readonly room: RoomService,
    private readonly link: RoomLink,
    private readonly closed: Set<string>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    const stop = this.link.negotiations.listen(this.take)
    // Later changes come with the room's news.
    const stopPolls = [this.link.returns, this.link.looks].map((asked) => asked.listen(this.poll))
    return () => {
      stop()
      for (const stopPoll of stopPolls) stopPoll()
      this.asking.leave()
    }
  }

  private take(json: JsonMap) {
    this.state = parseNegotiationState(json, this.link.userId)
  }

  private async poll() {
    const before = this.state
    const fresh = await this.room.gameNegotiationState().catch(() => undefined)
    // Whatever came meanwhile is newer.
    if (fresh && this.state === before) this.take(fresh)
  }

  /** The request to show, until the player has closed what became of it. */
  get shownRequest(): GameNegotiationRequest | undefined {
    const { pending } = this.state
    return pending && !this.closed.has(keyOf(pending)) ? pending : undefined
  }

  closeResult() {
    const { pending } = this.state
    if (pending && !isNegotiationOpen(pending)) this.closed.add(keyOf(pending))
  }

  get canProposeScore(): boolean {
    return this.state.canScore && (this.link.session?.moves.length ?? 0) >= countableMoves
  }

  mayRequest(kind: GameNegotiationKind): boolean {
    const { state, link } = this
    if (!link.session || !link.canAct || this.asking.isRunning) return false
    return { draw: state.canDraw, undo: state.canUndo, score: this.canProposeScore }[kind]
  }

  request(kind: 'draw' | 'undo') {
    return this.ask(kind)
  }

  /** Only for the position that was counted. */
  proposeScore(scoreResult: string, countedVersion: number) {
    return this.link.session?.gameVersion === countedVersion ? this.ask('score', scoreResult) : undefined
  }

  respond({ id, scoreResult }: GameNegotiationRequest, accept: boolean) {
    const { pending } = this.state
    if (pending?.id !== id || !pending.canRespond || !this.link.canAct) return
    return this.send(() =>
      this.room.respondGameNegotiation({ requestId: id, accept, ...(scoreResult !== undefined && { scoreResult }) }),
    )
  }

  private ask(kind: GameNegotiationKind, scoreResult?: string) {
    const expectedGameVersion = this.link.session?.gameVersion
    if (!this.mayRequest(kind)) return
    return this.send(() =>
      this.room.requestGameNegotiation({
        kind: kind.toUpperCase(),
        ...(scoreResult !== undefined && { scoreResult }),
        expectedGameVersion,
        requestId: `req_${microsecondsNow()}`,
      }),
    )
  }

  private send(command: () => Promise<JsonMap>) {
    return this.asking.run(async () => {
      const before = this.state
      const answer = await command()
      // The room may have told already what came of it.
      if (this.state === before) this.take(answer)
      if (!this.link.isLive) await this.link.reload()
    })
  }
}

const keyOf = ({ id, status }: GameNegotiationRequest) => `${id}/${status}`
