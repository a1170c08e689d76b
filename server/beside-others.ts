import { createServer } from 'node:net'
import { isFolderTaken } from './database/folder-lock.ts'
import type { Settings } from './settings.ts'

/** A development server's ports and folder, where nobody asked for them, give way to a server that runs here already. */
export async function besideOthers(settings: Settings, env: NodeJS.ProcessEnv): Promise<Settings> {
  if (!settings.development) return settings
  let { port, dataFolder } = settings
  while (!env.PORT && !(await areFree(port, settings.regions.length))) port += 10
  for (let copy = 2; dataFolder && !env.DATA_FOLDER && (await isFolderTaken(dataFolder)); copy++) {
    dataFolder = `${settings.dataFolder}-${copy}`
  }
  return { ...settings, port, dataFolder }
}

async function areFree(first: number, count: number): Promise<boolean> {
  const ports = Array.from({ length: count }, (_, index) => first + index)
  return (await Promise.all(ports.map(isFree))).every(Boolean)
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer()
      .once('error', () => resolve(false))
      .listen(port, () => server.close(() => resolve(true)))
  })
}
