import { expect, test } from 'vitest'
import { pause } from '#core/alarm.ts'
import { asker, Scarce, Turns } from './turns.ts'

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

test('what is scarce is lent to so many at once, to the others in turns, and not to who has waited too long', async () => {
  const places = new Scarce(2, 200)
  const order: string[] = []
  const borrow = (path: string, milliseconds: number) =>
    asker.run(path.split('/').slice(0, -1), () =>
      places.lend(async () => {
        order.push(path)
        await pause(milliseconds)
      }),
    )
  const long = [borrow('a/1', 50), borrow('a/2', 900)]
  const others = ['a/3', 'a/4', 'b/1'].map((path) => borrow(path, 0))
  const own = places.lend(async () => order.push('own'))
  expect(order).toEqual(['a/1', 'a/2'])
  await Promise.all([...others, own])
  expect(order).toEqual(['a/1', 'a/2', 'own', 'a/3', 'b/1', 'a/4'])

  const slow = borrow('a/5', 900)
  await expect(borrow('b/2', 0)).rejects.toThrow('in time')
  await Promise.all([...long, slow])
  await borrow('b/3', 0)
  expect(order.slice(6)).toEqual(['a/5', 'b/3'])
})
