/*
 * Sends one POST with `fetch` and gives back its status, headers and text; a status such as 500 is
 * an answer too, not a failure. What keeps a whole answer from coming is thrown as a
 * `TransportFailure`, whose kind the catch branch reads from two signals, the caller's and its
 * own.
 */
import { provider } from '../container.ts'

export type TransportFailureKind =
  | 'connectTimeout'
  | 'sendTimeout'
  | 'receiveTimeout'
  | 'badCertificate'
  | 'cancelled'
  | 'connectionError'
  | 'unknown'
  | 'transformTimeout'

/** No whole answer came. */
export class TransportFailure extends Error {
  override name = 'TransportFailure'
  constructor(
    readonly kind: TransportFailureKind,
    message: string,
  ) {
    super(message)
  }
}

export interface HttpAnswer {
  readonly status: number
  readonly headers: Readonly<Record<string, string>>
  readonly text: string
}

export interface HttpTransport {
  /** Who gives it up by the signal frees its connection: one that went silent would keep others waiting. */
  post(
    url: string,
    headers: Readonly<Record<string, string>>,
    body: string,
    signal?: AbortSignal | undefined,
  ): Promise<HttpAnswer>
}

const answerLimit = 30_000

/** `fetch` does not tell connecting from waiting, so one limit covers both. */
const fetchTransport: HttpTransport = {
  async post(url, headers, body, signal) {
    const limit = new AbortController()
    // Cleared only once the body is read too: headers after 29 s with a body that stalls still end
    // at 30 s.
    const timer = setTimeout(() => limit.abort(), answerLimit)
    const giveUp = () => limit.abort()
    // A signal that was aborted earlier fires no event any more, so it has to be asked.
    if (signal?.aborted) giveUp()
    signal?.addEventListener('abort', giveUp)
    try {
      const response = await fetch(url, { method: 'POST', headers, body, credentials: 'omit', signal: limit.signal })
      return { status: response.status, headers: Object.fromEntries(response.headers), text: await response.text() }
    } catch (error) {
      // Asked before the limit: giving up aborts `limit` as well and would otherwise pass for a
      // timeout.
      if (signal?.aborted) throw new TransportFailure('cancelled', 'Nobody waits for the answer any more')
      if (limit.signal.aborted) throw new TransportFailure('receiveTimeout', 'The server did not answer in time')
      throw new TransportFailure('connectionError', `The server cannot be reached: ${error}`)
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', giveUp)
    }
  },
}

export const httpTransportProvider = provider<HttpTransport>(() => fetchTransport)
