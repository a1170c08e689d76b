import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, describe, expect, test, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import type { Database } from '../database/database.ts'
import { openEmbedded } from '../database/embedded.ts'
import { openPostgres } from '../database/postgres.ts'
import { emptyFiles } from '../testing/database.ts'
import { type GamesProcess, hearStones, playStone, startGamesProcess } from '../testing/games.ts'
import type { NewGame } from '../testing/games-process.ts'
import { startPostgres, startRelay } from '../testing/postgres.ts'
import { ask } from '../testing/server.ts'

// Each starts two servers of its own.
vi.setConfig({ testTimeout: 180_000 })

const folder = mkdtempSync(path.join(tmpdir(), 'kaloran-processes-'))
const postgres = await startPostgres()
afterAll(() => {
  postgres?.stop()
  rmSync(folder, { recursive: true, force: true })
})

const roomText = `query gameSession($roomId: ID!) { gameSession(roomId: $roomId) {
  status moves { vertex } lastEventSequence clock { blackMainMs whiteMainMs runningColor } } }`
const look = async ({ port }: GamesProcess, player: NewGame['black'], roomId: string) =>
  (await ask({ port }, roomText, { roomId }, player)).data

const vertices = ({ moves }: { moves: { vertex: string }[] }) => moves.map(({ vertex }) => vertex).join(' ')

test("a process killed in the middle of a game goes on with it, and nobody's clock ran meanwhile", async () => {
  const env = { DATA_FOLDER: path.join(folder, 'data') }
  await (await openEmbedded(env.DATA_FOLDER, await emptyFiles())).close()
  const first = await startGamesProcess(env)
  const { games } = await first.order({ games: 1, boardSize: 9 })
  const { roomId, black, white } = games[0]!
  await playStone(first.port, black, roomId, 'C3', 0)
  // It may have been written down or not; the app sends it again.
  const onTheWay = playStone(first.port, white, roomId, 'G7', 1).catch(() => undefined)
  const before = await look(first, black, roomId)
  await Promise.all([first.kill(), onTheWay])
  const files = await openEmbedded(env.DATA_FOLDER)
  await moveBackAnHour(files.schema('sg_main'))
  await files.close()

  const second = await startGamesProcess(env)
  const again = await playStone(second.port, white, roomId, 'G7', 1)
  expect(again.data).toMatchObject({ move: { moveNo: 2, vertex: 'G7' } })
  const after = await look(second, black, roomId)
  expect(vertices(after)).toBe('C3 G7')
  expect(after.clock.whiteMainMs).toBeGreaterThan(before.clock.whiteMainMs - 10_000)
  expect((await playStone(second.port, black, roomId, 'D4', 2)).code).toBeUndefined()
  await second.kill()
})

/** As if nobody had started the server again for so long. */
async function moveBackAnHour(database: Database) {
  await database.query(`update room_pulse set beat_at = beat_at - interval '1 hour'`)
  await database.query(
    `update rooms set due_at = due_at - interval '1 hour', state = jsonb_set(state::jsonb, '{running,since}',
       to_jsonb((state::jsonb -> 'running' ->> 'since')::bigint - 3600000))::text
     where closed_at is null`,
  )
}

test.skipIf(!postgres).each(['database', 'process'] as const)(
  'nobody loses on time while the %s stands still',
  async (what) => {
    const relay = await startRelay(postgres!.port)
    const url = `postgres://postgres@localhost:${relay.port}/postgres`
    const server = await startGamesProcess({ DATABASE_URL: url, GAME_TIME: '0+1x9' })
    const { games } = await server.order({ games: 1, boardSize: 9 })
    const { roomId, black, white } = games[0]!
    await playStone(server.port, black, roomId, 'C3', 0)
    if (what === 'process') await server.freeze(12_000)
    else {
      relay.fallSilent()
      await pause(12_000)
      relay.workAgain()
    }
    // As an app does that gets no answer, or a fault.
    const play = () => playStone(server.port, white, roomId, 'G7', 1)
    await expect.poll(async () => (await play()).data?.move.vertex, { timeout: 15_000 }).toBe('G7')
    expect((await playStone(server.port, black, roomId, 'G3', 2)).code).toBeUndefined()
    await server.kill()
    relay.close()
  },
)

