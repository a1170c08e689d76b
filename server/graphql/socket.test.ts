import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { pause } from '#core/alarm.ts'
import { matchTopic } from '../rooms/matchmaker.ts'
import { testPlayer } from '../test-player.ts'
import { ask, device } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer({ trustProxy: true })

async function signIn() {
  const own = device()
  const { data } = await ask(
    server.home,
    'mutation login($input: LoginInput!) { login(input: $input) { accessToken user { id } } }',
    { input: { email: testPlayer.email, password: testPlayer.password } },
    { device: own },
  )
  return { token: data.accessToken as string, id: data.user.id as string, device: own }
}

/** A connection without subprotocol, as the app opens it. */
function connect(token: string, protocolVersion = 2, lateMs = 0) {
  const socket = new WebSocket(`ws://localhost:${server.home.port}/graphql/ws`)
  const messages: { type: string; payload?: unknown }[] = []
  const wanted: (() => void)[] = []
  socket.on('message', (text) => {
    messages.push(JSON.parse(String(text)))
    wanted.shift()?.()
  })
  const send = (message: object) => socket.send(JSON.stringify(message))
  socket.on('open', async () => {
    await pause(lateMs)
    send({ type: 'connection_init', payload: { protocolVersion, Authorization: `Bearer ${token}` } })
  })
  const next = async () => {
    if (messages.length === 0) await new Promise<void>((arrived) => wanted.push(arrived))
    return messages.shift()!
  }
  return { socket, send, next }
}

const matchEvents = 'subscription MatchEvents { matchEvents { type ticketId status roomId session { id } } }'

test('a notice sent through the database reaches the player it is for, and nobody else', async () => {
  const player = await signIn()
  const { socket, send, next } = connect(player.token)
  expect(await next()).toEqual({ type: 'connection_ack' })
  send({ id: 'sub_1', type: 'subscribe', payload: { query: matchEvents, operationName: 'MatchEvents' } })
  send({ type: 'ping' })
  expect(await next()).toEqual({ type: 'pong' })

  const ready = { type: 'match.ready', ticketId: 't1', status: 'MATCHED', roomId: 'r1' }
  await server.home.events.send(matchTopic('somebody else'), { ...ready, ticketId: 't0' })
  await server.home.events.send(matchTopic(player.id), ready)
  expect(await next()).toEqual({
    id: 'sub_1',
    type: 'next',
    payload: { data: { matchEvents: { ...ready, session: null } } },
  })
  socket.close()
})

const { password } = testPlayer
test.each([
  ['the session', 'mutation logout { logout { ok } }'],
  [
    'the token, which a new password makes worthless',
    `mutation changePassword { changePassword(oldPassword: "${password}", newPassword: "${password}") { accessToken } }`,
  ],
  [
    'what the device had before it signed in again',
    `mutation login { login(input: { email: "${testPlayer.email}", password: "${password}" }) { accessToken } }`,
  ],
])('the connection ends with %s', async (_, mutation) => {
  const { token, device } = await signIn()
  const { socket, next } = connect(token)
  await next()
  const closed = once(socket, 'close')
  await ask(server.home, mutation, {}, { token, device })
  expect((await closed)[0]).toBe(4401)
})

test('a connection on a slow line stands, though its first message takes seconds', async () => {
  const { socket, next } = connect((await signIn()).token, 2, 4000)
  const closed = once(socket, 'close').then(([code]) => code)
  expect(await Promise.race([next(), closed])).toEqual({ type: 'connection_ack' })
  socket.close()
})

test('a connection also answers what an app asks there because its requests are silent', async () => {
  const player = await signIn()
  const { socket, send, next } = connect(player.token)
  await next()
  send({ id: 'query', type: 'subscribe', payload: { query: '{ viewer { id } }' } })
  expect(await next()).toMatchObject({ type: 'next', payload: { data: { viewer: { id: player.id } } } })
  expect(await next()).toEqual({ id: 'query', type: 'complete' })
  for (const [timeZone, hour] of [
    ['Pacific/Honolulu', 10],
    ['Asia/Tokyo', 15],
  ]) {
    const payload = { query: '{ businessDay { nextResetAt } }', extensions: { timeZone } }
    send({ id: 'day', type: 'subscribe', payload })
    const day = (await next()).payload as { data: { businessDay: { nextResetAt: string } } }
    expect(new Date(day.data.businessDay.nextResetAt).getUTCHours()).toBe(hour)
    await next()
  }
  const query = 'mutation cancelRematch { cancelRematch(offerId: "none") { id } }'
  send({ id: 'refused', type: 'subscribe', payload: { query } })
  const refused = [{ extensions: { code: 'REMATCH_NOT_FOUND' } }]
  expect(await next()).toMatchObject({ type: 'next', payload: { errors: refused } })
  socket.close()
})

test('a connection follows no more than an app needs', async () => {
  const { token } = await signIn()
  const { socket, send, next } = connect(token)
  await next()
  for (let n = 0; n <= 30; n++) send({ id: `sub_${n}`, type: 'subscribe', payload: { query: matchEvents } })
  expect(await next()).toMatchObject({ id: 'sub_30', payload: [{ extensions: { code: 'TOO_MANY_SUBSCRIPTIONS' } }] })
  socket.close()
})

test('one session holds a few connections, one network no more than a crowd', async () => {
  const { token } = await signIn()
  const open = Array.from({ length: 9 }, () => connect(token))
  const first = await Promise.race(open.map(async ({ socket }) => (await once(socket, 'close'))[0]))
  expect(first).toBe(4429)
  expect(open.filter(({ socket }) => socket.readyState === WebSocket.OPEN)).toHaveLength(8)
  for (const { socket } of open) socket.close()

  // All stay until the last one has its answer: what was opened is forgotten every few seconds, what is open is not.
  const crowd = await Promise.all(
    Array.from({ length: 320 }, async () => {
      const socket = new WebSocket(`ws://localhost:${server.home.port}/graphql/ws`, {
        headers: { 'X-Forwarded-For': '203.0.113.5' },
      })
      const [status] = await Promise.race([
        once(socket, 'open'),
        once(socket, 'unexpected-response').then(([, { statusCode }]) => [statusCode]),
      ])
      return { socket, status: status as number | undefined }
    }),
  )
  for (const { socket } of crowd) socket.on('error', () => {}).terminate()
  expect(crowd.filter(({ status }) => status === 429).length).toBeGreaterThanOrEqual(20)
  expect((await ask(server.home, 'query businessDay { businessDay { date } }')).code).toBeUndefined()
})

test('whoever sends what is no text is sent away without a word in the log', async () => {
  const log = vi.spyOn(console, 'error')
  const { socket } = connect((await signIn()).token)
  socket.once('message', () => socket.send(Buffer.of(255), { binary: false }))
  expect((await once(socket, 'close'))[0]).toBe(1007)
  expect(log).not.toHaveBeenCalled()
  log.mockRestore()
})

test.each([
  { why: 'a token of nobody', token: 'x.y.z', version: 2, code: 4403 },
  { why: 'an outdated app', token: 'x.y.z', version: 1, code: 4426 },
])('refuses $why', async ({ token, version, code }) => {
  const { socket } = connect(token, version)
  expect((await once(socket, 'close'))[0]).toBe(code)
})
