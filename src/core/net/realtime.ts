import { reaction } from 'mobx'
import { provider } from '../container.ts'
import { CurrentRun } from '../current-run.ts'
import { Events } from '../events.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, optionalTextForm } from '../json.ts'
import { type ApiClient, apiClientProvider } from './api-client.ts'
import { clientType, deviceTimeZone, gameProtocolVersion } from './client-identity.ts'
import { accessTokenNeedsRefresh } from './credentials/access-token.ts'
import type { Operation } from './document.ts'
import { upgradeRequirement } from './failure.ts'
import { regionServiceProvider } from './regions.ts'

export type GraphqlWsStatus = 'disconnected' | 'connecting' | 'open' | 'closed'

/** The backend's complaint about one subscription. */
export class GraphqlWsError extends Error {
  override name = 'GraphqlWsError'
}

export interface SubscriptionRequest<T> {
  readonly name: string
  readonly document: string
  /** A function is asked anew after every reconnection, so that events go on after the last one seen. */
  readonly variables?: JsonMap | (() => JsonMap)
  /** Reads the answer's `data`. */
  readonly parse: (data: JsonMap) => T
}

export interface SubscriptionListener<T> {
  next(value: T): void
  /** One event that could not be read or was refused; the subscription goes on. */
  error?(error: unknown): void
  /** The backend has ended the subscription. */
  complete?(): void
}

/** Something asked of the backend over the live connection, and asked again on the next one until it is over. */
interface Subscription {
  readonly request: Pick<SubscriptionRequest<unknown>, 'name' | 'document' | 'variables'> & {
    readonly extensions?: JsonMap
  }
  next(payload: JsonMap): void
  error(errors: readonly unknown[]): void
  complete(): void
  /** Asked for on the present connection. */
  sent: boolean
}

/** What the client needs of a WebSocket. */
export type Socket = Pick<WebSocket, 'send' | 'close' | 'onopen' | 'onmessage' | 'onclose'>

const pingInterval = 25_000
/** A new connection may lead nowhere as well: the first attempts are given up sooner. */
const acknowledgeLimits = [4000, 8000]
const longestAcknowledgement = 15_000
/** For so long a connection may keep silent when it is asked whether it still hears; a slow one has longer. */
const shortestSilence = 2000
const longestSilence = 6000
const longestPause = 15_000

/** Close codes with which the backend gives a reason. */
const regionMoved = 4421
const upgradeRequired = 4426

/** Live events: every subscription of the app over one connection, which comes back by itself. */
export class GraphqlWsClient {
  readonly statusChanges = new Events<GraphqlWsStatus>()
  /** "closed" stays until somebody subscribes again, "disconnected" mends itself. */
  status: GraphqlWsStatus = 'disconnected'

