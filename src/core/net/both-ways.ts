import { provider } from '../container.ts'
import { type ApiClient, apiClientProvider } from './api-client.ts'
import type { Operation } from './document.ts'
import { ApiRequestError, apiErrorCode } from './failure.ts'
import { type GraphqlWsClient, graphqlWsClientProvider } from './realtime.ts'
import { type GraphQlRequest, readGraphQlAnswer, runGraphQlRequest } from './request.ts'

/** So long an answer may take before the question goes out over the live connection as well. */
const patience = 2500
/** Afterwards the player learns that it did not work. */
const longestWait = 10_000
/** Some networks let no live connection through: a request that failed goes out again too, the longer the rarer. */
const firstRepeatPause = 500
/** For so long nobody waits again for requests that went silent. */
const silenceRemembered = 30_000

interface Question<T> extends GraphQlRequest<T> {
  /** Where there is no network that is told at once: the next tap or look asks again. */
  readonly brief?: boolean
}

/**
 * Asks by request, and when no answer comes over the live connection too. A network can drop connections without a
 * word: what was sent on them is lost, and a browser goes on using them. The live one is asked whether it still hears,
 * and replaced. Only for what the backend does once, however often it is asked.
 */
export class BothWays {
  private silentUntil = 0

  constructor(
    private readonly api: ApiClient,
    private readonly socket: Pick<GraphqlWsClient, 'check' | 'request'>,
  ) {}

  async ask<T>(
    operation: Operation,
    { signal, silent = this.api.isQuiet || !operation.isLoud, ...request }: Question<T>,
  ): Promise<T> {
    const end = new AbortController()
    const giveUp = () => end.abort()
    signal?.addEventListener('abort', giveUp)
    const timer = setTimeout(giveUp, longestWait)
    const givenUp = new Promise<never>((_, reject) => {
      end.signal.addEventListener('abort', () => reject(unanswered(operation, signal?.aborted)))
    })
    givenUp.catch(() => {})
    try {
      // One way alone may fail without the player noticing.
      return await Promise.race([givenUp, this.answer(operation, { ...request, silent: true, signal: end.signal })])
    } catch (error) {
      if (!silent && isUnanswered(error)) this.api.tellOf(error)
      throw error
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', giveUp)
      end.abort()
    }
  }

  private answer<T>(operation: Operation, request: Question<T> & { signal: AbortSignal }): Promise<T> {
    return new Promise((resolve, reject) => {
      let isAskedAgain = false
      const askAgain = () => {
        if (isAskedAgain || request.signal.aborted) return
        isAskedAgain = true
        this.socket.check()
        this.socket
          .request(operation, request.variables ?? {}, request.signal)
          .then((body) => readGraphQlAnswer(this.api, operation, request, body))
          .then(resolve, reject)
      }
      const silence = () => {
        // Of a request that was given up nobody knows whether an answer would have come.
        if (request.signal.aborted) return
        this.silentUntil = performance.now() + silenceRemembered
        askAgain()
      }
      const timer = setTimeout(silence, performance.now() < this.silentUntil ? 0 : patience)
      const heard = () => {
        clearTimeout(timer)
        this.silentUntil = 0
      }
      let repeatPause = firstRepeatPause
      const ask = () => {
        if (request.signal.aborted) return
        runGraphQlRequest(this.api, operation, request).then(
          (answer) => {
            heard()
            resolve(answer)
          },
          (error) => {
            if (isUnanswered(error) && (isAskedAgain || !request.brief)) {
              askAgain()
              setTimeout(ask, repeatPause)
              repeatPause *= 2
              return
            }
            heard()
            reject(error)
          },
        )
      }
      ask()
    })
  }
}

/** Nothing came, or something else than the backend spoke in its place. */
const isUnanswered = (error: unknown): error is ApiRequestError =>
  error instanceof ApiRequestError && apiErrorCode(error) === undefined

function unanswered({ name, document }: Operation, isCancelled = false): ApiRequestError {
  const body = { operationName: name, query: document, variables: {} }
  const kind = isCancelled ? 'cancelled' : 'receiveTimeout'
  return new ApiRequestError(kind, 'No answer came', { path: '/graphql', headers: {}, body })
}

export const bothWaysProvider = provider((get) => new BothWays(get(apiClientProvider), get(graphqlWsClientProvider)))
