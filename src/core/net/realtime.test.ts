import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { JsonMap } from '../json.ts'
import { GraphqlWsClient, type Socket, type SubscriptionRequest } from './realtime.ts'
import { accessToken, testBackend } from './test-backend.ts'

/** The backend's end of a socket. */
class FakeSocket implements Socket {
  onopen: Socket['onopen'] = null
  onmessage: Socket['onmessage'] = null
  onclose: Socket['onclose'] = null
  readonly received: JsonMap[] = []
  isClosed = false

  constructor(readonly url: string) {}

  send(text: string) {
    this.received.push(JSON.parse(text))
  }

  close() {
    this.isClosed = true
  }

  say(message: JsonMap | string) {
    const data = typeof message === 'string' ? message : JSON.stringify(message)
    this.onmessage?.call(this as never, { data } as MessageEvent)
  }

  accept() {
    this.onopen?.call(this as never, {} as Event)
    this.say({ type: 'connection_ack' })
  }

  drop(code = 1006) {
    this.onclose?.call(this as never, { code } as CloseEvent)
  }

  /** The subscriptions asked for, without their ids. */
  get asked() {
    return this.received.filter(({ type }) => type === 'subscribe').map(({ payload }) => payload)
  }

  get lastId() {
    return this.received.findLast(({ type }) => type === 'subscribe')!.id as string
  }
}

const room: SubscriptionRequest<unknown> = {
  name: 'RoomChannel',
  document: 'subscription RoomChannel { room }',
  parse: ({ room }) => {
    if (room === 'broken') throw new Error('Unreadable')
    return room
  },
}

