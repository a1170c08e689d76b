/**
 * Playouts as engine/playout.ts plays them, move for move the same, but some times quicker (AssemblyScript; build.sh
 * compiles it). The board lies in memory as engine/board.ts keeps it: ten fields of 421 numbers. The tables behind it are
 * written once, by whoever loads this.
 */
const ROW: i32 = 20
const POINTS: i32 = 421
const EMPTY: i32 = 0
const EDGE: i32 = 3
const PASS: i32 = 0

const FIELD: usize = 1684
export const BOARD: usize = 1024
const AROUND: usize = BOARD + FIELD
const CHAIN: usize = BOARD + 2 * FIELD
const CHAIN_SIZE: usize = BOARD + 3 * FIELD
const LIBERTIES: usize = BOARD + 4 * FIELD
const LIBERTY_SUM: usize = BOARD + 5 * FIELD
const LIBERTY_SQUARES: usize = BOARD + 6 * FIELD
const NEXT: usize = BOARD + 7 * FIELD
const EMPTIES: usize = BOARD + 8 * FIELD
const EMPTY_INDEX: usize = BOARD + 9 * FIELD
const CHANGED: usize = BOARD + 10 * FIELD
const CHANCES: usize = BOARD + 11 * FIELD
export const HELD: usize = BOARD + 12 * FIELD
export const FIRST: usize = BOARD + 13 * FIELD
const SUMS: usize = BOARD + 14 * FIELD
const FOUND: usize = SUMS + 256
const URGENT_POINTS: usize = FOUND + 64
const URGENT_KINDS: usize = URGENT_POINTS + 64
const NEARS: usize = URGENT_KINDS + 64
export const URGENT: usize = NEARS + 64
/** By what surrounds a point, see engine/surroundings.ts. */
export const OPEN: usize = 0x10000
export const EYES: usize = 0x20000
export const FAR: usize = 0x30000
export const NEAR: usize = 0x70000

let size: i32 = 0
let emptyCount: i32 = 0
let ko: i32 = 0
let captured: i32 = 0
let changedCount: i32 = 0
let urgentCount: i32 = 0
let state: u32 = 1

@inline
function get(field: usize, point: i32): i32 {
  return load<i32>(field + (<usize>point << 2))
}

@inline
function set(field: usize, point: i32, value: i32): void {
  store<i32>(field + (<usize>point << 2), value)
}

@inline
function open(point: i32): i32 {
  return load<u8>(OPEN + <usize>get(AROUND, point))
}

@inline
function isEye(point: i32, colour: i32): bool {
  return (load<u8>(EYES + <usize>get(AROUND, point)) & colour) != 0
}

export function seed(value: u32): void {
  state = value
}

function below(limit: i32): i32 {
  state ^= state << 13
  state ^= state >>> 17
  state ^= state << 5
  return <i32>((<u64>state * <u64>limit) >> 32)
}

// The board

function inAtari(stone: i32): bool {
  const chain = get(CHAIN, stone)
  const count = get(LIBERTIES, chain)
  if (count > 4) return false
  const sum = get(LIBERTY_SUM, chain)
  return count * get(LIBERTY_SQUARES, chain) == sum * sum
}

@inline
function lastLiberty(stone: i32): i32 {
  const chain = get(CHAIN, stone)
  return get(LIBERTY_SUM, chain) / get(LIBERTIES, chain)
}

@inline
function canJoinOrTake(neighbour: i32, colour: i32): bool {
  const stone = get(BOARD, neighbour)
  return stone != EDGE && (stone == colour) != inAtari(neighbour)
}

function isLegal(point: i32, colour: i32): bool {
  if (open(point) > 0) return true
  if (point == ko) return false
  return (
    canJoinOrTake(point - ROW, colour) ||
    canJoinOrTake(point + 1, colour) ||
    canJoinOrTake(point + ROW, colour) ||
    canJoinOrTake(point - 1, colour)
  )
}

