import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo, Server as Door } from 'node:net'
import { isJsonMap, jsonMapOrEmpty } from '#core/json.ts'
import { type Context, clientOf, groupsOf } from '../context.ts'
import type { Envelope, Operations } from '../graphql/execute.ts'
import { serveSubscriptions } from '../graphql/socket.ts'
import { logFault } from '../log.ts'
import { authenticate } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { refuseOldBuild } from '../releases/releases.ts'
import { asker } from '../turns.ts'
import { allowOtherOrigins } from './cors.ts'
import { protectPages } from './headers.ts'
import { RequestError, readBody, sendJson } from './messages.ts'

/** Answers a request that is no GraphQL; false when the path is not its own. */
export type Page = (request: IncomingMessage, response: ServerResponse, url: URL) => Promise<boolean> | boolean

export interface Service {
  readonly operations: Operations
  readonly pages: readonly Page[]
  /** What has come of a request whose sender is refused because it was carried out, and who lost the answer. */
  readonly answerAgain: (
    region: Region,
    authorization: string | undefined,
    envelope: Envelope,
  ) => Promise<object | undefined>
}

const mostBytes = 256 * 1024

export interface Listening {
  readonly port: number
  close(): Promise<void>
}

/** Who waits for an answer while the process ends still gets it; some connections never end by themselves. */
const answerTime = 5000

/** Serves one region on its port. Port 0 takes any free one. */
export async function serveRegion(region: Region, service: Service): Promise<Listening> {
  const server = createServer((request, response) => {
    const context = { region, client: clientOf(request, region.settings) }
    // Or whoever always has one more question would be served until the process ends, and cut off in one.
    if (!server.listening) response.setHeader('Connection', 'close')
    asker
      .run(groupsOf(context), () => answer(context, service, request, response))
      .catch((error: unknown) => refuse(response, error))
  })
  const closeSockets = serveSubscriptions(server, region, service.operations)
  const port = await listen(server, region.settings.doors?.[region.all.indexOf(region)] ?? region.port)
  return {
    port,
    async close() {
      await closeSockets()
      await new Promise((closed) => {
        server.close(closed)
        setTimeout(() => server.closeAllConnections(), answerTime).unref()
      })
    },
  }
}

/** On a port, or in the place of what listens there. */
function listen(server: Server, place: number | Door): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(place, () => {
      server.off('error', reject)
      resolve((server.address() as AddressInfo).port)
    })
  })
}

async function answer(
  context: Context,
  service: Service,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { region } = context
  if (allowOtherOrigins(region, request, response)) return
  const target = request.url ?? '/'
  if (!URL.canParse(target, 'http://here')) throw new RequestError(400, 'The address cannot be read')
  const url = new URL(target, 'http://here')
  if (url.pathname === '/graphql') return answerGraphql(context, service, request, response)
  if (url.pathname === '/healthz') {
    await region.database.query('select 1')
    return sendJson(response, { ok: true, region: region.id })
  }
  protectPages(context, response)
  for (const page of service.pages) if (await page(request, response, url)) return
  throw new RequestError(404, 'There is nothing here')
}

async function answerGraphql(
  { region, client }: Context,
  { operations, answerAgain }: Service,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== 'POST') throw new RequestError(405, 'Send operations with POST')
  const body = await readBody(request, mostBytes)
  // Any web page can make its visitors send other kinds, without asking whether it may.
  if (!request.headers['content-type']?.startsWith('application/json')) throw new RequestError(415, 'Send JSON')
  const envelope = readEnvelope(body)
  try {
    refuseOldBuild(region.settings, client, envelope.operationName)
    const caller = await authenticate(region, request.headers.authorization)
    sendJson(response, await operations.answer(envelope, { region, client, caller, waitedMs: envelope.waitedMs }))
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    sendJson(response, (await answerAgain(region, request.headers.authorization, envelope)) ?? { errors: [error] })
  }
}

function readEnvelope(body: Buffer): Envelope {
  let envelope: unknown
  try {
    envelope = JSON.parse(body.toString())
  } catch {
    throw new RequestError(400, 'The body is no JSON')
  }
  const { query, operationName, variables, extensions } = isJsonMap(envelope) ? envelope : {}
  if (typeof query !== 'string') throw new RequestError(400, 'The body has no "query"')
  if (operationName != null && typeof operationName !== 'string')
    throw new RequestError(400, '"operationName" is no text')
  if (variables != null && !isJsonMap(variables)) throw new RequestError(400, '"variables" is no object')
  const { waitedMs } = jsonMapOrEmpty(extensions)
  return {
    query,
    operationName: operationName ?? undefined,
    variables: variables ?? undefined,
    waitedMs: typeof waitedMs === 'number' ? waitedMs : undefined,
  }
}

function refuse(response: ServerResponse, error: unknown): void {
  if (response.destroyed) return // The caller hung up.
  if (response.headersSent) {
    response.destroy()
  } else if (error instanceof RequestError) {
    sendJson(response, { message: error.message }, error.status)
  } else {
    logFault('A request', error)
    sendJson(response, { message: 'Something went wrong on the server' }, 500)
  }
}
