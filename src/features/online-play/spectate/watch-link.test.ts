import { expect, it } from 'vitest'
import { parseWatchInput } from './watch-link.ts'

const room = (roomId: string, region = 'sg-main') => ({ roomId, token: 'abcd1234', region })

it.each([
  ['https://www.kaloran.example/watch/r1?token=abcd1234&r=us-west', room('R1', 'us-west')],
  [' https://www.kaloran.example/watch/r%31?token=abcd1234 ', room('R1')],
  ['r1?token=abcd1234', room('R1')],
  ['watch/r1?token=abcd1234', room('R1')],
  ['r1 token=abcd1234', 'noRoom'],
  ['r1', 'noToken'],
  ['r1?token=short', 'noToken'],
  ['https://www.kaloran.example/', 'noRoom'],
  ['r 1', 'noRoom'],
  ['', 'noRoom'],
])('reads %j', (input, target) => expect(parseWatchInput(input)).toEqual(target))
