import { neighbourPoints } from './board-groups.ts'
import { type BoardPoint, type Move, numberedPoint, pointNumber, type StoneColor } from './stone.ts'

/** Whose points the empty ones are, as far as anybody can see: enclosed ones, and with influence those nearby. */
export function estimateTerritory(
  size: number,
  stones: readonly Move[],
  { dead = [], withInfluence = false }: { dead?: readonly BoardPoint[]; withInfluence?: boolean } = {},
): Move[] {
  const gone = new Set(dead.map((point) => pointNumber(point, size)))
  const alive = stones.filter((stone) => !gone.has(pointNumber(stone, size)))
  const colors = new Map(alive.map((stone) => [pointNumber(stone, size), stone.color]))
  const owners = enclosedPoints(size, colors)
  if (withInfluence) {
    const influence = influenceOf(size, alive, colors)
    influence.black.forEach((black, point) => {
      const white = influence.white[point]!
      if (colors.has(point) || owners.has(point)) return
      if (black >= 3 && black * 2 >= white * 3) owners.set(point, 'black')
      else if (white >= 3 && white * 2 >= black * 3) owners.set(point, 'white')
    })
  }
  return [...owners].map(([point, color]) => ({ ...numberedPoint(point, size), color }))
}

function enclosedPoints(size: number, colors: ReadonlyMap<number, StoneColor>): Map<number, StoneColor> {
  const owners = new Map<number, StoneColor>()
  const seen = new Set<number>()
  for (let start = 0; start < size * size; start++) {
    if (colors.has(start) || seen.has(start)) continue
    const region = [start]
    const borders = new Set<StoneColor>()
    seen.add(start)
    // The list grows while it is walked.
    for (const point of region) {
      for (const next of neighbourPoints(size, numberedPoint(point, size)).map((near) => pointNumber(near, size))) {
        const color = colors.get(next)
        if (color) borders.add(color)
        else if (!seen.has(next)) {
          seen.add(next)
          region.push(next)
        }
      }
    }
    const [owner, other] = borders
    if (owner && !other) for (const point of region) owners.set(point, owner)
  }
  return owners
}

/** Each stone is felt a few steps around it, a third as much with every step; stones are in the way. */
function influenceOf(size: number, alive: readonly Move[], colors: ReadonlyMap<number, StoneColor>) {
  const influence = { black: new Array<number>(size * size).fill(0), white: new Array<number>(size * size).fill(0) }
  const reach = size > 9 ? 4 : 3
  for (const stone of alive) {
    const distances = new Map([[pointNumber(stone, size), 0]])
    for (const [point, distance] of distances) {
      if (distance === reach) continue
      for (const next of neighbourPoints(size, numberedPoint(point, size)).map((near) => pointNumber(near, size))) {
        if (distances.has(next) || colors.has(next)) continue
        distances.set(next, distance + 1)
        influence[stone.color][next]! += 3 ** (reach - distance - 1)
      }
    }
  }
  return influence
}
