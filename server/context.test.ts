import { expect, test } from 'vitest'
import { clientOf, networkOf, networksAround } from './context.ts'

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

test.each([
  ['203.0.113.9', ['203.0.113.9']],
  ['2001:db8:1:2f03', ['2001:db8:1/48', '2001:db8:1:2f/56', '2001:db8:1:2f03']],
  ['2001:db8:1:3', ['2001:db8:1/48', '2001:db8:1:0/56', '2001:db8:1:3']],
])('around %s lie %j', (address, networks) => {
  expect(networksAround(address)).toEqual(networks)
})

test.each([
  ['127.0.0.1', '203.0.113.9'],
  ['::ffff:172.18.0.2', '203.0.113.9'],
  ['fd00::2', '203.0.113.9'],
  ['198.51.100.7', '198.51.100.7'],
])('through %s calls %s', (remoteAddress, address) => {
  const headers = { 'x-forwarded-for': '10.9.9.9, 203.0.113.9', 'x-forwarded-proto': 'https' }
  const client = clientOf({ headers, socket: { remoteAddress } }, { trustProxy: true })
  expect([client.address, client.secure]).toEqual([address, address === '203.0.113.9'])
})

const chrome = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/149.0.0.0'
test.each([
  [`Mozilla/5.0 (X11; Linux x86_64) ${chrome} Safari/537.36`, 'Linux', 'Chrome, Linux'],
  [`Mozilla/5.0 (Linux; Android 16; Pixel 9; wv) ${chrome} Mobile Safari/537.36`, 'Google Pixel 9', 'Google Pixel 9'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 26_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148', 'iPhone', 'iPhone'],
  ['curl/8.5', undefined, 'unknown'],
])('%s on %s is listed as %s', (userAgent, model, label) => {
  const headers = { 'user-agent': userAgent, 'x-device-model': model }
  expect(clientOf({ headers, socket: {} }, { trustProxy: false }).label).toBe(label)
})
