import type { BoardPoint } from '#core/go/stone.ts'
import { isDuplicate } from '../database/database.ts'
import type { Region } from '../region.ts'
import { labelOf, pointOf, type Room, refused, requireNotOver, requireStatus } from './game/room.ts'
import { leaderInVain, leaderOf, scored, settleScore } from './game/scoring.ts'
import { isLikelyWinner, type Judgement, judge } from './judge.ts'
import type { Rooms } from './store.ts'

const mostCounts = 3
/** Earlier nothing can be settled. */
const fewestMoves: Readonly<Record<number, number>> = { 9: 35, 13: 50, 19: 73 }
/**
 * A board is settled when no more than one point of a hundred is still open. Once both have passed only stones keep it open:
 * what lies empty between living ones is nobody's.
 */
const mostOpen = 0.01

/** Counts the board as it stands. During play no stone is taken for dead. */
export async function countBoardOf(region: Region, room: Room) {
  requireNotOver(room)
  if (room.moves.length === 0) throw refused('ROOM_NOT_PLAYING', 'There is nothing to count yet')
  const counted = await region.database.query<{ turn: number }>('select turn from room_counts where room_id = $1', [
    room.id,
  ])
  if (counted.some(({ turn }) => turn === room.turn)) throw countedAlready()
  if (counted.length >= mostCounts) throw refused('ROOM_COUNT_LIMIT', 'All three counts of this game are used')

  const dead = await deadStones(region, room)
  const count = scored(
    room,
    dead.map((point) => labelOf(room, point)),
  )
  const { winner = 'draw', margin } = leaderOf(count.black, count.white)
  try {
    await region.database.query('insert into room_counts (room_id, turn, result) values ($1, $2, $3)', [
      room.id,
      room.turn,
      count.result,
    ])
  } catch (error) {
    throw isDuplicate(error) ? countedAlready() : error
  }
  return {
    result: count.result,
    score: { black: count.black, white: count.white, winner, margin },
    deadStones: { allDeadStones: dead.map(({ column: col, row }) => ({ row, col })) },
    provisional: true,
  }
}

const countedAlready = () => refused('ROOM_COUNT_ALREADY_USED', 'This turn was counted already')

async function deadStones(region: Region, room: Room): Promise<readonly BoardPoint[]> {
  if (room.status !== 'SCORING') return []
  if (room.score) return room.score.proposed.flatMap((label) => pointOf(room, label) ?? [])
  return (await judgementOf(region, room)).deadStones
}

async function judgementOf(region: Region, room: Room): Promise<Judgement> {
  const judgement = await judge(region, room)
  if (!judgement) throw refused('STALE_GAME_VERSION', 'The position has changed')
  return judgement
}

/** Whether a count of this very position gave this result. */
export async function wasCounted({ database }: Region, room: Room, result: string | undefined): Promise<boolean> {
  const found = await database.query('select 1 from room_counts where room_id = $1 and turn = $2 and result = $3', [
    room.id,
    room.turn,
    result ?? '',
  ])
  return found.length > 0
}

/** Ends a game that is settled; leaves any other one as it is. */
export async function refereeRoom(region: Region, rooms: Rooms, room: Room): Promise<Room> {
  requireStatus(room, 'PLAYING', 'SCORING')
  if (room.moves.length < (fewestMoves[room.size] ?? 0)) throw refused('ROOM_NOT_PLAYING', 'It is too early to tell')
  const judgement = await judgementOf(region, room)
  const { deadStones: dead, openPoints, openStones } = judgement
  const isPlayed = room.status === 'SCORING'
  const open = isPlayed ? openStones : openPoints
  if (open > room.size ** 2 * mostOpen || leaderInVain(room, dead)) return room
  const { black, white } = scored(
    room,
    dead.map((point) => labelOf(room, point)),
  )
  const { winner } = leaderOf(black, white)
  // Each point may look settled while the next moves still turn the game.
  if (!isPlayed && winner && !isLikelyWinner(judgement, winner)) return room
  return rooms.change(room.id, (now, at) => {
    requireNotOver(now)
    // Stones that are marked as dead meanwhile don't change the board.
    if (now.turn !== room.turn) throw refused('STALE_GAME_VERSION', 'The position has changed')
    return settleScore(now, at, dead)
  })
}
