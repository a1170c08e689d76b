import { spawn } from 'node:child_process'
import { WebSocket } from 'ws'
import type { Figures } from '../tools/figure.ts'
import { testPlayer } from './accounts/test-player.ts'
import { freePort, startPostgres, startRelay } from './testing/postgres.ts'
import { ask, device } from './testing/server.ts'

const connections = 1000
const subscriptions = 100
const wrongSignInsAMinute = 100
const silentMs = 30_000
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const login = 'mutation login($input: LoginInput!) { login(input: $input) { accessToken } }'
const register = 'mutation register($input: RegisterInput!) { register(input: $input) { accessToken } }'
const follow = 'subscription { matchEvents { type } }'
const viewer = 'query viewer { viewer { id } }'

export const figures: Figures = {
  /**
   * How long after a silence of its database the server answers a player, while somebody else wants 1,000 connections
   * with 100 subscriptions each for one account, and guesses 100 passwords a minute.
   */
  async 'server.under-attack'() {
    const postgres = await startPostgres()
    if (!postgres) {
      console.error('server.under-attack needs the programs of PostgreSQL')
      return undefined
    }
    const relay = await startRelay(postgres.port)
    const port = await freePort()
    const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
      env: {
        ...process.env,
        PORT: `${port}`,
        REGIONS: 'sg-main',
        DATABASE_URL: `postgres://postgres@localhost:${relay.port}/postgres`,
      },
      stdio: 'ignore',
    })
    const tell = (query: string, variables: object = {}, token?: string) =>
      ask({ port }, query, { ...variables }, { token }).catch(() => undefined)

    const { email, password } = testPlayer
    let attacker: string | undefined
    while (!attacker) {
      await pause(200)
      attacker = (await tell(login, { input: { email, password } }))?.data?.accessToken
    }
    const own = { email: `${device()}@example.org`, password: 'play-go-today', displayName: 'Mina' }
    const player = (await tell(register, { input: own }))?.data.accessToken

    let isOver = false
    const hold = async () => {
      while (!isOver) {
        const socket = new WebSocket(`ws://localhost:${port}/graphql/ws`)
        const payload = { protocolVersion: 2, Authorization: `Bearer ${attacker}` }
        const send = (message: object) => socket.send(JSON.stringify(message))
        socket.on('open', () => send({ type: 'connection_init', payload }))
        socket.once('message', () => {
          for (let id = 0; id < subscriptions; id++)
            send({ id: `${id}`, type: 'subscribe', payload: { query: follow } })
        })
        await new Promise<void>((closed) => socket.on('error', () => closed()).on('close', () => closed()))
        await pause(1000)
      }
    }
    for (let n = 0; n < connections; n++) void hold()
    const guess = () => void tell(login, { input: { email: `${device()}@example.org`, password: 'guessed-wrong' } })
    const guessing = setInterval(guess, 60_000 / wrongSignInsAMinute)
    const asking = setInterval(() => void tell(viewer, {}, player), 1000)

    await pause(5000)
    relay.fallSilent()
    await pause(silentMs)
    relay.workAgain()
    const start = performance.now()
    while (!(await tell(viewer, {}, player))?.data?.id) await pause(10)
    const value = performance.now() - start

    isOver = true
    clearInterval(guessing)
    clearInterval(asking)
    server.kill()
    relay.close()
    await postgres.stop()
    return { value, unit: 'ms' }
  },
}