@inline
function change(field: usize, point: i32, by: i32): void {
  set(field, point, get(field, point) + by)
}

function put(point: i32, stone: i32): void {
  const by = stone - get(BOARD, point)
  set(CHANGED, changedCount++, point)
  set(BOARD, point, stone)
  change(AROUND, point - 20, by << 4)
  change(AROUND, point + 1, by << 6)
  change(AROUND, point + 20, by)
  change(AROUND, point - 1, by << 2)
  change(AROUND, point - 19, by << 12)
  change(AROUND, point + 21, by << 14)
  change(AROUND, point + 19, by << 8)
  change(AROUND, point - 21, by << 10)
}

@inline
function addEmpty(point: i32): void {
  set(EMPTY_INDEX, point, emptyCount)
  set(EMPTIES, emptyCount++, point)
}

@inline
function removeEmpty(point: i32): void {
  const last = get(EMPTIES, --emptyCount)
  const index = get(EMPTY_INDEX, point)
  set(EMPTIES, index, last)
  set(EMPTY_INDEX, last, index)
}

@inline
function addLiberty(chain: i32, point: i32): void {
  change(LIBERTIES, chain, 1)
  change(LIBERTY_SUM, chain, point)
  change(LIBERTY_SQUARES, chain, point * point)
}

@inline
function dropLiberty(chain: i32, point: i32): void {
  change(LIBERTIES, chain, -1)
  change(LIBERTY_SUM, chain, -point)
  change(LIBERTY_SQUARES, chain, -point * point)
}

function join(one: i32, other: i32): void {
  let from = get(CHAIN, one)
  let into = get(CHAIN, other)
  if (get(CHAIN_SIZE, from) > get(CHAIN_SIZE, into)) {
    const kept = from
    from = into
    into = kept
  }
  let at = from
  do {
    set(CHAIN, at, into)
    at = get(NEXT, at)
  } while (at != from)
  const after = get(NEXT, from)
  set(NEXT, from, get(NEXT, into))
  set(NEXT, into, after)
  change(CHAIN_SIZE, into, get(CHAIN_SIZE, from))
  change(LIBERTIES, into, get(LIBERTIES, from))
  change(LIBERTY_SUM, into, get(LIBERTY_SUM, from))
  change(LIBERTY_SQUARES, into, get(LIBERTY_SQUARES, from))
}

@inline
function freeNeighbour(neighbour: i32, at: i32): void {
  const stone = get(BOARD, neighbour)
  if (stone != EMPTY && stone != EDGE) addLiberty(get(CHAIN, neighbour), at)
}

function remove(stone: i32): void {
  let at = stone
  do {
    put(at, EMPTY)
    addEmpty(at)
    captured++
    freeNeighbour(at - ROW, at)
    freeNeighbour(at + 1, at)
    freeNeighbour(at + ROW, at)
    freeNeighbour(at - 1, at)
    at = get(NEXT, at)
  } while (at != stone)
}

/** What a new stone does to one neighbour: bit 0 joins an own chain, bit 1 takes one. */
@inline
function touch(neighbour: i32, point: i32, colour: i32): i32 {
  const stone = get(BOARD, neighbour)
  if (stone == EMPTY) {
    addLiberty(point, neighbour)
    return 0
  }
  if (stone == EDGE) return 0
  const chain = get(CHAIN, neighbour)
  dropLiberty(chain, point)
  if (stone == colour) return 1
  return get(LIBERTIES, chain) == 0 ? 2 : 0
}

@inline
function joinNeighbour(neighbour: i32, point: i32, colour: i32): void {
  if (get(BOARD, neighbour) == colour && get(CHAIN, neighbour) != get(CHAIN, point)) join(neighbour, point)
}

@inline
function takeNeighbour(neighbour: i32, enemy: i32, taken: i32): i32 {
  if (get(BOARD, neighbour) != enemy || get(LIBERTIES, get(CHAIN, neighbour)) != 0) return taken
  remove(neighbour)
  return neighbour
}

