import type { IncomingMessage, Server } from 'node:http'
import { execute, GraphQLError, subscribe } from 'graphql'
import { useServer as answerSockets } from 'graphql-ws/use/ws'
import { WebSocketServer } from 'ws'
import { type Caller, type Client, type Context, clientOf, readDeviceId } from '../context.ts'
import { authenticate, sessionTopic } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { type Operations, told } from './execute.ts'
import { SocketLimits } from './socket-limits.ts'

const closeCodes = { missedEvents: 1012, sessionEnded: 4401, upgradeRequired: 4426, tooMany: 4429 }
const protocolVersion = 2
/** On one connection. The app opens a handful. */
const mostSubscriptions = 30

interface Connection {
  caller: Caller
  client: Client
  forget: () => void
}

/**
 * Serves subscriptions at "/graphql/ws", and whatever else an app asks here because its requests get no answer. Returns
 * what closes the connections.
 */
export function serveSubscriptions(server: Server, region: Region, operations: Operations): () => Promise<void> {
  const describe = ({ headers, socket }: IncomingMessage) =>
    clientOf(headers, socket.remoteAddress ?? '', region.settings.trustProxy)
  const limits = new SocketLimits((request) => describe(request).address)
  const sockets = new WebSocketServer({
    server,
    path: '/graphql/ws',
    maxPayload: 64 * 1024,
    verifyClient: ({ req }, answer) => answer(limits.admits(req), 429, 'Too Many Requests'),
  })
  sockets.on('connection', (socket, request) => {
    // The app asks for no subprotocol, graphql-ws insists on one; they speak the same messages.
    Object.defineProperty(socket, 'protocol', { value: 'graphql-transport-ws' })
    limits.watch(socket, request)
  })
  // The app connects anew by itself, and learns then what it missed: also that its session has ended.
  const stopHearing = region.events.onMissed(() => {
    for (const socket of sockets.clients) socket.close(closeCodes.missedEvents, 'Events were missed')
  })
  const { dispose } = answerSockets<Record<string, unknown>, Partial<Connection>>(
    {
      schema: operations.schema,
      execute,
      subscribe,
      async onConnect({ connectionParams = {}, extra }) {
        const { socket, request } = extra
        if (Number(connectionParams.protocolVersion) < protocolVersion) {
          socket.close(closeCodes.upgradeRequired, 'Upgrade required')
          return false
        }
        // Browsers can't set the header of a handshake, so the token comes again in the first message.
        const header = connectionParams.Authorization ?? request.headers.authorization
        extra.caller = await authenticate(region, header && String(header)).catch(() => undefined)
        const hasHungUp = socket.readyState !== socket.OPEN // Nothing would ever end what begins below.
        if (!extra.caller || hasHungUp) return false
        const client = describe(request)
        extra.client = { ...client, deviceId: client.deviceId ?? readDeviceId(connectionParams.deviceId) }
        const { id, sessionId, visit } = extra.caller
        const leave = limits.enter(sessionId ?? id)
        if (!leave) {
          socket.close(closeCodes.tooMany, 'Too many connections')
          return false
        }
        const stop =
          sessionId &&
          (visit?.home ?? region).events.hear(sessionTopic(sessionId), () =>
            socket.close(closeCodes.sessionEnded, 'Session ended'),
          )
        extra.forget = () => {
          leave()
          if (stop) stop()
        }
        return true
      },
      onClose: ({ extra }) => extra.forget?.(),
      context: ({ extra: { caller, client } }): Context => ({ region, caller, client: client! }),
      onSubscribe({ subscriptions, extra }, _id, { query, operationName, variables }) {
        if (Object.keys(subscriptions).length > mostSubscriptions) {
          return [new Refusal('TOO_MANY_SUBSCRIPTIONS', 'This connection follows too much already')]
        }
        try {
          operations.enter(extra.caller!)
          return {
            schema: operations.schema,
            document: operations.admit({ query, operationName: operationName ?? undefined }, extra.caller),
            operationName,
            variableValues: variables,
          }
        } catch (error) {
          return [error instanceof GraphQLError ? error : new GraphQLError('The subscription cannot be read')]
        }
      },
      onNext: (_context, _id, _payload, _args, { errors, ...answer }) =>
        errors && { ...answer, errors: errors.map((error) => told(error).toJSON()) },
      onError: (_context, _id, _payload, errors) => errors.map((error) => told(error as GraphQLError)),
    },
    sockets,
  )
  return async () => {
    stopHearing()
    limits.close()
    await dispose()
    sockets.close()
  }
}
