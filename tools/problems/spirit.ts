import { namesIn } from '#server/problems/document.ts'
import type { Stored } from '#server/problems/stored.ts'
import { TURNS } from './symmetry.ts'

const SIDES = [
  [0, -1],
  [1, 0],
  [0, 1],
  [-1, 0],
] as const

type Mark = readonly [x: number, y: number, sign: string]

/**
 * One text for all problems that teach the same thing at the same spot: the room inside a group with the right move, or
 * chased stones with what touches them. Turned, mirrored and shifted positions share it.
 */
export function spiritOf({ kind, size, black, white, toPlay, target, region, tree }: Stored): string {
  const colours = new Map<string, string>()
  for (const name of namesIn(black)) colours.set(name, toPlay === 'b' ? 'm' : 'o')
  for (const name of namesIn(white)) colours.set(name, toPlay === 'w' ? 'm' : 'o')
  const at = (name: string) => [name.charCodeAt(0) - 97, name.charCodeAt(1) - 97] as const
  const stones = new Set(namesIn(target))
  const marks = new Map<string, string>()
  if (region) {
    for (const name of namesIn(region)) if (!stones.has(name)) marks.set(name, colours.get(name) ?? '.')
  } else {
    const around = (name: string, lines: number) => {
      for (const [right, down] of SIDES) {
        const [x, y] = [at(name)[0] + right, at(name)[1] + down]
        const next = String.fromCharCode(97 + x, 97 + y)
        const isOnBoard = x >= 0 && y >= 0 && x < size && y < size
        const sign = stones.has(next) ? 't' : isOnBoard ? (colours.get(next) ?? '.') : '#'
        marks.set(next, sign)
        if (sign === '.' && lines > 1) around(next, lines - 1)
      }
    }
    for (const name of stones) around(name, 2)
    for (const name of stones) marks.set(name, 't')
  }
  marks.set(tree[0]![0], '*')
  const points: Mark[] = [...marks].map(([name, sign]) => [...at(name), sign])
  const turned = TURNS.map((turn) => {
    const moved = points.map(([x, y, sign]): Mark => [...turn(x, y, size - 1), sign])
    const left = Math.min(...moved.map(([x]) => x))
    const top = Math.min(...moved.map(([, y]) => y))
    return moved
      .map(([x, y, sign]) => `${x - left},${y - top}${sign}`)
      .sort()
      .join(' ')
  })
  return `${kind} ${turned.sort()[0]}`
}