function play(point: i32, colour: i32): void {
  const intoEnemyEye =
    open(point) == 0 &&
    get(BOARD, point - ROW) != colour &&
    get(BOARD, point + 1) != colour &&
    get(BOARD, point + ROW) != colour &&
    get(BOARD, point - 1) != colour
  captured = 0
  changedCount = 0
  ko = PASS
  removeEmpty(point)
  put(point, colour)
  set(CHAIN, point, point)
  set(NEXT, point, point)
  set(CHAIN_SIZE, point, 1)
  set(LIBERTIES, point, 0)
  set(LIBERTY_SUM, point, 0)
  set(LIBERTY_SQUARES, point, 0)
  const touched =
    touch(point - ROW, point, colour) |
    touch(point + 1, point, colour) |
    touch(point + ROW, point, colour) |
    touch(point - 1, point, colour)
  if (touched & 1) {
    joinNeighbour(point - ROW, point, colour)
    joinNeighbour(point + 1, point, colour)
    joinNeighbour(point + ROW, point, colour)
    joinNeighbour(point - 1, point, colour)
  }
  if (touched & 2) {
    const enemy = 3 - colour
    let taken = takeNeighbour(point - ROW, enemy, PASS)
    taken = takeNeighbour(point + 1, enemy, taken)
    taken = takeNeighbour(point + ROW, enemy, taken)
    taken = takeNeighbour(point - 1, enemy, taken)
    if (captured == 1 && intoEnemyEye) ko = taken
  }
  if (get(LIBERTIES, get(CHAIN, point)) == 0) remove(point)
}

@inline
function noteLiberty(neighbour: i32, count: i32): i32 {
  if (get(BOARD, neighbour) != EMPTY) return count
  for (let known = 0; known < count; known++) if (get(FOUND, known) == neighbour) return count
  set(FOUND, count, neighbour)
  return count + 1
}

/** Counts the different liberties of a chain up to three; they stand in FOUND. */
function countLiberties(stone: i32): i32 {
  let count = 0
  let at = stone
  do {
    count = noteLiberty(at - ROW, count)
    if (count == 3) return 3
    count = noteLiberty(at + 1, count)
    if (count == 3) return 3
    count = noteLiberty(at + ROW, count)
    if (count == 3) return 3
    count = noteLiberty(at - 1, count)
    if (count == 3) return 3
    at = get(NEXT, at)
  } while (at != stone)
  return count
}

const FREE: i32 = -1

/** The single liberty that a stone on the point has so far, seen from one neighbour more; FREE when there are others. */
function liberties(neighbour: i32, point: i32, colour: i32, known: i32): i32 {
  const stone = get(BOARD, neighbour)
  if (known == FREE) return FREE
  if (stone == EDGE) return known
  let liberty = neighbour
  if (stone != EMPTY) {
    const atari = inAtari(neighbour)
    if (stone != colour) return atari ? FREE : known
    if (atari) return known
    // No point can touch more than four stones of a chain.
    if (get(LIBERTIES, get(CHAIN, neighbour)) > 8 || countLiberties(neighbour) > 2) return FREE
    liberty = get(FOUND, 0) == point ? get(FOUND, 1) : get(FOUND, 0)
  }
  return known != 0 && known != liberty ? FREE : liberty
}

function isSelfAtari(point: i32, colour: i32): bool {
  let liberty = liberties(point - ROW, point, colour, 0)
  liberty = liberties(point + 1, point, colour, liberty)
  liberty = liberties(point + ROW, point, colour, liberty)
  return liberties(point - 1, point, colour, liberty) != FREE
}

// The playout

@inline
function halfOf(weight: u32, colour: i32): i32 {
  return colour == 1 ? <i32>(weight & 0xffff) : <i32>(weight >>> 16)
}

/** The weights of both colours in the halves of one number, so that they are added up together. */
@inline
function spread(weight: u32): i64 {
  return <i64>(weight & 0xffff) | (<i64>(weight >>> 16) << 32)
}

