import { type ChildProcess, spawn } from 'node:child_process'
import { WebSocket } from 'ws'
import { pause } from '#core/alarm.ts'
import type { NewGame, Order } from './games-process.ts'
import { type Answer, ask } from './server.ts'

interface Reply {
  readonly id: number
  readonly port: number
  readonly games: readonly NewGame[]
  /** What the process has used of the processors since it began. */
  readonly cpuSeconds: number
}

/** A server in a process of its own, on a folder or a PostgreSQL server. */
export async function startGamesProcess(env: NodeJS.ProcessEnv) {
  const child: ChildProcess = spawn(process.execPath, ['--import', 'tsx', 'server/testing/games-process.ts'], {
    env: { ...process.env, PORT: '0', REGIONS: 'sg-main', TRUST_PROXY: '1', HOUSE_PLAYERS: '0', ...env },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  const waiting = new Map<number, (reply: Reply) => void>()
  child.on('message', (reply: Reply) => waiting.get(reply.id)?.(reply))
  const reply = (id: number) => new Promise<Reply>((resolve) => waiting.set(id, resolve))
  let orders = 0
  const failed = new Promise<never>((_, reject) => {
    child.once('exit', (code) => reject(new Error(`The server ended with ${code} before it had begun`)))
  })
  const { port } = await Promise.race([reply(0), failed])
  failed.catch(() => {})
  return {
    port,
    order(order: Omit<Order, 'id'>): Promise<Reply> {
      const id = ++orders
      const answer = reply(id)
      child.send({ id, ...order })
      return answer
    },
    /** The process stands still for a while, as on a machine that has no time for it. */
    async freeze(milliseconds: number) {
      child.kill('SIGSTOP')
      await pause(milliseconds)
      child.kill('SIGCONT')
    },
    /** Ends the process as a crash does. */
    kill: () =>
      new Promise<void>((resolve) => {
        child.once('exit', () => resolve())
        child.kill('SIGKILL')
      }),
  }
}

export type GamesProcess = Awaited<ReturnType<typeof startGamesProcess>>
type Somebody = NewGame['black']

/** Plays a stone as the app does. */
export const playStone = (
  port: number,
  player: Somebody,
  roomId: string,
  vertex: string,
  moveNo: number,
): Promise<Answer> =>
  ask(
    { port },
    `mutation playMove($input: PlayMoveInput!) { playMove(input: $input) {
      eventSequence gameVersion turnSequence clientCommandId move { moveNo color vertex pass captured playedAt }
      state { boardSize board moveNo turnSequence toPlay phase clock { blackMainMs whiteMainMs runningColor } } } }`,
    {
      input: {
        roomId,
        vertex,
        expectedMoveNo: moveNo,
        expectedTurnSequence: moveNo + 1,
        clientCommandId: `${roomId}-${moveNo}`,
      },
    },
    player,
  )

type Told = { type: string; move?: { vertex?: string }; snapshot?: object } | undefined

/** Follows a room on a connection of its own, from an address of its own. */
function followRoom(port: number, player: Somebody, query: string, variables: object, heard: (event: Told) => void) {
  const address = Array.from({ length: 3 }, () => Math.floor(Math.random() * 250) + 1).join('.')
  const socket = new WebSocket(`ws://localhost:${port}/graphql/ws`, { headers: { 'X-Forwarded-For': `10.${address}` } })
  const send = (message: object) => socket.send(JSON.stringify(message))
  socket.on('open', () =>
    send({ type: 'connection_init', payload: { protocolVersion: 2, Authorization: `Bearer ${player.token}` } }),
  )
  return new Promise<WebSocket>((resolve, reject) => {
    socket.on('error', reject)
    socket.on('message', (text) => {
      const message = JSON.parse(String(text))
      if (message.type === 'connection_ack') send({ id: '1', type: 'subscribe', payload: { query, variables } })
      const { roomChannel, spectateChannel } = message.payload?.data ?? {}
      const event = roomChannel ?? spectateChannel
      if (event) resolve(socket)
      heard(event)
    })
  })
}

const eventFields = `sequence type
  state { boardSize board moveNo turnSequence toPlay phase clock { blackMainMs whiteMainMs runningColor } }
  move { moveNo vertex }`

/** Hears of every stone in the room, as the other player's app does. */
export const hearStones = (
  port: number,
  player: Somebody,
  roomId: string,
  heard: (vertex: string) => void,
): Promise<WebSocket> =>
  followRoom(
    port,
    player,
    `subscription RoomChannel($roomId: ID!) { roomChannel(roomId: $roomId) { ${eventFields} } }`,
    { roomId },
    (event) => event?.move?.vertex && heard(event.move.vertex),
  )

/** Watches a game of others by its link. */
export const watchStones = (
  port: number,
  player: Somebody,
  { roomId, watchToken: token }: Pick<NewGame, 'roomId' | 'watchToken'>,
  heard: (vertex: string) => void,
): Promise<WebSocket> =>
  followRoom(
    port,
    player,
    `subscription SpectateChannel($roomId: ID!, $token: String!) {
      spectateChannel(roomId: $roomId, token: $token) { ${eventFields} } }`,
    { roomId, token },
    (event) => event?.move?.vertex && heard(event.move.vertex),
  )
