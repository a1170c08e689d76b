import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { formatPointLabel } from '#core/go/notation.ts'
import type { Figures } from '../../tools/figure.ts'
import { type GamesProcess, hearStones, playStone, startGamesProcess, watchStones } from '../testing/games.ts'
import type { NewGame } from '../testing/games-process.ts'
import { startPostgres } from '../testing/postgres.ts'

const rooms = 200
const movesInRoom = 60
const steadyMovesASecond = 50
const steadyMoves = 1500
const processes = 4

/** Every second row from the top, so that nothing is ever captured. */
const vertexOf = (move: number) => formatPointLabel(19, move % 19, 2 * Math.floor(move / 19))

/** Runs the same measurement against the embedded database, or against several processes on one PostgreSQL server. */
async function withServers<T>(
  count: number,
  work: (servers: readonly GamesProcess[]) => Promise<T>,
): Promise<T | undefined> {
  const postgres = count > 1 ? await startPostgres() : undefined
  if (count > 1 && !postgres) {
    console.error('This figure needs the programs of PostgreSQL')
    return undefined
  }
  const folder = mkdtempSync(path.join(tmpdir(), 'kaloran-rooms-'))
  const env = postgres
    ? { DATABASE_URL: `postgres://postgres@localhost:${postgres.port}/postgres` }
    : { DATA_FOLDER: path.join(folder, 'data') }
  const servers: GamesProcess[] = []
  for (let n = 0; n < count; n++) servers.push(await startGamesProcess(env))
  try {
    return await work(servers)
  } finally {
    await Promise.all(servers.map((server) => server.kill()))
    postgres?.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Moves that one process carries through in a second of its processor time, while everybody sees them. */
const moves = (count: number) => async () => {
  const value = await withServers(count, async (servers) => {
    const { games } = await servers[0]!.order({ games: rooms })
    const portOf = (index: number) => servers[index % count]!.port
    // The two players of one game are on different processes, where there are more.
    const sockets = await Promise.all(
      games.flatMap(({ roomId, black, white }, index) => [
        hearStones(portOf(index), black, roomId, () => {}),
        hearStones(portOf(index + 1), white, roomId, () => {}),
      ]),
    )
    const used = async () => {
      const replies = await Promise.all(servers.map((server) => server.order({})))
      return replies.reduce((sum, { cpuSeconds }) => sum + cpuSeconds, 0)
    }
    const play = async (from: number, to: number) =>
      Promise.all(
        games.map(async ({ roomId, black, white }, index) => {
          for (let move = from; move < to; move++) {
            const isBlack = move % 2 === 0
            const port = portOf(isBlack ? index : index + 1)
            const { code } = await playStone(port, isBlack ? black : white, roomId, vertexOf(move), move)
            if (code) throw new Error(`A move was refused: ${code}`)
          }
        }),
      )
    await play(0, 10)
    const before = await used()
    await play(10, movesInRoom)
    const seconds = (await used()) - before
    for (const socket of sockets) socket.terminate()
    return (rooms * (movesInRoom - 10)) / seconds
  })
  return value === undefined ? undefined : { value, unit: 'moves/s of processor time' }
}

/** From the moment a player's tap is sent to the stone at the other's, while 50 moves a second are played. */
const moveToOpponent = (count: number) => async () => {
  const value = await withServers(count, async (servers) => {
    const { games } = await servers[0]!.order({ games: 40 })
    const portOf = (index: number) => servers[index % count]!.port
    const sent = new Map<string, number>()
    const times: number[] = []
    const sockets = await Promise.all(
      games.flatMap(({ roomId, black, white }, index) =>
        [black, white].map((player, side) =>
          hearStones(portOf(index + side), player, roomId, (vertex) => {
            const key = `${roomId} ${vertex} ${side}`
            const start = sent.get(key)
            if (start !== undefined) times.push(performance.now() - start)
          }),
        ),
      ),
    )
    const turns = games.map(() => Promise.resolve())
    const start = performance.now()
    for (let n = 0; n < steadyMoves; n++) {
      const wait = start + (n * 1000) / steadyMovesASecond - performance.now()
      if (wait > 0) await new Promise((resolve) => setTimeout(resolve, wait))
      const index = n % games.length
      const move = Math.floor(n / games.length)
      const { roomId, black, white } = games[index]!
      const side = move % 2
      turns[index] = turns[index]!.then(async () => {
        const vertex = vertexOf(move)
        sent.set(`${roomId} ${vertex} ${1 - side}`, performance.now())
        await playStone(portOf(index + side), side === 0 ? black : white, roomId, vertex, move)
      })
    }
    await Promise.all(turns)
    for (const socket of sockets) socket.terminate()
    times.sort((a, b) => a - b)
    const slowest = times[Math.floor(times.length * 0.99)]!
    console.log(`  99th percentile ${slowest.toFixed(1)} ms of ${times.length} moves`)
    return times[Math.floor(times.length / 2)]!
  })
  return value === undefined ? undefined : { value, unit: 'ms' }
}

const watchers = 300
const watchedMoves = 90

/** From the tap to the opponent, in a game that a hall full of people watches; without them for comparison. */
async function watchedMove() {
  const folder = mkdtempSync(path.join(tmpdir(), 'kaloran-watched-'))
  const server = await startGamesProcess({ DATA_FOLDER: path.join(folder, 'data'), WATCH_DELAY: '1' })
  try {
    // Those who play the other games watch the first.
    const { games } = await server.order({ games: 1 + watchers / 2 })
    const [{ roomId, black, white }, ...others] = games as [NewGame, ...NewGame[]]
    const { port } = server
    let sentAt = 0
    let times: number[] = []
    const arrived = () => void times.push(performance.now() - sentAt)
    const players = [await hearStones(port, black, roomId, () => {}), await hearStones(port, white, roomId, arrived)]
    let seen = 0
    const playOn = async (from: number) => {
      times = []
      for (let move = from; move < from + watchedMoves; move++) {
        // Not in step with what the watchers are told.
        await new Promise((resolve) => setTimeout(resolve, 60 + 80 * Math.random()))
        sentAt = performance.now()
        await playStone(port, move % 2 === 0 ? black : white, roomId, vertexOf(move), move)
      }
      times.sort((a, b) => a - b)
      const [median, slowest] = [0.5, 0.99].map((share) => times[Math.floor(times.length * share)]!)
      return { median: median!, slowest: slowest! }
    }
    const alone = await playOn(0)
    const audience = await Promise.all(
      others.flatMap(({ black: one, white: other }) =>
        [one, other].map((watcher) => watchStones(port, watcher, games[0]!, () => seen++)),
      ),
    )
    seen = 0
    const watched = await playOn(watchedMoves)
    await new Promise((resolve) => setTimeout(resolve, 2000))
    if (seen < watchers * watchedMoves) throw new Error(`The watchers saw ${seen} stones only`)
    console.log(
      `  alone ${alone.median.toFixed(1)} ms, 99th percentile ${alone.slowest.toFixed(1)} ms; watched ${watched.slowest.toFixed(1)} ms`,
    )
    for (const socket of [...players, ...audience]) socket.terminate()
    return { value: watched.median, unit: 'ms' }
  } finally {
    await server.kill()
    rmSync(folder, { recursive: true, force: true })
  }
}

export const figures: Figures = {
  'room.moves': moves(1),
  'room.move-to-opponent': moveToOpponent(1),
  'room.watched': watchedMove,
  'room.moves-on-postgres': moves(processes),
  'room.move-to-opponent-on-postgres': moveToOpponent(processes),
}