@inline
function weigh(point: i32): void {
  const weight = get(BOARD, point) == EMPTY ? load<u32>(FAR + (<usize>get(AROUND, point) << 2)) : 0
  const old = <u32>get(CHANCES, point)
  if (weight == old) return
  set(CHANCES, point, <i32>weight)
  const more = spread(weight) - spread(old)
  const row = SUMS + (<usize>(<u32>point / ROW) << 3)
  store<i64>(row, load<i64>(row) + more)
  store<i64>(SUMS, load<i64>(SUMS) + more)
}

function weighChanged(): void {
  for (let i = 0; i < changedCount; i++) {
    const point = get(CHANGED, i)
    weigh(point)
    weigh(point - 20)
    weigh(point + 1)
    weigh(point + 20)
    weigh(point - 1)
    weigh(point - 19)
    weigh(point + 21)
    weigh(point + 19)
    weigh(point - 21)
  }
}

function addUrgent(stone: i32, kind: i32): void {
  set(URGENT_POINTS, urgentCount, lastLiberty(stone))
  set(URGENT_KINDS, urgentCount++, get(CHAIN_SIZE, get(CHAIN, stone)) == 1 ? kind : kind + 1)
}

@inline
function checkAtari(neighbour: i32, colour: i32, kind: i32): void {
  if (get(BOARD, neighbour) == colour && inAtari(neighbour)) addUrgent(neighbour, kind)
}

function lookForUrgent(colour: i32, last: i32, before: i32): void {
  urgentCount = 0
  if (last != PASS && get(BOARD, last) != EMPTY) {
    if (inAtari(last)) addUrgent(last, 0)
    checkAtari(last - ROW, colour, 2)
    checkAtari(last + 1, colour, 2)
    checkAtari(last + ROW, colour, 2)
    checkAtari(last - 1, colour, 2)
  }
  if (before == PASS || get(BOARD, before) != colour) return
  checkAtari(before - ROW, 3 - colour, 4)
  checkAtari(before + 1, 3 - colour, 4)
  checkAtari(before + ROW, 3 - colour, 4)
  checkAtari(before - 1, 3 - colour, 4)
}

let ownStones: i32 = 0
let kills: bool = false

@inline
function weighSacrifice(neighbour: i32, colour: i32): void {
  const stone = get(BOARD, neighbour)
  if (stone == colour) ownStones += get(CHAIN_SIZE, get(CHAIN, neighbour))
  else if (stone == 3 - colour && countLiberties(neighbour) == 2) kills = true
}

function isSensible(point: i32, colour: i32): bool {
  if (open(point) > 1) return true
  if (!isLegal(point, colour)) return false
  if (!isSelfAtari(point, colour)) return true
  ownStones = 1
  kills = false
  weighSacrifice(point - ROW, colour)
  weighSacrifice(point + 1, colour)
  weighSacrifice(point + ROW, colour)
  weighSacrifice(point - 1, colour)
  return kills && ownStones <= 4
}

function drawAnywhere(colour: i32, drawn: i32): i32 {
  let left = drawn
  let place = colour + 1
  while (left >= get(SUMS, place)) {
    left -= get(SUMS, place)
    place += 2
  }
  let point = (place >> 1) * ROW + 1
  while (true) {
    left -= halfOf(<u32>get(CHANCES, point), colour)
    if (left < 0) return point
    point++
  }
}

@inline
function nearWeight(point: i32, colour: i32): i32 {
  if (get(BOARD, point) != EMPTY) return 0
  return halfOf(load<u32>(NEAR + (<usize>get(AROUND, point) << 2)), colour)
}

@inline
function weighNear(place: i32, point: i32, colour: i32): i32 {
  const weight = nearWeight(point, colour)
  store<i32>(NEARS + (<usize>place << 2), weight)
  return weight
}

