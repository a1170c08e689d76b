import { expect, test } from 'vitest'
import type { Answer } from '#server/problems/body.ts'
import { endInTime } from './ending.ts'

/** A white stone on the edge that Black drives into the corner. */
const chase = { kind: 'capture', size: 9, black: 'ae', white: 'af', toPlay: 'b', target: 'af', region: '' } as const

const line = (...moves: readonly string[]): Answer[] => {
  const [move, reply, ...rest] = moves
  return [reply ? [move!, '!', reply, line(...rest)] : [move!, '!']]
}

test('a chase stops after three moves, and who can take the stones takes them', () => {
  const long = line('bf', 'ag', 'bg', 'ah', 'bh', 'ai', 'bi')
  expect(endInTime({ ...chase, tree: long })).toEqual(line('bf', 'ag', 'bg', 'ah', 'bh'))

  const last: Answer[] = [
    ['ag', '+'],
    ['bf', '!'],
    ['cf', '+'],
  ]
  const caught = { ...chase, black: 'aebf' }
  expect(endInTime({ ...caught, tree: last })).toEqual([['ag', '!']])
})

test('where nearly everything is right the point has been made', () => {
  const easy: Answer[] = ['bg', 'ch', 'dh', 'ci'].map((move, index) => [move, index === 0 ? '!' : '+'])
  expect(endInTime({ ...chase, tree: [['bf', '!', 'ag', easy]] })).toEqual([['bf', '!']])
})
