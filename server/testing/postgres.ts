import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'

/** Where Debian, Homebrew and the installers of others keep the programs of PostgreSQL. */
function findPrograms(): string | undefined {
  const homes = ['/usr/lib/postgresql', '/opt/homebrew/opt', '/usr/local/opt'].filter(existsSync)
  const folders = homes.flatMap((home) => readdirSync(home).map((name) => path.join(home, name, 'bin')))
  return [...folders, '/usr/local/bin', '/usr/bin'].find((folder) => existsSync(path.join(folder, 'initdb')))
}

/** A PostgreSQL server of one's own, for as long as it is needed; undefined where none is installed. */
export async function startPostgres(): Promise<{ port: number; stop(): Promise<void> } | undefined> {
  const programs = findPrograms()
  if (!programs) return undefined
  const folder = mkdtempSync(path.join(tmpdir(), 'kaloran-postgres-'))
  // It refuses to run as root.
  const isRoot = process.getuid?.() === 0
  const uid = isRoot ? Number(execFileSync('id', ['-u', 'postgres'], { encoding: 'utf8' })) : undefined
  if (uid !== undefined) chownSync(folder, uid, -1)
  const data = path.join(folder, 'data')
  execFileSync(path.join(programs, 'initdb'), ['-D', data, '-U', 'postgres', '-A', 'trust'], { uid, stdio: 'ignore' })
  const port = await freePort()
  const server = spawn(path.join(programs, 'postgres'), ['-D', data, '-p', `${port}`, '-k', folder], {
    uid,
    stdio: 'ignore',
  })
  while (!(await answers(port))) await new Promise((resolve) => setTimeout(resolve, 100))
  return {
    port,
    async stop() {
      const exit = once(server, 'exit')
      server.kill('SIGINT')
      await exit
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** Answers with any free port, or with the wanted one as soon as no other program uses it. */
export function freePort(wanted = 0): Promise<number> {
  return new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () => setTimeout(() => resolve(freePort(wanted)), 100))
    probe.listen(wanted, () => {
      const { port } = probe.address() as AddressInfo
      probe.close(() => resolve(port))
    })
  })
}

function answers(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, 'localhost', () => resolve(true)).once('error', () => resolve(false))
    socket.once('connect', () => socket.destroy())
  })
}

/**
 * Stands between a server and its database. It can fall silent as a firewall or a fail-over does: nothing arrives, nothing
 * closes, and connections from before stay silent when new ones work again.
 */
export async function startRelay(target: number) {
  const sockets = new Set<Socket>()
  let isSilent = false
  const relay = createServer((near) => {
    const far = connect(target, 'localhost')
    for (const [one, other] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(one)
      one.on('error', () => {}).on('close', () => sockets.delete(one))
      if (!isSilent) one.pipe(other)
    }
  })
  await new Promise<void>((resolve) => relay.listen(0, resolve))
  return {
    port: (relay.address() as AddressInfo).port,
    fallSilent() {
      isSilent = true
      for (const socket of sockets) socket.unpipe().pause()
    },
    workAgain() {
      isSilent = false
    },
    close() {
      relay.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}
