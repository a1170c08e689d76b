import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { SocketLimits } from './socket-limits.ts'

test('a connection that does not read what it asked for is ended, and one that reads goes on', async () => {
  // Time passes once the reader has read everything, however slow it is.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const limits = new SocketLimits(() => 'network')
  const server = new WebSocketServer({ port: 0 })
  server.on('connection', (socket, request) => {
    limits.watch(socket, request)
    for (let answer = 0; answer < 20; answer++) socket.send('x'.repeat(1_000_000))
  })
  const { port } = server.address() as AddressInfo
  const [deaf, reader] = [new WebSocket(`ws://localhost:${port}`), new WebSocket(`ws://localhost:${port}`)]
  deaf.on('open', () => deaf.pause())
  let read = 0
  reader.on('message', () => read++)
  await Promise.all([once(deaf, 'open'), once(reader, 'open')])
  await expect.poll(() => read).toBe(20)
  vi.advanceTimersByTime(1000)
  await expect.poll(() => server.clients.size).toBe(1)
  expect(reader.readyState).toBe(WebSocket.OPEN)
  for (const socket of [deaf, reader]) socket.terminate()
  limits.close()
  server.close()
  vi.useRealTimers()
})

test('whoever has many networks may open some more connections than others, but not from each of them', () => {
  let address = ''
  const limits = new SocketLimits(() => address)
  const openFrom = (network: string) => {
    address = `2001:db8:${network}`
    return Array.from({ length: 1000 }, () => limits.admits({} as IncomingMessage)).filter(Boolean).length
  }
  const networks = ['1:100', '1:101', '1:102', '1:200', '1:201', '1:300', '2:100']
  expect(networks.map(openFrom)).toEqual([300, 300, 0, 300, 300, 0, 300])
  limits.close()
})
