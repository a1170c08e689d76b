import {
  FormatError,
  type JsonMap,
  optionalInt,
  optionalText,
  parseIsoDate,
  readInt,
  readList,
  readMap,
  readText,
} from '#core/json.ts'
import { topicsOnBoard } from '#features/coach/speech/game-lines.ts'

/** What a coach has said in a game, so that they neither chatter nor repeat themselves. It is stored with the game. */
export interface RemarkPacer {
  readonly lastByCode: Readonly<Record<string, Date>>
  /** By remark and group, the move at which it was made. */
  readonly lastGroupMove: Readonly<Record<string, number>>
  /** Remarks that are made once a game. */
  readonly once: readonly string[]
  readonly lastMove: number
  /** Remarks and sayings together. */
  readonly spoken: number
  readonly maxims: number
  readonly lastMaximMove: number
  /** The last remark that a saying could follow up. */
  readonly lastRemark?: string | undefined
  readonly lastRemarkMove?: number | undefined
}

/** So long ago that it does not matter. */
const never = -(2 ** 30)

export const newRemarkPacer: RemarkPacer = {
  lastByCode: {},
  lastGroupMove: {},
  once: [],
  lastMove: never,
  spoken: 0,
  maxims: 0,
  lastMaximMove: never,
}

/** Something on the board that the coach may speak of. */
export interface RemarkCandidate {
  readonly key: string
  /** The group it is about, or empty. */
  readonly groupKey: string
}

/** Why the last moves were good or bad. It comes when there is nothing else to say. */
export const aboutMove: RemarkCandidate = { key: 'feature.move', groupKey: '' }

const topicsOf: Readonly<Record<string, readonly string[]>> = {
  cut: ['connect_cut', 'safety'],
  low_liberties: ['liberties', 'safety'],
  atari_self: ['liberties', 'safety'],
  self_atari: ['liberties', 'safety'],
  atari_opponent: ['opponent', 'tesuji'],
  capture: ['value', 'sacrifice'],
  endgame_start: ['endgame', 'sente'],
  opening_corner: ['opening', 'joseki'],
}

const generalTopics = ['purpose', 'calculation', 'opponent', 'judgment']

const onceAGame = ['opening_corner', 'endgame_start']
const mostRemarks = 12
const mostMaxims = 3
/** In moves. */
const pause = { remarks: 8, maxims: 40, sameGroup: 30, followUp: 20, generalMaxims: 30 }
const samePause = 60_000

const groupSlot = ({ key, groupKey }: RemarkCandidate) => `${key}@${groupKey}`

const isQuietLongEnough = ({ spoken, lastMove }: RemarkPacer, moveNumber: number) =>
  spoken < mostRemarks && moveNumber - lastMove >= pause.remarks

function mayRemark(pacer: RemarkPacer, candidate: RemarkCandidate, moveNumber: number, now: Date): boolean {
  const { key, groupKey } = candidate
  const last = pacer.lastByCode[key]
  if (last && now.getTime() - last.getTime() < samePause) return false
  if (onceAGame.includes(key) && pacer.once.includes(key)) return false
  const lastMove = groupKey ? pacer.lastGroupMove[groupSlot(candidate)] : undefined
  return lastMove === undefined || (key === 'low_liberties' && moveNumber - lastMove >= pause.sameGroup)
}

/** The first of the candidates, which come in order of importance, that may be spoken of now. */
export function pickRemark<T extends RemarkCandidate>(
  pacer: RemarkPacer,
  candidates: readonly T[],
  moveNumber: number,
  now = new Date(),
): T | undefined {
  if (!isQuietLongEnough(pacer, moveNumber)) return undefined
  return candidates.find((candidate) => mayRemark(pacer, candidate, moveNumber, now))
}

export function recordRemark(
  pacer: RemarkPacer,
  candidate: RemarkCandidate,
  moveNumber: number,
  now = new Date(),
): RemarkPacer {
  const { key, groupKey } = candidate
  return {
    ...pacer,
    spoken: pacer.spoken + 1,
    lastMove: moveNumber,
    lastByCode: { ...pacer.lastByCode, [key]: now },
    ...(topicsOf[key] && { lastRemark: key, lastRemarkMove: moveNumber }),
    ...(groupKey && { lastGroupMove: { ...pacer.lastGroupMove, [groupSlot(candidate)]: moveNumber } }),
    ...(onceAGame.includes(key) && { once: [...pacer.once, key] }),
  }
}

/** What a saying could be about now: the last remark, or later in the game anything. */
export function maximTopicsFor(
  pacer: RemarkPacer,
  moveNumber: number,
  boardSize: number,
): readonly string[] | undefined {
  const { maxims, lastMaximMove, lastRemark, lastRemarkMove } = pacer
  if (!isQuietLongEnough(pacer, moveNumber)) return undefined
  if (maxims >= mostMaxims || moveNumber - lastMaximMove < pause.maxims) return undefined
  if (lastRemark && lastRemarkMove !== undefined && moveNumber - lastRemarkMove <= pause.followUp) {
    return topicsOnBoard(boardSize, topicsOf[lastRemark] ?? [])
  }
  return moveNumber < pause.generalMaxims ? undefined : generalTopics
}

export function recordMaxim(pacer: RemarkPacer, moveNumber: number): RemarkPacer {
  const { spoken, maxims } = pacer
  return { ...pacer, spoken: spoken + 1, maxims: maxims + 1, lastMove: moveNumber, lastMaximMove: moveNumber }
}

export function pacerToJson({ lastByCode, once, ...pacer }: RemarkPacer): JsonMap {
  const { lastGroupMove, lastMove, spoken, maxims, lastMaximMove, lastRemark, lastRemarkMove } = pacer
  const times = Object.entries(lastByCode).map(([code, time]) => [code, time.toISOString()])
  return {
    lastByCode: Object.fromEntries(times),
    lastGroupMove,
    once: [...once].sort(),
    lastMove,
    spoken,
    maxims,
    lastMaximMove,
    lastRemark,
    lastRemarkMove,
  }
}

function readTime(value: unknown): Date {
  const time = parseIsoDate(value)
  if (!time) throw new FormatError('Invalid pacer')
  return time
}

const mapValues = <T>(map: JsonMap, read: (value: unknown) => T) =>
  Object.fromEntries(Object.entries(map).map(([key, value]) => [key, read(value)]))

export function readRemarkPacer(value: unknown): RemarkPacer {
  const pacer = readMap(value)
  const spoken = readInt(pacer.spoken, 'spoken')
  if (spoken < 0) throw new FormatError('Invalid pacer')
  return {
    lastByCode: mapValues(readMap(pacer.lastByCode, 'lastByCode'), readTime),
    lastGroupMove: mapValues(readMap(pacer.lastGroupMove, 'lastGroupMove'), (move) => readInt(move)),
    once: readList(pacer.once, 'once').map((key) => readText(key)),
    lastMove: readInt(pacer.lastMove, 'lastMove'),
    spoken,
    maxims: optionalInt(pacer.maxims, 'maxims') ?? 0,
    lastMaximMove: optionalInt(pacer.lastMaximMove, 'lastMaximMove') ?? never,
    lastRemark: optionalText(pacer.lastRemark, 'lastRemark'),
    lastRemarkMove: optionalInt(pacer.lastRemarkMove, 'lastRemarkMove'),
  }
}
