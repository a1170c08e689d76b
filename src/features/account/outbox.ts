import { provider } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { type Outbox, Outboxes, type Sending } from '#core/outbox.ts'
import { filesProvider } from '#core/platform/files.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { sessionControllerProvider } from './session.ts'

export const outboxesProvider = provider(
  (get) =>
    new Outboxes({
      api: get(apiClientProvider),
      files: get(filesProvider),
      reconnection: get(reconnectionProvider),
      session: get(sessionControllerProvider),
    }),
)

/**
 * Where a feature puts what the server must hear of, whatever happens to the network or the app:
 *
 *     export const lessonResultsProvider = outbox('lessons', { operation: completeLesson, parse: parseCompletion })
 *
 *     const settled = await get(lessonResultsProvider).add({ lessonId, stars })
 *     if (!settled) say('yourResultIsWaiting')
 *
 * The server does each once by its key: see `server/commands.ts`. The name is that of a file on the device.
 */
export const outbox = <Input, Answer>(name: string, sending: Sending<Input, Answer>) =>
  provider((get): Outbox<Input, Answer> => get(outboxesProvider).open(name, sending))