function setUp(secrets: Record<string, string> = { access_token: accessToken({ exp: 9e9 }) }) {
  const { api } = testBackend(() => 500, secrets)
  const sockets: FakeSocket[] = []
  const followRegion = vi.fn(async () => {})
  const client = new GraphqlWsClient(api, followRegion, (url) => {
    sockets.push(new FakeSocket(url))
    return sockets.at(-1)!
  })
  const events: unknown[] = []
  const listener = {
    next: (value: unknown) => events.push(value),
    error: (error: unknown) => events.push(`${error}`),
    complete: () => events.push('end'),
  }
  const connected = async () => {
    await vi.advanceTimersByTimeAsync(0)
    sockets.at(-1)!.accept()
    return sockets.at(-1)!
  }
  return { api, client, sockets, followRegion, events, listener, connected }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('live events', () => {
  it('greet with the token and ask once for what is wanted', async () => {
    const { client, listener, connected } = setUp()
    client.subscribe({ ...room, variables: { roomId: 'r' } }, listener)
    const socket = await connected()
    expect(socket.url).toBe('wss://api.kaloran.example/graphql/ws')
    expect(socket.received[0]).toEqual({
      type: 'connection_init',
      payload: {
        protocolVersion: 2,
        Authorization: expect.stringMatching(/^Bearer h\./),
        clientType: 'android',
        clientVersion: '1.3.0+70',
        clientChannel: 'WEBSITE',
        deviceId: expect.stringMatching(/^[0-9a-f]{32}$/),
      },
    })
    const { document: query, name: operationName } = room
    expect(socket.asked).toEqual([{ operationName, query, variables: { roomId: 'r' } }])
  })

  it('reach their listener, readable or not', async () => {
    const { client, listener, connected, events } = setUp()
    client.subscribe(room, listener)
    const socket = await connected()
    const id = socket.lastId
    socket.say('no json')
    socket.say({ type: 'next', id: 'other', payload: { data: { room: 0 } } })
    socket.say({ type: 'next', id, payload: { data: { room: 1 }, errors: [{ message: 'Half' }, { message: 'x' }] } })
    socket.say({ type: 'next', id, payload: { data: { room: 'broken' } } })
    socket.say({ type: 'error', id, payload: [{ message: 'A' }, {}] })
    socket.say({ type: 'complete', id })
    socket.say({ type: 'next', id, payload: { data: { room: 2 } } })
    expect(events).toEqual([
      1,
      'GraphqlWsError: Half',
      'Error: Unreadable',
      'GraphqlWsError: A',
      'GraphqlWsError: Subscription error',
      'end',
    ])
  })

  it('go on after a lost connection, from the last event seen', async () => {
    const { client, listener, connected } = setUp()
    let seen = 0
    client.subscribe({ ...room, variables: () => ({ afterSequence: seen }) }, listener)
    const leave = client.subscribe({ ...room, name: 'Left' }, listener)
    const first = await connected()
    seen = 7
    first.drop()
    leave()
    expect(client.status).toBe('disconnected')
    await vi.advanceTimersByTimeAsync(500)
    const second = await connected()
    expect(second.asked).toEqual([expect.objectContaining({ variables: { afterSequence: 7 } })])
  })

  it('tell the backend when nobody listens any more', async () => {
    const { client, listener, connected } = setUp()
    const leave = client.subscribe(room, listener)
    const socket = await connected()
    leave()
    leave()
    expect(socket.received.slice(2)).toEqual([{ id: socket.lastId, type: 'complete' }])
  })
})

describe('the connection', () => {
  it('is tried again after growing pauses', async () => {
    vi.spyOn(Math, 'random').mockReturnValue(0)
    const { client, sockets, listener } = setUp()
    client.subscribe(room, listener)
    await vi.advanceTimersByTimeAsync(0)
    for (const pause of [250, 450, 810, 1458, 2624, 4724, 7500, 7500]) {
      const count = sockets.length
      sockets.at(-1)!.drop()
      await vi.advanceTimersByTimeAsync(pause - 1)
      expect(sockets.length).toBe(count)
      await vi.advanceTimersByTimeAsync(1)
      expect(sockets.length).toBe(count + 1)
    }
  })

  it.each([
    ['never acknowledges', 4500, false],
    ['falls silent', 50_000, true],
  ])('is replaced when the backend %s', async (_, patience, accepts) => {
    const { client, sockets, listener, connected } = setUp()
    const heard: string[] = []
    client.statusChanges.listen((status) => heard.push(status))
    client.subscribe(room, listener)
    if (accepts) await connected()
    await vi.advanceTimersByTimeAsync(patience)
    expect([heard.slice(-2), sockets[0]!.isClosed, sockets.length]).toEqual([['disconnected', 'connecting'], true, 2])
  })

  it('is replaced soon when somebody asks whether it still hears, and keeps silent', async () => {
    const { client, sockets, listener, connected } = setUp()
    client.subscribe(room, listener)
    const socket = await connected()
    client.check()
    socket.say({ type: 'pong' })
    await vi.advanceTimersByTimeAsync(10_000)
    expect(sockets.length).toBe(1)
    client.check()
    await vi.advanceTimersByTimeAsync(2000)
    expect([socket.isClosed, sockets.length]).toEqual([true, 2])
  })

  it('is kept on a slow line, and replaced there as well once it is silent', async () => {
    const { client, sockets, listener } = setUp()
    client.subscribe(room, listener)
    await vi.advanceTimersByTimeAsync(0)
    const [socket] = sockets as [FakeSocket]
    socket.onopen?.call(socket as never, {} as Event)
    await vi.advanceTimersByTimeAsync(2500)
    socket.say({ type: 'connection_ack' })
    for (let i = 0; i < 20; i++) {
      client.check()
      await vi.advanceTimersByTimeAsync(2500)
      socket.say({ type: 'pong' })
    }
    expect(sockets.length).toBe(1)
    client.check()
    await vi.advanceTimersByTimeAsync(8000)
    expect([socket.isClosed, sockets.length]).toEqual([true, 2])
  })

  it('carries questions too, and asks them again on the next line until there is an answer', async () => {
    const { client, connected } = setUp()
    const end = new AbortController()
    const play = { name: 'playMove', document: 'mutation playMove { playMove }' }
    const answer = client.request(play, { vertex: 'C3' }, end.signal)
    const given = client.request({ ...play, name: 'passTurn' }, {}, end.signal)
    void given
    const first = await connected()
    first.drop()
    await vi.advanceTimersByTimeAsync(500)
    const second = await connected()
    expect(second.asked).toEqual(first.asked)
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    expect(second.asked[0]).toMatchObject({ variables: { vertex: 'C3' }, extensions: { timeZone } })
    const [{ id }] = second.received.filter(({ type }) => type === 'subscribe') as [JsonMap]
    second.say({ type: 'next', id, payload: { data: { playMove: 1 } } })
    second.say({ type: 'complete', id })
    expect(await answer).toEqual({ data: { playMove: 1 } })
    end.abort()
    expect(second.received.filter(({ type }) => type === 'complete')).toHaveLength(1)
  })

  it('stays while pings are answered, and answers them', async () => {
    const { client, sockets, listener, connected } = setUp()
    client.subscribe(room, listener)
    const socket = await connected()
    for (let i = 0; i < 5; i++) {
      await vi.advanceTimersByTimeAsync(25_000)
      expect(socket.received.at(-1)).toEqual({ type: 'ping' })
      socket.say({ type: 'pong' })
    }
    socket.say({ type: 'ping', payload: { at: 1 } })
    expect(socket.received.at(-1)).toEqual({ type: 'pong', payload: { at: 1 } })
    expect(sockets.length).toBe(1)
  })

  it('needs somebody who is signed in', async () => {
    const { client, sockets, listener, api } = setUp({})
    client.subscribe(room, listener)
    await vi.advanceTimersByTimeAsync(60_000)
    expect([client.status, sockets.length]).toEqual(['closed', 0])
    await api.tokens.saveTokens(accessToken({ exp: 9e9 }), 'r')
    client.subscribe(room, listener)
    await vi.advanceTimersByTimeAsync(0)
    expect(sockets.length).toBe(1)
  })

  it('waits for a session that cannot be refreshed just now', async () => {
    const { client, sockets, listener, api } = setUp({ refresh_token: 'r' })
    client.subscribe(room, listener)
    await vi.advanceTimersByTimeAsync(0)
    expect([client.status, sockets.length]).toEqual(['disconnected', 0])
    await api.tokens.saveTokens(accessToken({ exp: 9e9 }), 'r')
    await vi.advanceTimersByTimeAsync(1000)
    expect(sockets.length).toBe(1)
  })

  it('ends with the sign-out, even while it is being made', async () => {
    const { client, sockets, listener } = setUp()
    client.subscribe(room, listener)
    client.disconnect()
    await vi.advanceTimersByTimeAsync(60_000)
    expect([client.status, sockets.length]).toEqual(['closed', 0])
  })

  it('moves with the region', async () => {
    const { client, sockets, listener, connected, api, followRegion } = setUp()
    client.subscribe(room, listener)
    const first = await connected()
    first.drop(4421)
    expect(followRegion).toHaveBeenCalledOnce()
    await api.region.apply({ id: 'sg', apiOrigin: 'https://sg.kaloran.example', wsUrl: 'wss://sg.kaloran.example/ws' })
    await vi.advanceTimersByTimeAsync(0)
    expect(sockets.map(({ url }) => url)).toEqual([first.url, 'wss://sg.kaloran.example/ws'])
  })

  it('stops for a build that is too old', async () => {
    const { client, sockets, listener, connected, api } = setUp()
    const heard = vi.fn()
    api.apiClientUpgrade.listen(heard)
    client.subscribe(room, listener)
    const socket = await connected()
    socket.drop(4426)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(heard).toHaveBeenCalledWith({ code: 'PROTOCOL_UPGRADE_REQUIRED', requiredProtocolVersion: 3 })
    expect([client.status, sockets.length]).toEqual(['closed', 1])
  })
})
