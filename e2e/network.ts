import { connect, createServer, type Socket } from 'node:net'

/** What becomes of the data that a device exchanges with the world. */
type Line = 'open' | 'closed' | 'swallowsRequests' | 'swallowsAnswers'

/**
 * The network of one device, to be handed to the browser as its proxy: everything the app sends and hears runs
 * through here, live connections too, and can be cut in the middle.
 */
export async function startNetwork() {
  let line: Line = 'open'
  const sockets = new Set<Socket>()
  /** Connections that lead nowhere any more, though nobody has closed them. */
  const silent = new WeakSet<Socket>()

  const server = createServer((device) => {
    if (line === 'closed') return device.destroy()
    sockets.add(device)
    device.on('error', () => device.destroy())
    device.once('data', (head) => {
      const [request = ''] = head.toString('latin1').split('\r\n', 1)
      const [method = '', target = ''] = request.split(' ')
      const isTunnel = method === 'CONNECT'
      const { hostname, port } = new URL(isTunnel ? `http://${target}` : target)
      const far = connect(Number(port || 80), hostname)
      sockets.add(far)
      far.on('error', () => device.destroy())
      if (isTunnel) device.write('HTTP/1.1 200 Connection established\r\n\r\n')
      else far.write(head)
      device.on('data', (data) => line !== 'swallowsRequests' && !silent.has(device) && far.write(data))
      far.on('data', (data) => line !== 'swallowsAnswers' && !silent.has(device) && device.write(data))
      for (const [one, other] of [
        [device, far],
        [far, device],
      ] as const) {
        one.on('close', () => {
          sockets.delete(one)
          if (!silent.has(other)) other.destroy()
        })
      }
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined

  const hangUp = () => {
    for (const socket of sockets) {
      silent.delete(socket)
      socket.destroy()
    }
  }
  return {
    proxy: { server: `http://127.0.0.1:${port}`, bypass: '<-loopback>' },
    /** Nothing gets through, and what is under way breaks off. */
    cut() {
      line = 'closed'
      hangUp()
    },
    /** The device notices nothing: what it sends is lost. */
    loseRequests() {
      line = 'swallowsRequests'
    },
    /** The device notices nothing: the server hears it, and its answers are lost. */
    loseAnswers() {
      line = 'swallowsAnswers'
    },
    /** What is open leads nowhere any more, and neither side learns of it; new connections are good. */
    goSilent() {
      for (const socket of sockets) silent.add(socket)
    },
    /** Another network: all connections of the old one are dead. */
    restore() {
      hangUp()
      line = 'open'
    },
    async close() {
      hangUp()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

export type Network = Awaited<ReturnType<typeof startNetwork>>