describe.skipIf(!postgres)('two processes on one database', () => {
  const url = `postgres://postgres@localhost:${postgres?.port}/postgres`

  test('serve the players of one game, and the one goes on when the other dies', async () => {
    const [left, right] = [
      await startGamesProcess({ DATABASE_URL: url }),
      await startGamesProcess({ DATABASE_URL: url }),
    ]
    const { games } = await left.order({ games: 1, boardSize: 9 })
    const { roomId, black, white } = games[0]!
    const heard: string[] = []
    await hearStones(right.port, white, roomId, (vertex) => heard.push(vertex))
    await playStone(left.port, black, roomId, 'C3', 0)
    await expect.poll(() => heard).toEqual(['C3'])

    // Both send the same move at once, as an app does that lost its answer and found another way in.
    const both = await Promise.all([left, right].map(({ port }) => playStone(port, white, roomId, 'G7', 1)))
    const [one, other] = both.map(({ data }) => [data.eventSequence, data.move, data.state.board])
    expect(one).toEqual(other)
    await left.kill()
    expect((await playStone(right.port, black, roomId, 'G3', 2)).code).toBeUndefined()
    expect(vertices(await look(right, white, roomId))).toBe('C3 G7 G3')
    await right.kill()
  })

  test('have one time, whatever date their machines have, and none passes while both stand still or start again', async () => {
    const behind = `const { now } = Date; Date.now = () => now() - 40000;
      Object.defineProperty(performance, 'timeOrigin', { value: performance.timeOrigin - 40000 })`
    const env = { DATABASE_URL: url, GAME_TIME: '60' }
    const wrong = { ...env, NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(behind)}` }
    const [left, right] = [await startGamesProcess(wrong), await startGamesProcess(env)]
    const { games } = await left.order({ games: 1, boardSize: 9 })
    const { roomId, black, white } = games[0]!
    for (const [moveNo, vertex] of ['C3', 'G7', 'G3', 'C7'].entries()) {
      const [player, { port }] = moveNo % 2 ? [white, right] : [black, left]
      expect((await playStone(port, player, roomId, vertex, moveNo)).code).toBeUndefined()
    }
    const timeLeft = async (server: GamesProcess) => (await look(server, black, roomId)).clock.blackMainMs
    const before = await timeLeft(right)
    expect(before).toBeGreaterThan(50_000)
    await Promise.all([left.freeze(3000), right.freeze(3000)])
    await expect.poll(() => timeLeft(right), { timeout: 2000 }).toBeGreaterThan(before - 2000)
    await Promise.all([left.kill(), right.kill()])
    const next = await startGamesProcess(wrong)
    expect(await timeLeft(next)).toBeGreaterThan(before - 2000)
    await next.kill()
  })

  test('take no time from the players of the one that stands still alone', async () => {
    const env = { DATABASE_URL: url, GAME_TIME: '0+1x4' }
    const [left, right] = [await startGamesProcess(env), await startGamesProcess(env)]
    const { games } = await right.order({ games: 2, boardSize: 9 })
    const resume = `mutation resumeRoom($input: ResumeRoomInput!) { resumeRoom(input: $input) { status } }`
    for (const { roomId, black, white } of games) {
      await ask(left, resume, { input: { roomId, deviceId: 'run' } }, black)
      await ask(right, resume, { input: { roomId, deviceId: 'run' } }, white)
    }
    const [thinking, waiting] = games as [NewGame, NewGame]
    await playStone(left.port, waiting.black, waiting.roomId, 'C3', 0)
    const frozen = left.freeze(8000)
    const statusOf = async ({ roomId, white }: NewGame) => (await look(right, white, roomId)).status
    // Who is served by the other one has no more time than ever.
    await expect.poll(() => statusOf(waiting), { timeout: 7000 }).toBe('ABORTED')
    await frozen
    expect((await playStone(left.port, thinking.black, thinking.roomId, 'C3', 0)).code).toBeUndefined()
    expect(await statusOf(thinking)).toBe('PLAYING')
    await Promise.all([left.kill(), right.kill()])
  })

  test('start together after an outage and end no game by time', async () => {
    const first = await startGamesProcess({ DATABASE_URL: url })
    const { games } = await first.order({ games: 200, boardSize: 9 })
    await first.kill()
    const server = openPostgres(url)
    const database = server.schema('sg_main')
    await moveBackAnHour(database)

    const both = await Promise.all([1, 2].map(() => startGamesProcess({ DATABASE_URL: url })))
    const ended = 'select count(*)::int as count from rooms where closed_at is not null and id = any($1::text[])'
    const ids = games.map(({ roomId }) => roomId)
    expect(await database.query(ended, [ids])).toEqual([{ count: 0 }])
    await Promise.all(both.map((one) => one.kill()))
    await server.close()
  })
})