function drawLocal(colour: i32, last: i32, drawn: i32): i32 {
  let left = drawn
  for (let i = 0; i < urgentCount; i++) {
    left -= get(URGENT, get(URGENT_KINDS, i))
    if (left < 0) return get(URGENT_POINTS, i)
  }
  if (last == PASS) return PASS
  left -= load<i32>(NEARS)
  if (left < 0) return last - 20
  left -= load<i32>(NEARS + 4)
  if (left < 0) return last + 1
  left -= load<i32>(NEARS + 8)
  if (left < 0) return last + 20
  left -= load<i32>(NEARS + 12)
  if (left < 0) return last - 1
  left -= load<i32>(NEARS + 16)
  if (left < 0) return last - 19
  left -= load<i32>(NEARS + 20)
  if (left < 0) return last + 21
  left -= load<i32>(NEARS + 24)
  if (left < 0) return last + 19
  left -= load<i32>(NEARS + 28)
  return left < 0 ? last - 21 : PASS
}

function anyMove(colour: i32): i32 {
  const start = below(emptyCount)
  for (let i = 0; i < emptyCount; i++) {
    const point = get(EMPTIES, start + i < emptyCount ? start + i : start + i - emptyCount)
    if (!isEye(point, colour) && isSensible(point, colour)) return point
  }
  return PASS
}

function choose(colour: i32, last: i32, before: i32): i32 {
  lookForUrgent(colour, last, before)
  const anywhere = get(SUMS, colour - 1)
  let local = 0
  if (last != PASS) {
    local += weighNear(0, last - 20, colour)
    local += weighNear(1, last + 1, colour)
    local += weighNear(2, last + 20, colour)
    local += weighNear(3, last - 1, colour)
    local += weighNear(4, last - 19, colour)
    local += weighNear(5, last + 21, colour)
    local += weighNear(6, last + 19, colour)
    local += weighNear(7, last - 21, colour)
  }
  for (let i = 0; i < urgentCount; i++) local += get(URGENT, get(URGENT_KINDS, i))
  for (let tries = 0; tries < 6; tries++) {
    const drawn = below(anywhere + local)
    const point = drawn < anywhere ? drawAnywhere(colour, drawn) : drawLocal(colour, last, drawn - anywhere)
    if (point == PASS) break
    if (isSensible(point, colour)) return point
  }
  return anyMove(colour)
}

@inline
function stoneAt(neighbour: i32): i32 {
  const stone = get(BOARD, neighbour)
  return stone == EDGE ? EMPTY : stone
}

/** Whoever alone stands around an empty point holds it. */
function ownerOf(point: i32): i32 {
  let stone = get(BOARD, point)
  if (stone == EMPTY) stone = stoneAt(point - ROW) | stoneAt(point + 1) | stoneAt(point + ROW) | stoneAt(point - 1)
  return stone == 1 ? 1 : stone == 2 ? -1 : 0
}

/** Plays the position in BOARD to its end and notes who holds what. Gives black's points less white's. */
export function run(lines: i32, empties: i32, koPoint: i32, toMove: i32, lastMove: i32, moveBefore: i32): i32 {
  size = lines
  emptyCount = empties
  ko = koPoint
  memory.fill(SUMS, 0, 256)
  memory.fill(CHANCES, 0, FIELD)
  for (let i = 0; i < emptyCount; i++) weigh(get(EMPTIES, i))
  let colour = toMove
  let last = lastMove
  let before = moveBefore
  let passes = 0
  for (let left = 3 * size * size; left > 0 && passes < 2; left--) {
    const point = choose(colour, last, before)
    if (point == PASS) {
      ko = PASS
      passes++
    } else {
      play(point, colour)
      weighChanged()
      const first = FIRST + <usize>point
      if (load<u8>(first) == 0) store<u8>(first, <u8>colour)
      passes = 0
    }
    before = last
    last = point
    colour = 3 - colour
  }
  let balance = 0
  for (let row = 1; row <= size; row++) {
    for (let point = row * ROW + 1; point <= row * ROW + size; point++) {
      const owner = ownerOf(point)
      change(HELD, point, owner)
      balance += owner
    }
  }
  return balance
}
