import { gameRulesWireName } from '#core/go/rules.ts'
import { escapeSgfText, sgfMoveNode, sgfSetupStones } from '#core/go/sgf-text.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { earn, isWholeGame } from '../gold/rewards.ts'
import { notify } from '../notifications/notifications.ts'
import { lockPlayer } from '../players/players.ts'
import { type RatedSide, settleRatings } from '../ranks/strength.ts'
import { keepRecord, type NewRecord } from '../records/records.ts'
import type { Region } from '../region.ts'
import { comeHome, homeOf } from './across/homes.ts'
import { type End, initialStones, isRated, pointOf, type Room, type Seat } from './game/room.ts'
import { searchOn } from './search-on.ts'

/** Keeps a record of the game, and lets a rated one move the ratings; where none began, the search goes on. Part of the transaction that ends the game. */
export async function concludeGame(region: Region, room: Room): Promise<Room> {
  const { end } = room
  await comeHome(region, room)
  for (const home of new Set([region, ...room.seats.map((seat) => homeOf(region, seat))])) await searchOn(home, room)
  const [black, white] = (['black', 'white'] as const).map((color) => room.seats.find((seat) => seat.color === color))
  if (!end?.hasRecord || !black || !white) return room
  // Always in the same order, so that two games that end at once never wait for each other.
  const people = [black, white].filter((seat) => !seat.isHouse).sort((a, b) => (a.playerId < b.playerId ? -1 : 1))
  const record: NewRecord = {
    id: room.id,
    source: 'ROOM',
    boardSize: room.size,
    rules: gameRulesWireName(room.rules),
    komi: room.komi,
    blackPlayer: black.name,
    blackPlayerId: black.playerId,
    whitePlayer: white.name,
    whitePlayerId: white.playerId,
    result: end.result,
    finishReason: end.reason,
    moveCount: room.moves.length,
    sgf: sgfOf(room, black, white),
    metadata: {
      pace: paceOf(room),
      mostTaken: { black: mostTakenBy(room, 'black'), white: mostTakenBy(room, 'white') },
    },
    playedAt: new Date(room.startedAt ?? room.createdAt),
  }
  for (const seat of people) await keepRecord(homeOf(region, seat), record, [seat.playerId])
  const isDecided = room.status === 'FINISHED'
  const rated = isDecided && isRated(room) ? await rate(region, room, end, [black, white]) : room
  // Only now: who is named in a notice is locked a little, and two games against the same one would wait for each other.
  await tellWhoWasAway(region, room, end)
  if (!isDecided) return room
  const isWhole = isWholeGame({ size: room.size, moveCount: room.moves.length })
  for (const seat of people) await earn(homeOf(region, seat), seat.playerId, 'online-game', room.id, isWhole)
  return rated
}

/** Who sits at the board sees how the game ends. */
async function tellWhoWasAway(region: Region, { id, seats, status }: Room, { winner }: End): Promise<void> {
  for (const seat of seats) {
    const { color, playerId, isHouse, isOnline } = seat
    const opponent = seats.find((other) => other.color !== color)
    if (isHouse || isOnline || !opponent) continue
    const decided = winner === undefined ? 'DRAWN' : winner === color ? 'WON' : 'LOST'
    const outcome = status === 'FINISHED' ? decided : undefined
    await notify(homeOf(region, seat), playerId, {
      type: 'GAME_OVER',
      subject: id,
      otherId: opponent.playerId,
      outcome,
    })
  }
}

/** How many seconds each side took for a move. */
function paceOf({ moves, startedAt }: Room) {
  const times = { black: [] as number[], white: [] as number[] }
  for (const [index, { color, at }] of moves.entries()) {
    times[color].push(at - (moves[index - 1]?.at ?? startedAt ?? at))
  }
  const mean = (list: readonly number[]) => list.reduce((sum, time) => sum + time, 0) / Math.max(1, list.length) / 1000
  return { black: mean(times.black), white: mean(times.white) }
}

/** The most stones that one side took with one move. */
const mostTakenBy = ({ moves }: Room, side: StoneColor) =>
  Math.max(0, ...moves.filter(({ color }) => color === side).map(({ captured }) => captured?.length ?? 0))

async function rate(region: Region, room: Room, end: End, seats: readonly [Seat, Seat]): Promise<Room> {
  const players = new Map<string, RatedSide['player']>()
  for (const seat of [...seats].sort((a, b) => (a.playerId < b.playerId ? -1 : 1))) {
    players.set(seat.playerId, await lockPlayer(homeOf(region, seat), seat.playerId))
  }
  const side = (seat: Seat): RatedSide => ({
    player: players.get(seat.playerId)!,
    rank: seat.rank,
    home: homeOf(region, seat),
    isHouse: seat.isHouse,
    result: end.winner === seat.color ? 1 : end.winner === opponentOf(seat.color) ? 0 : 0.5,
  })
  const settlements = await settleRatings(region, [side(seats[0]), side(seats[1])], {
    recordId: room.id,
    reason: end.reason,
    margin: end.margin,
    moveCount: room.moves.length,
    resultText: end.result,
  })
  return { ...room, end: { ...end, settlements } }
}

function sgfOf(room: Room, black: Seat, white: Seat): string {
  const stones = initialStones(room)
  const property = (name: string, value: string | number | null | undefined) =>
    value === null || value === undefined || value === '' ? '' : `${name}[${escapeSgfText(String(value))}]`
  return [
    `(;GM[1]FF[4]CA[UTF-8]AP[Kaloran]SZ[${room.size}]RU[${gameRulesWireName(room.rules)}]KM[${room.komi.toFixed(1)}]`,
    property('HA', room.handicap || undefined),
    property('PB', black.name),
    property('BR', black.rank),
    property('PW', white.name),
    property('WR', white.rank),
    property('DT', new Date(room.startedAt ?? room.createdAt).toISOString().slice(0, 10)),
    property('RE', room.end?.result),
    sgfSetupStones(stones),
    stones.length > 0 ? 'PL[W]' : '',
    ...room.moves.map(({ color, vertex }) => sgfMoveNode({ color, point: pointOf(room, vertex) })),
    ')',
  ].join('')
}
