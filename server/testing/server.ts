import { randomBytes } from 'node:crypto'
import type { Region } from '../region.ts'
import { readSettings, type Settings } from '../settings.ts'
import { start } from '../start.ts'
import { openTestDatabase } from './database.ts'

export interface Answer {
  // biome-ignore lint/suspicious/noExplicitAny: tests look into answers of every shape
  readonly data: any
  readonly code?: string
  readonly errors?: readonly { message: string; extensions: Record<string, unknown> }[]
}

export interface Asking {
  readonly token?: string
  readonly device?: string
  readonly headers?: Record<string, string>
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>

/** A server with its regions on free ports, in front of a database in memory. */
export async function startTestServer(settings: Partial<Settings> = {}) {
  const database = await openTestDatabase()
  const server = await start({ ...readSettings({}), port: 0, passwordCost: 2, ...settings }, database)
  return {
    regions: server.regions,
    home: server.regions[0]!,
    async close() {
      await server.close()
      await database.close()
    },
  }
}

export const device = () => randomBytes(16).toString('hex')

/** Sends one operation over HTTP, as the app does. Without a device it comes from a new one each time. */
export async function ask(
  region: Region,
  query: string,
  variables: Record<string, unknown> = {},
  { token, device: deviceId = device(), headers }: Asking = {},
): Promise<Answer> {
  const operationName = /(?:query|mutation)\s+(\w+)/.exec(query)?.[1] ?? ''
  const response = await fetch(`http://localhost:${region.port}/graphql`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'X-Device-Id': deviceId,
      'X-Client-Type': 'android',
      ...(token && { Authorization: `Bearer ${token}` }),
      ...headers,
    },
    body: JSON.stringify({ operationName, query, variables }),
  })
  const { data, errors } = (await response.json()) as Answer
  return { data: data?.[operationName], errors, code: errors?.[0]?.extensions.code as string | undefined }
}
