import { expect, test } from 'vitest'
import { networkOf } from './context.ts'

test.each([
  ['203.0.113.9', '203.0.113.9'],
  ['::ffff:203.0.113.9', '203.0.113.9'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::5:6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
  ['a:made:up::header', 'a:made:up::header'],
])('%s calls from the network %s', (address, network) => {
  expect(networkOf(address)).toBe(network)
})
