import { expect, test } from 'vitest'
import { Turns } from './turns.ts'

/** Everybody waits under a path such as "network/account". */
function queue(paths: string) {
  const turns = new Turns<string>()
  for (const path of paths.split(' ')) turns.add(path.split('/').slice(0, -1), path)
  return turns
}

const all = (turns: Turns<string>) => Array.from({ length: turns.size }, () => turns.next()).join(' ')

test.each([
  ['a/1 a/2 a/3 b/1', 'a/1 b/1 a/2 a/3'],
  ['a/x/1 a/x/2 a/y/1 b/z/1 b/z/2', 'a/x/1 b/z/1 a/y/1 b/z/2 a/x/2'],
])('of %s each group has its turn', (waiting, order) => {
  expect(all(queue(waiting))).toBe(order)
})

test('when there is no more room, the largest group gives up a place', () => {
  const turns = queue('a/x/1 a/x/2 a/y/1 b/1')
  expect([turns.dropOne(), turns.dropOne(), turns.size]).toEqual(['a/x/2', 'a/x/1', 2])
  expect(turns.remove('a/y/1')).toBe(true)
  expect([turns.remove('a/y/1'), all(turns), turns.next()]).toEqual([false, 'b/1', undefined])
})
