import type { Server } from 'node:http'
import { execute, GraphQLError, subscribe } from 'graphql'
import { useServer as answerSockets } from 'graphql-ws/use/ws'
import { WebSocketServer } from 'ws'
import { type Caller, type Context, clientOf, groupsOf, readDeviceId } from '../context.ts'
import { authenticate, sessionTopic } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { asker } from '../turns.ts'
import { type Operations, told } from './execute.ts'
import { SocketLimits } from './socket-limits.ts'

const closeCodes = { missedEvents: 1012, sessionEnded: 4401, upgradeRequired: 4426, tooMany: 4429 }
const protocolVersion = 2
/** The app says who it is once it hears that the line stands: on a slow one that takes some seconds. */
const firstMessageMs = 10_000
/** On one connection. The app opens a handful. */
const mostSubscriptions = 30

interface Connection {
  context: Context & { readonly caller: Caller }
  forget: () => void
}

/**
 * Serves subscriptions at "/graphql/ws", and whatever else an app asks here because its requests get no answer. Returns
 * what closes the connections.
 */
export function serveSubscriptions(server: Server, region: Region, operations: Operations): () => Promise<void> {
  const limits = new SocketLimits((request) => clientOf(request, region.settings).address)
  const sockets = new WebSocketServer({
    server,
    path: '/graphql/ws',
    maxPayload: 64 * 1024,
    verifyClient: ({ req }, answer) => answer(limits.admits(req), 429, 'Too Many Requests'),
  })
  sockets.on('connection', (socket, request) => {
    const send = socket.send.bind(socket)
    Object.defineProperties(socket, {
      // The app asks for no subprotocol, graphql-ws insists on one; they speak the same messages.
      protocol: { value: 'graphql-transport-ws' },
      // That somebody hangs up in the middle of an answer is no fault to be noted.
      send: { value: (text: string, sent: () => void) => send(text, () => sent()) },
    })
    limits.watch(socket, request)
  })
  // The app connects anew by itself, and learns then what it missed: also that its session has ended.
  const stopHearing = region.events.onMissed(() => {
    for (const socket of sockets.clients) socket.close(closeCodes.missedEvents, 'Events were missed')
  })
  const { dispose } = answerSockets<Record<string, unknown>, Partial<Connection>>(
    {
      schema: operations.schema,
      connectionInitWaitTimeout: firstMessageMs,
      execute: (args) => operations.inTurn(args.contextValue as Context, async () => execute(args)),
      subscribe: (args) => operations.inTurn(args.contextValue as Context, () => subscribe(args)),
      async onConnect({ connectionParams = {}, extra }) {
        const { socket, request } = extra
        if (Number(connectionParams.protocolVersion) < protocolVersion) {
          socket.close(closeCodes.upgradeRequired, 'Upgrade required')
          return false
        }
        // Browsers can't set the header of a handshake, so the token comes again in the first message.
        const header = connectionParams.Authorization ?? request.headers.authorization
        const client = clientOf(request, region.settings)
        const caller = await asker
          .run(groupsOf({ client }), () => authenticate(region, header && String(header)))
          .catch(() => undefined)
        const hasHungUp = socket.readyState !== socket.OPEN // Nothing would ever end what begins below.
        if (!caller || hasHungUp) return false
        const deviceId = client.deviceId ?? readDeviceId(connectionParams.deviceId)
        extra.context = { region, caller, client: { ...client, deviceId } }
        const { id, sessionId, visit } = caller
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
      context({ extra: { context } }, _id, { extensions }) {
        const timeZone = extensions?.timeZone
        return typeof timeZone === 'string' ? { ...context, client: { ...context!.client, timeZone } } : context
      },
      onSubscribe({ subscriptions, extra }, _id, { query, operationName, variables }) {
        if (Object.keys(subscriptions).length > mostSubscriptions) {
          return [new Refusal('TOO_MANY_SUBSCRIPTIONS', 'This connection follows too much already')]
        }
        try {
          operations.enter(extra.context!)
          return {
            schema: operations.schema,
            document: operations.admit({ query, operationName: operationName ?? undefined }, extra.context!.caller),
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
  // Broken frames end a connection by themselves. Noting them would let anybody fill the log.
  sockets.on('connection', (socket) => socket.removeAllListeners('error').on('error', () => {}))
  return async () => {
    stopHearing()
    limits.close()
    await dispose()
    sockets.close()
  }
}
