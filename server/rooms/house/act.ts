import { pause } from '#core/alarm.ts'
import { boardPointOf } from '#core/engine/analysis.ts'
import type { EngineClient } from '#core/engine/engine-client.ts'
import { winRateFor } from '#core/engine/review-formulas.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { levelOfRank } from '#engine/levels.ts'
import type { Region } from '../../region.ts'
import { roomsOf } from '../all.ts'
import { fewestMoves } from '../game/finish.ts'
import { type HouseTask, houseTasks } from '../game/house.ts'
import { answerNegotiation, isAsked } from '../game/negotiation.ts'
import { playMove, resign } from '../game/play.ts'
import { isRated, labelOf, type Room, type Seat } from '../game/room.ts'
import { confirmScore, leaderOf, proposeAgain, proposeScore, scored } from '../game/scoring.ts'
import { isLikelyWinner, judge, think } from '../judge.ts'
import { steadyNow } from '../steady-now.ts'
import { clearingMove } from './clearing.ts'
import { kindOf, paceOf } from './pace.ts'

/** For so long a task is left to the process that has begun it, which says again and again that it is still there. */
const leaseMs = 5000
const busy = new Set<string>()

/** Does the next thing that one of the server's own players has to do in this room. */
export async function act(region: Region, roomId: string): Promise<void> {
  const key = `${region.id}:${roomId}`
  if (busy.has(key)) return
  busy.add(key)
  let renewal: NodeJS.Timeout | undefined
  try {
    const first = await take(region, roomId, 0, steadyNow(region))
    if (!first) return
    let lease = first
    renewal = setInterval(async () => {
      lease = (await take(region, roomId, lease, lease).catch(() => undefined)) ?? lease
    }, leaseMs / 3)
    const room = await roomsOf(region).find(roomId)
    const [next] = room ? houseTasks(room) : []
    if (room && next && next.at <= steadyNow(region)) await tasks[next.task](region, room, next.seat)
  } finally {
    clearInterval(renewal)
    busy.delete(key)
  }
}

/** Puts off what is due between these times; returns until when. */
async function take(region: Region, roomId: string, from: number, to: number): Promise<number | undefined> {
  const until = steadyNow(region) + leaseMs
  const taken = await region.database.query(
    'update rooms set house_at = $2 where id = $1 and house_at between $3 and $4 returning 1',
    [roomId, ...[until, from, to].map((time) => new Date(time))],
  )
  return taken.length > 0 ? until : undefined
}

type Doing = (region: Region, room: Room, seat: Seat) => Promise<unknown>

const tasks: Readonly<Record<HouseTask, Doing>> = {
  async move(region, room, seat) {
    const begun = steadyNow(region)
    const { playerId, color } = seat
    const { turn, moves } = room
    const choice = (await hasLost(region, room, color))
      ? { x: -1, y: -1, resign: true }
      : await think(region, room, (engine) => chooseMove(engine, room, seat))
    if (!choice) return
    const point = boardPointOf(choice) ?? (choice.resign ? undefined : await clearingMove(region, room, color))
    const pace = paceOf(room, seat, kindOf(room, color, point), Math.random())
    await pause(pace - (steadyNow(region) - begun))
    await roomsOf(region).change(room.id, (now, at) => {
      // The player may have left, taken a move back, or just asked for that.
      if (now.turn !== turn || now.status !== 'PLAYING' || isAsked(now, color)) return now
      if (choice.resign && moves.length >= fewestMoves) return resign(now, { playerId }, at)
      return playMove(now, { playerId, vertex: point && labelOf(room, point), turn, moveNo: moves.length }, at)
    })
  },

  async answer(region, room, { playerId }) {
    const { negotiation } = room
    if (!negotiation) return
    const accept =
      negotiation.kind === 'UNDO' ? !isRated(room) : negotiation.kind === 'SCORE' && (await isFair(region, room))
    await roomsOf(region).change(room.id, (now, at) =>
      now.negotiation?.id === negotiation.id
        ? answerNegotiation(now, { playerId, id: negotiation.id, accept }, at)
        : now,
    )
  },

  /**
   * Agrees to what the server found, and to anything that is no worse. Otherwise marks the stones as they were found. The
   * first proposal may be from before anything was.
   */
  async confirm(region, room, { playerId, color }) {
    const found = await judge(region, room)
    if (!found) return
    await roomsOf(region).change(room.id, (before, at) => {
      const now = before.turn === room.turn ? proposeScore(before, found.deadStones, at) : before
      const { score } = now
      if (now.status !== 'SCORING' || !score || score.confirmed.includes(color)) return now
      const other = opponentOf(color)
      const proposed = scored(now, score.proposed)
      if (score[color] - score[other] < proposed[color] - proposed[other]) return proposeAgain(now, at)
      return confirmScore(now, { playerId, version: now.gameVersion }, at)
    })
  },
}

/** Every so many moves the server's players ask themselves whether they have lost. */
const movesToDoubt = 10
/** Before this part of the board is played, nobody has lost for sure. */
const youngGame = 0.3
/** With a better chance than this nobody has lost, whatever the points say. */
const hopeless = 0.1

async function chooseMove(engine: EngineClient, { moves }: Room, { color, rank }: Seat) {
  const { visits } = levelOfRank(rank ?? '18k')
  const choice = await engine.chooseMove(color, visits)
  if (moves.length % movesToDoubt > 1) return choice
  // An engine gives up what it finds lost twice in a row, and one that was lent for this move has seen it only once.
  await engine.undo()
  const again = await engine.chooseMove(color, visits)
  return again.resign ? again : choice
}

/** Who is far behind and sees no more to win gives up, as people do, and not only when there is no chance at all. */
async function hasLost(region: Region, room: Room, color: StoneColor): Promise<boolean> {
  const { size, moves } = room
  if (moves.length % movesToDoubt > 1 || moves.length < size * size * youngGame) return false
  const outlook = await outlookOf(region, room)
  if (outlook?.winner !== opponentOf(color) || outlook.margin <= size) return false
  return winRateFor(color, outlook.winrateBlack) <= hopeless
}

/** Who leads once the dead stones are off the board, and by how much; undefined while as much is still open. */
async function outlookOf(region: Region, room: Room) {
  const judgement = await judge(region, room)
  if (!judgement) return undefined
  const { black, white } = scored(
    room,
    judgement.deadStones.map((stone) => labelOf(room, stone)),
  )
  const { winner = 'nobody' as const, margin } = leaderOf(black, white)
  // A point that changes hands counts for both. Early in a game komi alone would make a winner.
  return margin < 2 * judgement.openPoints ? undefined : { winner, margin, winrateBlack: judgement.winrateBlack }
}

const resultOf = { black: 'B', white: 'W', nobody: '0' } as const

/** A border with a gap fools the count, but not who looks at how the game would go on. */
async function isFair(region: Region, room: Room): Promise<boolean> {
  const outlook = await outlookOf(region, room)
  if (!outlook || !room.negotiation?.scoreResult?.startsWith(resultOf[outlook.winner])) return false
  return outlook.winner === 'nobody' || isLikelyWinner(outlook, outlook.winner)
}
