import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import { timesAround } from '../players/limits.ts'

/** More than any class or family has; a thousand connections cost as much as ten thousand requests. See `timesAround`. */
const mostFromNetwork = 300
const windowMs = 10_000
/** The app needs one for each window; one that was lost may linger for half a minute. */
const mostOfSession = 8
/** A connection may send a burst, as after a reconnection, and then so much a second. */
const messages = { atOnce: 100, aSecond: 20 }

/** What the app is told at once is far less. Whoever does not read it would have it lie in memory. */
const mostUnread = 1_000_000
/** A phone in a tunnel connects anew. */
const longestUnreadMs = 30_000
const lookMs = 1000

/** Keeps anybody from holding or opening so many live connections that others wait. */
export class SocketLimits {
  private readonly open = new Map<string, number>()
  private readonly opened = new Map<string, number>()
  private readonly window = setInterval(() => this.opened.clear(), windowMs).unref()
  /** Since when something lies unread on a connection. */
  private readonly unreadSince = new Map<WebSocket, number>()
  private readonly looks = setInterval(() => this.endUnread(), lookMs).unref()

  constructor(private readonly addressOf: (request: IncomingMessage) => string) {}

  /** Whether the caller's network may have one more connection, and those around it: what it is refused costs them none. */
  admits(request: IncomingMessage): boolean {
    return this.networksOf(request).every(({ network, times }) => {
      const opened = (this.opened.get(network) ?? 0) + 1
      this.opened.set(network, opened)
      return opened <= times && (this.open.get(network) ?? 0) < times
    })
  }

  /** The narrowest first. */
  private networksOf(request: IncomingMessage) {
    return timesAround(this.addressOf(request), mostFromNetwork).toReversed()
  }

  /** Counts a connection while it stands, and ends it when it sends too much. */
  watch(socket: WebSocket, request: IncomingMessage): void {
    for (const { network } of this.networksOf(request)) socket.once('close', this.hold(network))
    this.unreadSince.set(socket, performance.now())
    socket.once('close', () => this.unreadSince.delete(socket))
    let allowance = messages.atOnce
    let last = performance.now()
    socket.on('message', () => {
      const now = performance.now()
      allowance = Math.min(messages.atOnce, allowance + ((now - last) / 1000) * messages.aSecond) - 1
      last = now
      if (allowance < 0) socket.terminate()
    })
  }

  /** Counts a connection of a session; undefined when it has too many. */
  enter(sessionId: string): (() => void) | undefined {
    return (this.open.get(sessionId) ?? 0) < mostOfSession ? this.hold(sessionId) : undefined
  }

  close(): void {
    clearInterval(this.window)
    clearInterval(this.looks)
  }

  private endUnread(): void {
    const now = performance.now()
    for (const [socket, since] of this.unreadSince) {
      if (socket.bufferedAmount === 0) this.unreadSince.set(socket, now)
      else if (socket.bufferedAmount > mostUnread || now - since > longestUnreadMs) socket.terminate()
    }
  }

  private hold(who: string): () => void {
    this.open.set(who, (this.open.get(who) ?? 0) + 1)
    return () => {
      const left = this.open.get(who)! - 1
      if (left > 0) this.open.set(who, left)
      else this.open.delete(who)
    }
  }
}
