/*
 * Tests `Passwords`: right and wrong passwords, the limit of the queue, and the turns between
 * askers. The queue tests start many hashes without awaiting them, at a cost high enough that
 * order can be watched.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { asker } from '../../turns.ts'
import { Passwords } from './passwords.ts'

test('takes the right password only, and none for an account without one', async () => {
  const passwords = new Passwords(2)
  const hash = await passwords.hash('play-go-today')
  expect(await passwords.isRight('play-go-today', hash)).toBe(true)
  expect(await passwords.isRight('play-go-tomorrow', hash)).toBe(false)
  expect(await passwords.isRight('play-go-today', null)).toBe(false)
})

test('a crowd waits in a short queue, and files are read meanwhile', async () => {
  const passwords = new Passwords(2 ** 13)
  let done = 0
  const crowd = Array.from({ length: 100 }, () => passwords.hash('play-go-today').finally(() => done++))
  // Handlers are attached before the first await, so the early refusals don't count as unhandled
  // rejections.
  const settled = Promise.allSettled(crowd)
  await readFile('package.json')
  // The 38 that found no place were told at once; the others are not through yet.
  expect(done).toBeLessThan(90)
  const refused = (await settled).filter(({ status }) => status === 'rejected')
  // Of 100 calls, 2 run and 60 wait, which leaves 38.
  expect(refused).toHaveLength(38)
  expect(refused[0]).toMatchObject({ reason: { extensions: { code: 'SERVER_BUSY' } } })
  expect(await passwords.hash('play-go-today')).toContain('scrypt$')
})

test('whoever sends thousands of guesses keeps nobody else waiting', async () => {
  const passwords = new Passwords(2 ** 13)
  let guesses = 0
  // `then` counts only the hashes that were made, not the refused ones.
  const guess = () => asker.run(['attacker'], () => passwords.hash('play-go-today')).then(() => guesses++)
  const crowd = Promise.allSettled(Array.from({ length: 80 }, guess))
  await asker.run(['elsewhere'], () => passwords.hash('play-go-today'))
  expect(guesses).toBeLessThan(8)
  // `true` puts this one in the queue that is emptied first, ahead of all guesses still waiting.
  await passwords.hash('play-go-today', true)
  expect(guesses).toBeLessThan(12)
  await crowd
})
