import { createHash } from 'node:crypto'
import { existsSync, realpathSync, unlinkSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'

/**
 * Keeps a folder for this process until it ends, however it ends: two embedded databases on the same files destroy them.
 * The lock is a local socket, since a file with a process id outlives a crash.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  const address = addressOf(folder)
  try {
    return hold(await listen(address))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  }
  if (await answers(address)) throw new Error(`Another server uses ${folder}. Set DATA_FOLDER to a folder of its own.`)
  unlinkSync(address)
  return hold(await listen(address))
}

/** Whether a running server keeps the folder. */
export function isFolderTaken(folder: string): Promise<boolean> {
  return answers(addressOf(folder))
}

/** Whichever way leads to the folder, there is one lock. */
function addressOf(folder: string): string {
  const place = existsSync(folder) ? realpathSync(folder) : path.resolve(folder)
  const name = `kaloran-${createHash('sha256').update(place).digest('hex').slice(0, 16)}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : path.join(tmpdir(), `${name}.sock`)
}

function hold(lock: Server): () => void {
  lock.unref()
  return () => lock.close()
}

function listen(address: string): Promise<Server> {
  return new Promise((resolve, reject) => {
    const lock = createServer((socket) => socket.destroy())
    lock.once('error', reject).listen(address, () => resolve(lock))
  })
}

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      socket.destroy()
      resolve(true)
    }).once('error', () => resolve(false))
  })
}
