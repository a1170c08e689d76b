import { randomBytes } from 'node:crypto'
import { WebSocket } from 'ws'
import type { Client } from '../context.ts'
import { createAccount } from '../players/players.ts'
import { openSession } from '../players/sessions.ts'
import type { Region } from '../region.ts'
import { readSettings, type Settings } from '../settings.ts'
import { start } from '../start.ts'
import { openTestDatabase } from './database.ts'
import { freePort } from './postgres.ts'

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
  /** So long the device has kept it for want of a network. */
  readonly waitedMs?: number
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>

let started = 0

/** Ports that no system gives away by itself: a server that ends finds its own free again. */
const portsOfOwn = () => 11_000 + 20 * (process.pid % 1000) + 4 * (started++ % 5)

/** A server with its regions on free ports, in front of a database in memory. */
export async function startTestServer(settings: Partial<Settings> = {}) {
  const database = await openTestDatabase()
  const begin = (port: number) => start({ ...readSettings({}), port, passwordCost: 2, ...settings }, database)
  let server = await begin(await freePort(portsOfOwn()))
  return {
    get regions() {
      return server.regions
    },
    get home() {
      return server.regions[0]!
    },
    /** Ends it and starts it anew at the same place, with all that it has kept. */
    async restart() {
      const { port } = server.regions[0]!
      await server.close()
      server = await begin(await freePort(port))
    },
    async close() {
      await server.close()
      await database.close()
    },
  }
}

export const device = () => randomBytes(16).toString('hex')

/** Sends one operation over HTTP, as the app does. Without a device it comes from a new one each time. */
export async function ask(
  region: Pick<Region, 'port'>,
  query: string,
  variables: Record<string, unknown> = {},
  { token, device: deviceId = device(), headers, waitedMs }: Asking = {},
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
    body: JSON.stringify({ operationName, query, variables, extensions: { waitedMs } }),
  })
  const { data, errors } = (await response.json()) as Answer
  return { data: data?.[operationName], errors, code: errors?.[0]?.extensions.code as string | undefined }
}

/** Somebody new who has signed in, to be handed to `ask` and `follow`. */
export async function newPlayer(region: Region, { name = 'Ken', rank = '10k' } = {}) {
  const own = device()
  const client: Client = {
    address: '127.0.0.1',
    host: 'localhost',
    secure: false,
    deviceId: own,
    type: 'android',
    label: 'Test',
    languages: 'en',
  }
  const { id } = await createAccount(region, {
    email: `${own}@example.org`,
    emailVerified: true,
    displayName: name,
  })
  await region.database.query('update players set go_rank = $2, rank_version = 1 where id = $1', [id, rank])
  const { accessToken } = await openSession(region, id, client, 'PASSWORD')
  return { id, name, token: accessToken, device: own }
}

/** Subscribes over a connection of its own, as the app does. Once this answers, no event is missed. */
export async function follow(region: Region, query: string, variables: Record<string, unknown>, { token }: Asking) {
  const socket = new WebSocket(`ws://localhost:${region.port}/graphql/ws`)
  const arrived: { type: string; payload?: { data?: Record<string, unknown> } }[] = []
  const waiting: (() => void)[] = []
  socket.on('message', (text) => {
    arrived.push(JSON.parse(String(text)))
    waiting.shift()?.()
  })
  const message = async () => {
    if (arrived.length === 0) await new Promise<void>((resolve) => waiting.push(resolve))
    return arrived.shift()!
  }
  const send = (value: object) => socket.send(JSON.stringify(value))
  await new Promise((open) => socket.on('open', open))
  send({ type: 'connection_init', payload: { protocolVersion: 2, Authorization: `Bearer ${token}` } })
  await message()
  send({ id: '1', type: 'subscribe', payload: { query, variables } })
  send({ type: 'ping' })
  const reply = await message()
  if (reply.type !== 'pong') throw new Error(`The subscription was refused: ${JSON.stringify(reply.payload)}`)
  return {
    /** What the next event tells. */
    async next() {
      const { payload } = await message()
      if (!payload?.data) throw new Error(`The subscription failed: ${JSON.stringify(payload)}`)
      return Object.values(payload.data)[0]
    },
    close: () => socket.close(),
  }
}