  private readonly subscriptions = new Map<string, Subscription>()
  private subscriptionCounter = 0
  private readonly attempt = new CurrentRun()
  private attemptsInVain = 0
  private socket: Socket | undefined
  private heardSincePing = true
  private askedAt = 0
  private silenceLimit = shortestSilence
  private checkTimer: ReturnType<typeof setTimeout> | undefined
  private pingTimer: ReturnType<typeof setInterval> | undefined
  private acknowledgeTimer: ReturnType<typeof setTimeout> | undefined
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly api: ApiClient,
    private readonly followRegion: () => Promise<void>,
    private readonly openSocket: (url: string) => Socket = (url) => new WebSocket(url),
  ) {
    reaction(
      () => api.region.value.wsUrl,
      () => {
        if (this.status !== 'closed' && (this.socket || this.subscriptions.size > 0)) void this.reconnectNow()
      },
    )
  }

  /** Listens to live events, connecting when needed; returns what ends the listening. */
  subscribe<T>(request: SubscriptionRequest<T>, listener: SubscriptionListener<T>): () => void {
    return this.register({
      request,
      next: (payload) => deliver(request, listener, payload),
      error(errors) {
        for (const error of errors) if (isJsonMap(error)) listener.error?.(complaint(error, 'Subscription error'))
      },
      complete: () => listener.complete?.(),
      sent: false,
    })
  }

  /**
   * Asks for one answer: its body, as a request gets it. On a new connection the question goes out again, so it must be
   * one that may arrive twice. Who gives it up by the signal is not answered.
   */
  request({ name, document }: Operation, variables: JsonMap, signal: AbortSignal): Promise<JsonMap> {
    return new Promise((resolve) => {
      const forget = this.register({
        // What requests say in a header: some answers go by the player's own day.
        request: { name, document, variables, extensions: { timeZone: deviceTimeZone() } },
        next: resolve,
        error: (errors) => resolve({ errors }),
        complete() {},
        sent: false,
      })
      signal.addEventListener('abort', forget, { once: true })
    })
  }

  private register(subscription: Subscription): () => void {
    const id = `sub_${++this.subscriptionCounter}_${Math.floor(Math.random() * 65535)}`
    this.subscriptions.set(id, subscription)
    if (this.status === 'open') this.ask(id, subscription)
    else void this.ensureConnected()
    return () => {
      if (this.subscriptions.delete(id) && subscription.sent) this.send({ id, type: 'complete' })
    }
  }

  /** Asks the connection whether it still hears, and opens a new one when it keeps silent. */
  check(): void {
    if (this.status !== 'open' || this.checkTimer) return
    this.askForAnswer({ type: 'ping' })
    this.checkTimer = setTimeout(() => this.replace('does not answer'), this.silenceLimit)
  }

  async ensureConnected(): Promise<void> {
    if (this.status !== 'open' && this.status !== 'connecting') await this.connect()
  }

  /** Connects anew at once, without the pause that follows failed attempts. */
  async reconnectNow(): Promise<void> {
    this.attemptsInVain = 0
    await this.connect()
  }

  /** Closes the connection until somebody subscribes again. */
  disconnect(): void {
    this.tearDown()
    this.become('closed')
  }

  private async connect(): Promise<void> {
    this.tearDown()
    const current = this.attempt.begin()
    this.become('connecting')
    try {
      const greeting = await this.greeting()
      if (!current()) return
      if (greeting) this.open(greeting)
      else this.become('closed')
    } catch (error) {
      if (current()) this.reconnectLater(`connect failed: ${error}`)
    }
  }

  /** Who calls; undefined when nobody is signed in. */
  private async greeting(): Promise<JsonMap | undefined> {
    await this.api.region.restore()
    const stored = await this.api.tokens.readAccessToken()
    if (!stored || accessTokenNeedsRefresh(stored)) await this.api.refreshTokens()
    const token = (await this.api.tokens.readAccessToken())?.trim()
    if (!token) {
      if (await this.api.tokens.readRefreshToken()) throw new Error('The session could not be refreshed')
      return undefined
    }
    const { deviceId, clientVersion, distributionChannel: clientChannel } = await this.api.identity.load()
    const protocolVersion = gameProtocolVersion
    return { protocolVersion, Authorization: `Bearer ${token}`, clientType, clientVersion, clientChannel, deviceId }
  }

  private open(greeting: JsonMap): void {
    const socket = this.openSocket(this.api.region.value.wsUrl)
    this.socket = socket
    socket.onopen = () => this.askForAnswer({ type: 'connection_init', payload: greeting })
    socket.onmessage = ({ data }) => this.receive(data)
    socket.onclose = ({ code }) => this.closed(code)
    const limit = acknowledgeLimits[this.attemptsInVain] ?? longestAcknowledgement
    this.acknowledgeTimer = setTimeout(() => this.reconnectLater('was not acknowledged'), limit)
  }

  private acknowledged(): void {
    clearTimeout(this.acknowledgeTimer)
    clearInterval(this.pingTimer)
    this.pingTimer = setInterval(() => this.ping(), pingInterval)
    this.attemptsInVain = 0
    this.become('open')
    for (const [id, subscription] of this.subscriptions) this.ask(id, subscription)
  }

  /** A network that went away does not close the socket; only the missing answer tells. */
  private ping(): void {
    if (this.heardSincePing) {
      this.heardSincePing = false
      this.askForAnswer({ type: 'ping' })
    } else {
      this.replace('hears nothing any more')
    }
  }

  /** Whoever waits learns that the line was lost, and the next one is opened at once. */
  private replace(reason: string): void {
    console.warn(`GraphqlWsClient ${reason}`)
    this.tearDown()
    this.become('disconnected')
    void this.ensureConnected()
  }

  private closed(code: number): void {
    if (code === upgradeRequired) {
      this.disconnect()
      this.api.apiClientUpgrade.emit(upgradeRequirement({ requiredProtocolVersion: gameProtocolVersion + 1 }))
      return
    }
    if (code === regionMoved) void this.followRegion()
    this.reconnectLater(`was closed with code ${code}`)
  }

  private reconnectLater(reason: string): void {
    console.warn(`GraphqlWsClient ${reason}`)
    this.tearDown()
    this.become('disconnected')
    const pause = Math.min(500 * 1.8 ** this.attemptsInVain++, longestPause)
    this.reconnectTimer = setTimeout(() => void this.ensureConnected(), Math.round(pause * (0.5 + 0.5 * Math.random())))
  }

  private tearDown(): void {
    this.attempt.cancel()
    clearTimeout(this.reconnectTimer)
    clearTimeout(this.acknowledgeTimer)
    clearInterval(this.pingTimer)
    this.stopChecking()
    this.heardSincePing = true
    for (const subscription of this.subscriptions.values()) subscription.sent = false
    const { socket } = this
    if (!socket) return
    this.socket = undefined
    socket.onopen = socket.onmessage = socket.onclose = null
    socket.close()
  }

  private stopChecking(): void {
    clearTimeout(this.checkTimer)
    this.checkTimer = undefined
  }

  private become(status: GraphqlWsStatus): void {
    if (status === this.status) return
    this.status = status
    this.statusChanges.emit(status)
  }

  private ask(id: string, subscription: Subscription): void {
    if (subscription.sent) return
    subscription.sent = true
    const { name: operationName, document: query, variables: given, extensions } = subscription.request
    const variables = typeof given === 'function' ? given() : given
    this.send({ id, type: 'subscribe', payload: { operationName, query, variables, extensions } })
  }

  private askForAnswer(message: JsonMap): void {
    this.askedAt = performance.now()
    this.send(message)
  }

  /** A line that was slow a moment ago may soon be so again. */
  private answered(): void {
    const limit = Math.max(2 * (performance.now() - this.askedAt), 0.8 * this.silenceLimit, shortestSilence)
    this.silenceLimit = Math.min(limit, longestSilence)
  }

  private send(message: JsonMap): void {
    this.socket?.send(JSON.stringify(message))
  }

  private receive(frame: unknown): void {
    this.heardSincePing = true
    this.stopChecking()
    const { type, id, payload } = readFrame(frame)
    if (type === 'connection_ack' || type === 'pong') this.answered()
    if (type === 'connection_ack') this.acknowledged()
    else if (type === 'ping') this.send({ type: 'pong', payload })
    else if (typeof id === 'string') this.tell(id, type, payload)
  }

  private tell(id: string, type: unknown, payload: unknown): void {
    const subscription = this.subscriptions.get(id)
    if (!subscription) return
    if (type === 'next') subscription.next(jsonMapOrEmpty(payload))
    else if (type === 'error') subscription.error(Array.isArray(payload) ? payload : [payload])
    else if (type === 'complete') {
      this.subscriptions.delete(id)
      subscription.complete()
    }
  }
}

