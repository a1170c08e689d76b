import { spawn } from 'node:child_process'
import { pause } from '#core/alarm.ts'
import { ulid } from '#core/ids.ts'
import type { Figures } from '../tools/figure.ts'
import type { Attack, Target } from './testing/attack-process.ts'
import { freePort, startPostgres, startRelay } from './testing/postgres.ts'
import { type Asking, ask, device } from './testing/server.ts'

const silentMs = 30_000

const login = 'mutation login($input: LoginInput!) { login(input: $input) { accessToken } }'
const register = 'mutation register($input: RegisterInput!) { register(input: $input) { accessToken } }'
const visit =
  'mutation issueGuestToken($input: IssueGuestTokenInput!) { issueGuestToken(input: $input) { guestToken } }'
const viewer = 'query viewer { viewer { id } }'

type Tell = (query: string, variables?: object, asking?: Asking) => ReturnType<typeof ask>

/** Games as long as the server takes them. */
async function keepGames(tell: Tell, who: Asking) {
  const sgf = `(;GM[1]FF[4]SZ[19]RU[Chinese]KM[7.5]C[${'x'.repeat(19_900)}];B[ee];W[cc])`
  const keep =
    'mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) { updateGameRecord(id: $id, input: $input) { id } }'
  await Promise.all(Array.from({ length: 30 }, () => tell(keep, { id: ulid(), input: { sgf } }, who)))
}

/** A game between two accounts of one person, long enough to make long answers. */
async function playLongGame(tell: Tell, black: Asking, white: Asking): Promise<string> {
  const input = { mode: 'CASUAL', creatorColor: 'BLACK', boardSize: 19, rules: 'chinese' }
  const create =
    'mutation createRoomSession($input: CreateRoomSessionInput!) { createRoomSession(input: $input) { roomId } }'
  const { roomId } = (await tell(create, { input }, black)).data
  const invite = 'mutation createFriendRoomInvite($roomId: ID!) { createFriendRoomInvite(roomId: $roomId) }'
  const token = (await tell(invite, { roomId }, black)).data
  await tell('mutation joinFriendRoomInvite($token: String!) { joinFriendRoomInvite(token: $token) }', { token }, white)
  const ready = 'mutation setGameReady($input: SetGameReadyInput!) { setGameReady(input: $input) { id } }'
  for (const player of [black, white]) {
    await tell(ready, { input: { roomId, ready: true, startRevision: 2, idempotencyKey: 'ready' } }, player)
  }
  await pause(3500)
  const play = 'mutation playMove($input: PlayMoveInput!) { playMove(input: $input) { gameVersion } }'
  for (let move = 0; move < 280; move++) {
    const place = Math.floor(move / 2)
    const vertex = `${(move % 2 ? 'LMNOPQRST' : 'ABCDEFGH')[Math.floor(place / 18)]}${(place % 18) + 1}`
    const turn = { expectedMoveNo: move, expectedTurnSequence: move + 1, clientCommandId: `${move}` }
    await tell(play, { input: { roomId, vertex, ...turn } }, move % 2 ? white : black)
  }
  return roomId
}

export const figures: Figures = {
  /**
   * The longest that a player waits for an answer, also for the first one after a silence of the database, while
   * somebody else wants 1,000 connections with 100 subscriptions each, reads nothing on 50 others, asks for a long game
   * on 100 lines without end, and guesses passwords from a range of addresses as fast as they are refused. Before that,
   * three guests and ten accounts of one network do their worst: by live connections, long lists and huge pictures.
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
        TRUST_PROXY: '1',
        DATABASE_URL: `postgres://postgres@localhost:${relay.port}/postgres`,
      },
      stdio: 'ignore',
    })
    const tell: Tell = (query, variables = {}, asking = {}) => ask({ port }, query, { ...variables }, asking)
    const from = (address: string) => ({ 'X-Forwarded-For': address })
    const join = async (address: string): Promise<Asking & { email: string }> => {
      const asking = { device: device(), headers: from(address) }
      const email = `${asking.device}@example.org`
      const input = { email, password: 'play-go-today', displayName: 'Mina' }
      return { ...asking, email, token: (await tell(register, { input }, asking)).data.accessToken }
    }

    while (!(await tell('query businessDay { businessDay { date } }').catch(() => undefined))?.data) await pause(200)
    const [attacker, friend, player] = [await join('2001:db8::1'), await join('2001:db8::1'), await join('203.0.113.9')]
    const roomId = await playLongGame(tell, attacker, friend)
    const accounts = await Promise.all(Array.from({ length: 10 }, () => join('2001:db8::1')))
    await Promise.all(accounts.map((account) => keepGames(tell, account)))
    const guests = await Promise.all(
      Array.from({ length: 3 }, async () => {
        const guest = { device: device(), headers: from('2001:db8::1') }
        return { ...guest, token: (await tell(visit, { input: { installId: guest.device } }, guest)).data.guestToken }
      }),
    )

    const target: Target = { port, attacker, friend, roomId, accounts, guests }
    const attackWith = (...attacks: readonly Attack[]) =>
      spawn(process.execPath, ['--import', 'tsx', 'server/testing/attack-process.ts'], {
        env: { ...process.env, TARGET: JSON.stringify(target), ATTACKS: attacks.join() },
        stdio: 'ignore',
      })

    let longest = 0
    const measure = async (question: () => ReturnType<Tell>) => {
      const start = performance.now()
      let answer = await question().catch(() => undefined)
      while (!answer?.data) {
        await pause(10)
        answer = await question().catch(() => undefined)
      }
      longest = Math.max(longest, performance.now() - start)
      return answer.data
    }
    const crowd = attackWith('guests', 'feeds', 'accounts', 'pictures')
    for (let question = 0; question < 50; question++) {
      await measure(() => tell(viewer, {}, player))
      await pause(200)
    }
    crowd.kill('SIGKILL')
    console.log(`  ${Math.round(longest)} ms while a crowd from one network asks`)

    const attack = attackWith('connections', 'deaf', 'questions', 'guesses')
    let { token } = player
    const input = { email: player.email, password: 'play-go-today' }
    for (let second = 0; second < 10; second++) {
      await measure(() => tell(viewer, {}, { ...player, token }))
      token = (await measure(() => tell(login, { input }, { ...player, token: '' }))).accessToken
      await pause(1000)
    }
    const inPeace = longest
    relay.fallSilent()
    await pause(silentMs)
    relay.workAgain()
    await measure(() => tell(viewer, {}, { ...player, token }))

    attack.kill('SIGKILL')
    server.kill('SIGKILL')
    relay.close()
    await postgres.stop()
    console.log(`  ${Math.round(inPeace)} ms while the database answers`)
    return { value: longest, unit: 'ms' }
  },
}
