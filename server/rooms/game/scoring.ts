import { countBoard, pointsOf } from '#core/go/board-count.ts'
import { boardGroups } from '#core/go/board-groups.ts'
import { sgfResult } from '#core/go/sgf-text.ts'
import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'
import { stopClock } from './clock.ts'
import { tell } from './event.ts'
import { finish } from './finish.ts'
import { takeBack } from './negotiation.ts'
import { labelOf, ownSeat, pointOf, type Room, refused, requireStatus, type Score, toPlay } from './room.ts'

/** No record is longer. Then the game is counted as it stands, and nobody can go on. */
export const mostMoves = 1000

/** So often a player may go on after a count. Who still doesn't like it has only time to win. */
const mostResumes = 2

interface ScoringCommand {
  readonly playerId: string
  /** The game's version that the player saw. */
  readonly version: number
  readonly commandId?: string
}

/** Both have passed: clocks stand still until the players agree on the dead stones. */
export function startScoring(room: Room, now: number): Room {
  const scoring: Room = {
    ...room,
    ...stopClock(room, now),
    status: 'SCORING',
    scoringSince: now,
    isFinalCount: undefined,
    score: undefined,
  }
  return tell(scoring, 'SCORING_STARTED', now, { changed: ['game', 'negotiation'] })
}

/** The game has been played to its end, whatever one of the two says: it is over once the dead stones are found. */
export const countForGood = (room: Room, now: number): Room => ({ ...startScoring(room, now), isFinalCount: true })

/** Whether all that this player has said to going on after a count, if anything, is that the game is over. */
export function isDone({ moves, resumedAt }: Room, color: StoneColor): boolean {
  return resumedAt !== undefined && !moves.slice(resumedAt).findLast((move) => move.color === color)?.vertex
}

/** Ends the game for somebody who is done with it: a stone that they have not answered any more doesn't count. */
export function countWithout(room: Room, color: StoneColor, now: number): Room {
  const last = room.moves.at(-1)
  const isAnswered = !last?.vertex || last.color === color
  return countForGood(isAnswered ? room : takeBack(room, last.color, now), now)
}

/**
 * Puts up a first proposal, unless the players went on or have one already. One without dead stones gives way to what an
 * engine finds that was busy for too long; once a person has said anything to it, that only holds if they never agree.
 */
export function proposeScore(room: Room, dead: readonly BoardPoint[], now: number): Room {
  const proposed = countsDead(room) ? labelsOf(room, dead) : []
  const { status, score } = room
  if (status !== 'SCORING' || (score && (proposed.length === 0 || score.proposed.length > 0))) return room
  if (!score || isUntouched(room, score)) return withDeadStones(room, proposed, now, { proposed })
  return tell({ ...room, score: { ...score, proposed } }, 'DEAD_STONES_UPDATED', now, { changed: ['game'] })
}

const isUntouched = ({ seats }: Room, { dead, confirmed }: Score) =>
  dead.length === 0 && seats.every(({ color, isHouse }) => isHouse || !confirmed.includes(color))

/** Takes back what the players have marked since the first proposal. */
export function proposeAgain(room: Room, now: number): Room {
  const { proposed } = room.score ?? {}
  return proposed ? withDeadStones(room, proposed, now, { proposed }) : room
}

export function toggleDeadStone(room: Room, command: ScoringCommand & { vertex: string }, now: number): Room {
  const { score } = requireScore(room, command)
  const point = pointOf(room, command.vertex)
  const group = point && boardGroups(room.board.position).find(({ stones }) => stones.some((s) => samePoint(s, point)))
  if (!group || !countsDead(room)) throw refused('INVALID_MOVE', 'There is no stone to mark')
  const stones = group.stones.map((stone) => labelOf(room, stone))
  const others = score.dead.filter((label) => !stones.includes(label))
  const dead = others.length < score.dead.length ? others : [...others, ...stones]
  return withDeadStones(room, dead, now, { proposed: score.proposed, commandId: command.commandId })
}

/** Under Tromp-Taylor rules every stone that stands counts, unless the two neither agree to that nor play on. */
const countsDead = ({ rules, isFinalCount }: Room) => rules !== 'trompTaylor' || isFinalCount === true

const labelsOf = (room: Room, points: readonly BoardPoint[]) => points.map((point) => labelOf(room, point))

/** Who leads once these dead stones are off the board, while the board as it stands says something else. */
export function leaderInVain(room: Room, dead: readonly BoardPoint[]): StoneColor | undefined {
  if (countsDead(room)) return undefined
  const [real, standing] = [labelsOf(room, dead), []].map((labels) => {
    const { black, white } = scored(room, labels)
    return leaderOf(black, white).winner
  })
  return real === standing ? undefined : real
}

