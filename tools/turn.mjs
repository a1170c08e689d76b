import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'

/** The turn is a local socket, which ends with its process, however that ends. */
async function takeTurn() {
  // What one user has left behind no other can take away.
  const place = `${process.getuid?.()}:${process.cwd()}`
  const name = `kaloran-start-${createHash('sha256').update(place).digest('hex').slice(0, 16)}`
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : path.join(tmpdir(), `${name}.sock`)
  for (let waits = false; ; ) {
    const turn = createServer((socket) => socket.destroy())
    const fault = await new Promise((resolve) => turn.once('error', resolve).listen(address, () => resolve(undefined)))
    if (fault?.code !== 'EADDRINUSE') return turn
    let isTaken = false
    const other = connect(address, () => {
      isTaken = true
      if (!waits) console.log('Waiting for another start.')
      waits = true
    })
    // One that builds hangs up only when it is done.
    await new Promise((resolve) => other.on('error', () => {}).on('close', resolve))
    if (!isTaken) rmSync(address, { force: true })
    await pause(500)
  }
}

/**
 * Does what two starts at once would destroy for each other: the second waits, and finds it done.
 * @param {() => boolean} isDone @param {() => boolean | Promise<boolean>} work
 */
export async function inTurn(isDone, work) {
  if (isDone()) return true
  const turn = await takeTurn()
  const done = isDone() || (await work())
  turn.close()
  return done
}