function readFrame(frame: unknown): JsonMap {
  if (typeof frame !== 'string') return {}
  try {
    return jsonMapOrEmpty(JSON.parse(frame))
  } catch (error) {
    console.warn(`GraphqlWsClient message decode error: ${error}`)
    return {}
  }
}

function deliver<T>(
  request: SubscriptionRequest<T>,
  listener: SubscriptionListener<T>,
  { data, errors }: JsonMap,
): void {
  if (isJsonMap(data)) {
    const event = outcome(() => request.parse(data))
    if ('value' in event) listener.next(event.value)
    else listener.error?.(event.error)
  }
  if (Array.isArray(errors) && errors.length > 0) {
    listener.error?.(complaint(errors[0], 'GraphQL error in subscription'))
  }
}

/** Keeps the failure of reading an event apart from one of its listener. */
function outcome<T>(run: () => T): { readonly value: T } | { readonly error: unknown } {
  try {
    return { value: run() }
  } catch (error) {
    return { error }
  }
}

function complaint(error: unknown, otherwise: string): GraphqlWsError {
  return new GraphqlWsError(optionalTextForm(jsonMapOrEmpty(error).message) ?? otherwise)
}

export const graphqlWsClientProvider = provider(
  (get) => new GraphqlWsClient(get(apiClientProvider), () => get(regionServiceProvider).refreshHomeRegion()),
)