export function confirmScore(room: Room, command: ScoringCommand, now: number): Room {
  const { seat, score } = requireScore(room, command)
  if (score.confirmed.includes(seat.color)) return room
  const confirmed = { ...room, score: { ...score, confirmed: [...score.confirmed, seat.color] } }
  const { commandId } = command
  if (confirmed.score.confirmed.length === 2) return finishByScore(confirmed, score, now, commandId)
  return tell(confirmed, 'SCORE_CONFIRMED', now, { changed: ['game'], commandId })
}

/** Whoever is away has played to the end: nobody goes on without them. */
export function continuePlay(room: Room, command: ScoringCommand, now: number): Room {
  const { color } = ownSeat(room, command.playerId)
  requireStatus(room, 'SCORING')
  if (room.moves.length >= mostMoves) throw refused('ROOM_NOT_PLAYING', 'This game has been long enough')
  // It may come late, from an earlier count.
  if (command.version < (room.moves.at(-1)?.version ?? 0)) throw refused('STALE_GAME_VERSION', 'The count has changed')
  if (room.isFinalCount) return room
  const { resumedBy = [], seats } = room
  const isAlone = seats.some((seat) => seat.color !== color && !seat.isOnline)
  if (isAlone || resumedBy.filter((other) => other === color).length >= mostResumes) return countForGood(room, now)
  const playing: Room = {
    ...room,
    status: 'PLAYING',
    running: { color: toPlay(room), since: now },
    turn: room.turn + 1,
    resumedAt: room.moves.length,
    resumedBy: [...resumedBy, color],
    scoringSince: undefined,
    score: undefined,
  }
  return tell(playing, 'PLAY_CONTINUED', now, { changed: ['game', 'negotiation'], commandId: command.commandId })
}

/** The players can't or won't agree: what the server takes for dead is dead, and is shown so. */
export function settleScore(room: Room, now: number, found?: readonly BoardPoint[]): Room {
  if (!found && !countsDead(room)) return countForGood(room, now)
  const dead = found ? labelsOf(room, found) : room.score?.proposed
  if (!dead) return proposeScore(room, [], now)
  const score = scoreWith(room, countsDead(room) ? dead : [], now)
  return finishByScore({ ...room, score }, score, now, undefined, 'ADMIN_ADJUDICATED')
}

type Counted = Pick<Score, 'black' | 'white' | 'result'>

function finishByScore(
  room: Room,
  { black, white }: Counted,
  now: number,
  commandId?: string,
  reason: 'SCORE_CONFIRMED' | 'ADMIN_ADJUDICATED' = 'SCORE_CONFIRMED',
): Room {
  return finish(room, reason, now, { ...leaderOf(black, white), commandId })
}

export function leaderOf(black: number, white: number): { winner?: StoneColor; margin: number } {
  const margin = Math.abs(black - white)
  return { winner: black > white ? 'black' : white > black ? 'white' : undefined, margin }
}

function requireScore(room: Room, { playerId, version }: ScoringCommand) {
  const seat = ownSeat(room, playerId)
  requireStatus(room, 'SCORING')
  const { score } = room
  // A confirmation by the other side meanwhile changes nothing for this one.
  if (!score || version < score.version || version > room.gameVersion) {
    throw refused('STALE_GAME_VERSION', 'The count has changed')
  }
  return { seat, score }
}

function withDeadStones(
  room: Room,
  dead: readonly string[],
  now: number,
  { proposed, commandId }: { proposed: readonly string[]; commandId?: string },
): Room {
  const score = scoreWith(room, dead, now, proposed)
  return tell({ ...room, score }, 'DEAD_STONES_UPDATED', now, { changed: ['game'], commandId })
}

const scoreWith = (room: Room, dead: readonly string[], now: number, proposed = dead): Score => ({
  ...scored(room, dead),
  dead,
  proposed,
  confirmed: [],
  at: now,
  version: room.gameVersion + 1,
})

/** Both sides' points when these stones are dead. */
export function scored(room: Room, dead: readonly string[]): Counted {
  const points = dead.flatMap((label) => pointOf(room, label) ?? [])
  const { black, white } = pointsOf(countBoard(room.board.position, points), {
    rules: room.rules,
    komi: room.komi,
    captured: room.board.captured,
  })
  const { winner, margin } = leaderOf(black, white)
  return { black, white, result: sgfResult(winner, margin) }
}
